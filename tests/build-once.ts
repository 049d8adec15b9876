import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const folder = process.env.TAVLO_BUILD ?? '.tmp/road-build';

/**
 * The built app that the roads drive; apart from what `npm start` serves. Whoever runs roads at the same
 * time as others names a folder of his own.
 */
export const clientFolder = fileURLToPath(new URL(`../${folder}/client`, import.meta.url));

export async function setup(): Promise<void> {
  const configFile = fileURLToPath(new URL('../vite.config.ts', import.meta.url));
  await build({ configFile, logLevel: 'warn', build: { outDir: clientFolder, emptyOutDir: true } });
}
