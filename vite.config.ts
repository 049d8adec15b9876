import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { defineConfig, type Plugin } from 'vite';
import { keepFormerFiles, packFiles } from './host/built-files.ts';
import { firstIsScript } from './host/first-script.ts';
import { makeKeptStartPage } from './host/kept-start-page.ts';
import { promisedBrowsers } from './scripts/promised-browsers.mjs';

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

const jsx = { runtime: 'automatic', importSource: 'preact' } as const;

/** The start page shows the splash before anything else has come, and nothing before the splash is whole. */
const splash: Plugin = {
  name: 'splash',
  transformIndexHtml(html) {
    const place = '<div id="app">';
    if (!html.includes(place)) return html;
    const pictures = ['tavlo-app.svg', 'tavlo-logo.svg'].map((name) =>
      readFileSync(folder(`src/ui/look/${name}`), 'utf8'),
    );
    const content = `${pictures.join('')}<i id="splash-end"></i>`;
    return {
      html: html.replace(place, `$&<div class="brand-splash" role="img" aria-label="Tavlo">${content}</div>`),
      tags: [{ tag: 'link', attrs: { rel: 'expect', href: '#splash-end', blocking: 'render' } }],
    };
  },
};

/** In the head, the style of all that comes later would hold up the splash. The app's script waits for it anywhere. */
const styleAfterSplash: Plugin = {
  name: 'style-after-splash',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const [style = ''] = /\n *<link rel="stylesheet".*/.exec(html) ?? [];
      return html.replace(style, '').replace(/\n *<\/body>/, `${style}$&`);
    },
  },
};

/** The font may be passed on only with its licence. */
const fontLicence: Plugin = {
  name: 'font-licence',
  apply: 'build',
  generateBundle() {
    const source = readFileSync(folder('node_modules/@fontsource-variable/inter/LICENSE'));
    this.emitFile({ type: 'asset', name: 'inter-licence.txt', source });
  },
};

/**
 * On a later visit the browser takes a script's compiled code from its cache, but not for one that is fetched as a
 * module: each is fetched as a script first.
 */
const keepCompiledCode: Plugin = {
  name: 'keep-compiled-code',
  apply: 'build',
  transform: {
    filter: { id: /vite\/preload-helper/ },
    handler(code) {
      const scriptRel = /const scriptRel = .*?;(?=const assetsURL)/s;
      if (!scriptRel.test(code)) throw new Error('How files are fetched ahead has changed.');
      return code.replace(scriptRel, "const scriptRel = 'preload';");
    },
  },
};

/**
 * What is always loaded together comes in one file, which the screens that are loaded later use too: the first
 * script, the sign-in page, and the main screen with the home page. Each takes what those before it have left.
 */
const groups = [
  { name: 'first', tags: ['$initial' as const], priority: 3 },
  { name: 'sign-in-page', test: /account\/auth\/sign-in-page/, priority: 2 },
  { name: 'main', test: /shell\/main-screen/, priority: 1 },
];

/** At the start nearly all of it is used: the browser compiles it beside the page, not function by function. */
const compileAhead: Plugin = {
  name: 'compile-ahead',
  apply: 'build',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type !== 'chunk') continue;
        const isFirst = file.isEntry || groups.some(({ name }) => name === file.name);
        if (isFirst) file.code = `//# allFunctionsCalledOnLoad\n${file.code}`;
      }
    },
  },
};

/** The app: served under /client/, because every other path belongs to the service. */
export default defineConfig({
  root: folder('src'),
  base: '/client/',
  publicDir: folder('src/public'),
  plugins: [
    splash,
    styleAfterSplash,
    firstIsScript,
    fontLicence,
    keepCompiledCode,
    compileAhead,
    makeKeptStartPage('main', { style: 'inter-font.css', file: 'inter-latin-wght-normal.woff2' }),
    keepFormerFiles(),
    packFiles,
  ],
  oxc: { jsx },
  // The search for packages does not read the line above.
  optimizeDeps: { rolldownOptions: { transform: { jsx } } },
  build: {
    outDir: folder(process.env.TAVLO_BUILD ? `${process.env.TAVLO_BUILD}/client` : 'dist/client'),
    emptyOutDir: false,
    // Of styles too: some need a prefix in some of them.
    target: Object.entries(promisedBrowsers).map(([name, version]) => name + version),
    modulePreload: { polyfill: false },
    sourcemap: false,
    reportCompressedSize: false,
    // How long each step took is nothing that who starts the app needs to read.
    rolldownOptions: { output: { codeSplitting: { groups } }, checks: { bundlerTimings: false } },
  },
});
