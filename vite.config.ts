import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vite';
import { keepFormerFiles } from './host/built-files.ts';

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

const jsx = { runtime: 'automatic', importSource: 'preact' } as const;

/** The app: served under /client/, because every other path belongs to the service. */
export default defineConfig({
  root: folder('src'),
  base: '/client/',
  publicDir: folder('src/public'),
  plugins: [keepFormerFiles()],
  oxc: { jsx },
  // The search for packages does not read the line above.
  optimizeDeps: { rolldownOptions: { transform: { jsx } } },
  build: {
    outDir: folder(process.env.TAVLO_BUILD ? `${process.env.TAVLO_BUILD}/client` : 'dist/client'),
    emptyOutDir: false,
    target: 'chrome111',
    sourcemap: false,
    reportCompressedSize: false,
  },
});
