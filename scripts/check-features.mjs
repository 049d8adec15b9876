// Lists what the given folders, or all, use although one of the promised browsers lacks it.
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { API } from 'typescript/sync';
import { known, namesakes, whoLacks, whoLacksAll } from './missing-features.mjs';

/** Where a browser lacks these, the app works as well without them, or in another way. */
const dispensable = new Set([
  'beforeunload',
  'contextmenu',
  'wheel',
  'imageSmoothingQuality',
  '@starting-style',
  'content-visibility',
  'cursor',
  'field-sizing',
  'justify-content: safe',
  'overflow-anchor',
  'overflow-clip-margin',
  'resize',
  'scrollbar-width',
  'text-size-adjust',
  'text-spacing-trim',
  'text-wrap',
]);

/** These files check first whether the browser has these features. */
const askedFor = {
  'host/page-script.ts': ['navigate', 'currententrychange', 'CloseWatcher'],
  'src/images/pixels/decode-pixels.ts': ['ImageDecoder'],
  'src/platform/cache-folder.ts': ['createWritable'],
  // This file is used on Android alone.
  'src/platform/package-files.ts': ['createWritable'],
  'src/platform/idle-time.ts': ['requestIdleCallback', 'cancelIdleCallback'],
  'src/ui/pages/near-screen.ts': [
    'ContentVisibilityAutoStateChangeEvent',
    'contentvisibilityautostatechange',
  ],
  'src/feed/articles/rich-text-blocks.module.css': ['grid-template-columns: subgrid'],
  'src/ui/layers/messages.module.css': ['anchor-name', 'bottom: anchor', 'align-content: safe'],
};

const folders = process.argv.slice(2);
const root = fileURLToPath(new URL('..', import.meta.url));

const mayBeMissing = (name) => namesakes.get(name)?.some((feature) => whoLacks(feature).length > 0);

/** The browsers that lack the feature of this name; `before` is the name in front of its dot. */
function whoLacksNamed(name, symbol, before) {
  const { declarations = [] } = symbol ?? {};
  const isBrowsers = declarations.length > 0 && declarations.every(({ path }) => path.includes('/lib.dom.'));
  if (!isBrowsers || symbol.name !== name) return [];
  // The static functions of objects such as `URL` belong to a type without a name.
  const type = symbol.getParent()?.name;
  const owner = known.api[type === '__type' ? before : type];
  // Where a browser lacks the whole interface, the code that gets such an object is reported instead.
  if (whoLacks(owner).length > 0) return [];
  const own = owner?.[name] ?? owner?.[`${name}_static`];
  return own ? whoLacks(own) : whoLacksAll(namesakes.get(name));
}

function* missingInScript(checker, file, text) {
  for (const { 1: listened, 2: given, index } of text.matchAll(
    /addEventListener\(\s*'(\w+)'|\son([A-Z]\w+)=/g,
  )) {
    const name = listened ?? given.toLowerCase();
    yield [index, name, whoLacksAll(namesakes.get(`${name}_event`))];
  }
  const names = [...text.matchAll(/(?<=(\w*)\??\.|\b)[a-z]\w*/gi)].filter(({ 0: name, index }) => {
    const after = text.slice(index + name.length, index + name.length + 2);
    // A name that is only a type doesn't exist any more when the app runs.
    const isType =
      known.api[name] && after[0] !== '.' && !/(new|instanceof|typeof) $/.test(text.slice(0, index));
    return mayBeMissing(name) && !isType && after !== '?.';
  });
  const symbols = checker.getSymbolAtPosition(
    file,
    names.map(({ index }) => index),
  );
  for (const [at, { 0: name, 1: before, index }] of names.entries())
    yield [index, name, whoLacksNamed(name, symbols[at], before)];
}

function* missingInStyle(text) {
  for (const { 1: name, index } of text.matchAll(/(@[a-z-]+)/g))
    yield [index, name, whoLacks(known.css['at-rules'][name.slice(1)])];
  // Having a property with a prefix is enough: the build writes both forms.
  for (const { 1: name, 2: value, index } of text.matchAll(/(?<=[{;]\s*)([a-z][a-z-]*):\s*([^;{}]+);/g)) {
    const property = known.css.properties[name];
    yield [index, name, whoLacks(property, { orPrefixed: true })];
    for (const word of value.match(/[a-z][\w-]*/g) ?? [])
      yield [index, `${name}: ${word}`, whoLacks(property?.[word], { orPrefixed: true })];
  }
}

const isAsked = (path) => folders.length === 0 || folders.some((folder) => path.startsWith(folder));

let count = 0;
function report(path, text, missing) {
  for (const [end, name, browsers] of missing) {
    const isFine = [name, name.split(':')[0]].some(
      (one) => dispensable.has(one) || askedFor[path]?.includes(one),
    );
    if (browsers.length === 0 || isFine) continue;
    count++;
    console.log(
      `${path}(${text.slice(0, end).split('\n').length}): ${name} is missing in ${browsers.join(', ')}`,
    );
  }
}

const api = new API({ cwd: root });
const openProjects = [`${root}tsconfig.json`, `${root}tsconfig.node.json`];
for (const project of api.createSnapshot({ openProjects }).getProjects()) {
  const isApp = project.configFileName.endsWith('/tsconfig.json');
  // Some of the host's code runs in browsers too: the host puts it into the service's pages.
  const inBrowsers = isApp
    ? /^src\/(?!.*(\.test\.|\/test-))/
    : /^host\/(page-(links|script)|shell-scripts)\.ts/;
  for (const file of project.program.getSourceFileNames()) {
    const path = file.slice(root.length);
    if (!file.startsWith(root) || !inBrowsers.test(path) || !isAsked(path)) continue;
    const text = readFileSync(file, 'utf8');
    report(path, text, missingInScript(project.checker, file, text));
  }
}
api.close();
for (const file of readdirSync(`${root}src`, { recursive: true, encoding: 'utf8' })) {
  const path = `src/${file}`;
  if (!file.endsWith('.css') || !isAsked(path)) continue;
  const notes = /\/\*.*?\*\//gs;
  const text = readFileSync(root + path, 'utf8').replace(notes, (note) => note.replace(/[^\n]/g, ' '));
  report(path, text, missingInStyle(text));
}
process.exit(count > 0 ? 1 : 0);
