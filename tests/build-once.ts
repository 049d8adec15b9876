import { fileURLToPath } from 'node:url';
import { build } from 'vite';

/** The built app that the roads drive; apart from what `npm start` serves. */
export const clientFolder = fileURLToPath(new URL('../.tmp/road-build/client', import.meta.url));

export async function setup(): Promise<void> {
  const configFile = fileURLToPath(new URL('../vite.config.ts', import.meta.url));
  await build({ configFile, logLevel: 'warn', build: { outDir: clientFolder } });
}
