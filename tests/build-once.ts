import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const pathOf = (name: string) => fileURLToPath(new URL(name, import.meta.url));

const folder = pathOf(`../${process.env.TAVLO_BUILD ?? '.tmp/road-build'}`);

/**
 * The built app that the roads drive, apart from what `npm start` serves. Two runs at the same time each need a
 * folder of their own, named in TAVLO_BUILD.
 */
export const clientFolder = `${folder}/client`;

/** What roads run in a phone's browser before the app starts; its exports are in `phone`. */
export const phoneScript = `${folder}/phone/signed-in-phone.js`;

export async function setup(): Promise<void> {
  const logLevel = 'warn';
  const lib = { entry: pathOf('signed-in-phone.ts'), formats: ['iife' as const], name: 'phone' };
  await Promise.all([
    build({
      configFile: pathOf('../vite.config.ts'),
      logLevel,
      build: { outDir: clientFolder, emptyOutDir: true },
    }),
    build({
      configFile: false,
      logLevel,
      build: {
        lib: { ...lib, fileName: () => 'signed-in-phone.js' },
        outDir: `${folder}/phone`,
        emptyOutDir: true,
      },
    }),
  ]);
}
