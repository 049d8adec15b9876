import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vite';

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The app: served under /client/, because every other path belongs to the service. */
export default defineConfig({
  root: folder('src'),
  base: '/client/',
  publicDir: folder('src/public'),
  oxc: { jsx: { runtime: 'automatic', importSource: 'preact' } },
  build: {
    outDir: folder(process.env.TAVLO_BUILD ? `${process.env.TAVLO_BUILD}/client` : 'dist/client'),
    emptyOutDir: true,
    target: 'chrome111',
    sourcemap: false,
    reportCompressedSize: false,
  },
});
