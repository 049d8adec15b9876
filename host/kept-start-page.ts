import type { Plugin } from 'vite';

/** The start page as browsers keep it for later visits. */
export const keptStartPage = 'kept-start.html';

const link = (attributes: string) => (name: string) =>
  `<link ${attributes} crossorigin href="/client/${name}">`;

/**
 * On later visits the page preloads what the first screen needs: the chunk `next`, a font, and all styles in
 * one file. Scripts are preloaded "as script", not as modules: only so does the browser use their cached
 * compiled code.
 */
export const makeKeptStartPage = (next: string, font: { style: string; file: string }): Plugin => ({
  name: 'kept-start-page',
  apply: 'build',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      const files = Object.values(bundle);
      const chunks = files.filter((file) => file.type === 'chunk');
      const assets = files.filter((file) => file.type === 'asset');
      const wanted = new Set(chunks.filter(({ isEntry, name }) => isEntry || name === next));
      for (const { imports } of wanted) {
        for (const chunk of chunks) if (imports.includes(chunk.fileName)) wanted.add(chunk);
      }
      const scripts = [...wanted].map(({ fileName }) => fileName);
      const page = assets.find(({ fileName }) => fileName === 'index.html');
      const [firstStyle, firstName] =
        /<link rel="stylesheet".*href="\/client\/(.*?)">/.exec(String(page?.source)) ?? [];
      const named = (name: string) => assets.find(({ names }) => names.includes(name))?.fileName;
      // In the order of a first visit: the styles of imported chunks first, so that a chunk's own styles win.
      const ofScreens = [...wanted]
        .filter(({ isEntry }) => !isEntry)
        .flatMap(({ viteMetadata }) => [...(viteMetadata?.importedCss ?? [])])
        .reverse();
      const styles = [firstName, ...ofScreens, named(font.style)].map((name) =>
        assets.find(({ fileName }) => fileName === name),
      );
      const fontFile = named(font.file);
      if (!page || !firstStyle || !ofScreens.length || !fontFile || styles.includes(undefined)) {
        throw new Error('The files of the start have changed.');
      }
      const style = this.emitFile({
        type: 'asset',
        name: 'kept-start.css',
        source: styles.map((file) => file!.source).join('\n'),
      });
      const ahead = [
        ...scripts.map(link('rel="preload" as="script"')),
        link('rel="preload" as="font"')(fontFile),
      ];
      // A screen that loads later looks for links to its own style files. These tell it that the styles are
      // there already.
      const known = styles.map((file) => link('rel="stylesheet" disabled')(file!.fileName));
      const source = String(page.source)
        .replace('<script defer', `${ahead.join('\n    ')}\n    $&`)
        .replace(firstStyle, [link('rel="stylesheet"')(this.getFileName(style)), ...known].join('\n    '));
      this.emitFile({ type: 'asset', fileName: keptStartPage, source });
    },
  },
});
