import type { Plugin } from 'vite';

/**
 * Chromium reads the cached compiled code of a classic script on another thread, but that of a module on the
 * page's own. So the first file is a classic script, and puts what other files import from it into
 * `globalThis.tavlo`.
 */
export const firstIsScript: Plugin = {
  name: 'first-is-script',
  apply: 'build',
  transform: {
    filter: { code: /^export let /m },
    handler() {
      this.error('What is handed on keeps its first value: export a signal or a function.');
    },
  },
  renderChunk(code, { isEntry }, _, { chunks }) {
    if (isEntry) {
      const own = code
        .replaceAll('import.meta', 'importMeta')
        .replace(
          /^export \{(.*)\};\s*$/ms,
          (_, names) => `globalThis.tavlo = {${renamed(names, '$2: $1')}};`,
        );
      // Imported as a module by mistake, it fails at the missing `currentScript` instead of starting the app
      // twice.
      return `(() => {'use strict'; const importMeta = { url: document.currentScript.src };\n${own}\n})();`;
    }
    const [first = ''] = Object.values(chunks).flatMap((chunk) => (chunk.isEntry ? chunk.fileName : []));
    const file = first.replace('assets/', './');
    const others = code.replace(/^import (?:\{(.*?)\} from )?"(.*?)";$/gm, (whole, names = '', from) =>
      from === file ? `const {${renamed(names, '$1: $2')}} = globalThis.tavlo;` : whole,
    );
    if (others.includes(file)) this.error(`The first file would run again: ${file}`);
    return others;
  },
  transformIndexHtml: {
    order: 'post',
    handler: (html) => html.replace('<script type="module"', '<script defer'),
  },
};

const renamed = (names: string, as: string) => names.replace(/([^\s,]+) as ([^\s,]+)/g, as);
