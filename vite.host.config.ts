/*
 * Bundles `host/main.ts` for Node into `dist/host`, or into `host` under the folder that
 * `TAVLO_BUILD` names, and empties the target first.
 */
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vite';

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The host and the local service, built for Node. */
export default defineConfig({
  root: folder('.'),
  publicDir: false,
  build: {
    ssr: folder('host/main.ts'),
    outDir: folder(process.env.TAVLO_BUILD ? `${process.env.TAVLO_BUILD}/host` : 'dist/host'),
    emptyOutDir: true,
    target: 'node20',
    reportCompressedSize: false,
    rolldownOptions: { checks: { bundlerTimings: false } },
  },
});
