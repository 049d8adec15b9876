import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { defineConfig, type Plugin } from 'vite';
import { keepFormerFiles, packFiles } from './host/built-files.ts';
import { firstIsScript } from './host/first-script.ts';
import { makeKeptStartPage } from './host/kept-start-page.ts';
import { promisedBrowsers } from './scripts/promised-browsers.mjs';

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

const jsx = { runtime: 'automatic', importSource: 'preact' } as const;

/**
 * Puts the splash into the start page, so that it shows before anything else has loaded, and only as a whole.
 */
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

/**
 * Moves the stylesheet to the end of the page: in the head it would delay the splash. The app's script waits
 * for it in both places.
 */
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
 * On later visits the browser uses a script's cached compiled code, but not for one that was preloaded as a
 * module. So all scripts are preloaded as classic ones.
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
 * Modules that always load together go into one file: for the first script, for the sign-in page, and for the
 * main screen with the home page. A module that several of them need is in the first one. Other screens use
 * these files too.
 */
const groups = [
  { name: 'first', tags: ['$initial' as const], priority: 3 },
  { name: 'sign-in-page', test: /account\/auth\/sign-in-page/, priority: 2 },
  { name: 'main', test: /shell\/main-screen/, priority: 1 },
];

/**
 * Nearly all functions in these files run at the start: a comment in their first line makes the browser
 * compile them together, in the background, and not one by one.
 */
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
  // Vite's search for packages ignores `oxc`.
  optimizeDeps: { rolldownOptions: { transform: { jsx } } },
  build: {
    outDir: folder(process.env.TAVLO_BUILD ? `${process.env.TAVLO_BUILD}/client` : 'dist/client'),
    emptyOutDir: false,
    // For styles too: some need a prefix in some of these browsers.
    target: Object.entries(promisedBrowsers).map(([name, version]) => name + version),
    modulePreload: { polyfill: false },
    sourcemap: false,
    reportCompressedSize: false,
    // Without this, `npm start` would print how long each step of the build took.
    rolldownOptions: { output: { codeSplitting: { groups } }, checks: { bundlerTimings: false } },
  },
});
