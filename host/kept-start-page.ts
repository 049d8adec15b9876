import type { Plugin } from 'vite';

/** The start page as browsers keep it for later visits. */
export const keptStartPage = 'kept-start.html';

/**
 * Later visits load beside the first script what the screen after it needs: the chunk `next` with its styles, and
 * `others`. The browser takes a script's compiled code from its cache only where it is fetched as a script first.
 */
export const makeKeptStartPage = (next: string, others: readonly string[]): Plugin => ({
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
      const later = assets.filter(({ names }) => others.some((name) => names.includes(name)));
      const isFont = (name: string) => name.endsWith('.woff2');
      const styles = [
        ...[...wanted].flatMap(({ isEntry, viteMetadata }) => [
          ...((!isEntry && viteMetadata?.importedCss) || []),
        ]),
        ...later.map(({ fileName }) => fileName).filter((name) => !isFont(name)),
      ];
      const fonts = later.map(({ fileName }) => fileName).filter(isFont);
      if (wanted.size < 2 || later.length < others.length)
        throw new Error('The files of the start have changed.');
      const link = (attributes: string) => (name: string) =>
        `<link ${attributes} crossorigin href="/client/${name}">`;
      const ahead = [
        ...[...wanted].map(({ fileName }) => fileName).map(link('rel="preload" as="script"')),
        ...fonts.map(link('rel="preload" as="font"')),
      ];
      const page = assets.find(({ fileName }) => fileName === 'index.html');
      const source = String(page?.source)
        .replace('<script type="module"', `${ahead.join('\n    ')}\n    $&`)
        // After the first style: they may change what that says.
        .replace('</head>', `${styles.map(link('rel="stylesheet"')).join('\n  ')}\n  $&`);
      this.emitFile({ type: 'asset', fileName: keptStartPage, source });
    },
  },
});
