import type { Plugin } from 'vite';

/** The start page as browsers keep it for later visits. */
export const keptStartPage = 'kept-start.html';

/**
 * Later visits load beside the first script what the screen after it needs: the chunk `next` with its styles, and a
 * font. The browser takes a script's compiled code from its cache only where it is fetched as a script first.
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
      const scripts = [...wanted];
      // In the order of a first visit: what a chunk imports comes before it, and its own styles win.
      const styles = scripts
        .filter(({ isEntry }) => !isEntry)
        .flatMap(({ viteMetadata }) => [...(viteMetadata?.importedCss ?? [])])
        .reverse();
      const [fontStyle, fontFile] = [font.style, font.file].map(
        (name) => assets.find(({ names }) => names.includes(name))?.fileName,
      );
      const page = assets.find(({ fileName }) => fileName === 'index.html');
      if (!styles.length || !fontStyle || !fontFile || !page) {
        throw new Error('The files of the start have changed.');
      }
      const link = (attributes: string) => (name: string) =>
        `<link ${attributes} crossorigin href="/client/${name}">`;
      const ahead = [
        ...scripts.map(({ fileName }) => fileName).map(link('rel="preload" as="script"')),
        link('rel="preload" as="font"')(fontFile),
      ];
      const source = String(page.source)
        .replace('<script type="module"', `${ahead.join('\n    ')}\n    $&`)
        // After the first style: they may change what that says.
        .replace(
          /<link rel="stylesheet".*/,
          `$&${[...styles, fontStyle].map(link('rel="stylesheet"')).join('')}`,
        );
      this.emitFile({ type: 'asset', fileName: keptStartPage, source });
    },
  },
});
