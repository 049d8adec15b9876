// One server for work on the code: Vite gives the app's files, and the host, loaded from its sources too,
// does the rest. A change in the host or the local service starts them anew; the data stay.
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { createServer } from 'vite';
import { runUntilStopped } from './until-stopped.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const ownSources = [`${root}host`, `${root}service`];

const vite = await createServer({
  configFile: `${root}vite.config.ts`,
  appType: 'custom',
  server: { middlewareMode: true, hmr: { port: Number(process.env.PORT || 8080) + 1000 } },
});

const clientFiles = {
  async serve(path, request, response, startPage) {
    const name = path || 'index.html';
    const html = name.endsWith('.html') && (await readFile(`${root}src/${name}`, 'utf8').catch(() => ''));
    if (!html) {
      vite.middlewares(request, response, () => response.writeHead(404).end());
      return;
    }
    const page = startPage(await vite.transformIndexHtml(`/${name}`, html));
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' });
    response.end(page);
  },
};

async function startHost() {
  const { startFromSettings } = await vite.ssrLoadModule(`${root}host/main.ts`);
  return startFromSettings(clientFiles);
}

await runUntilStopped(async () => {
  let host = await startHost();
  let restart = Promise.resolve();
  vite.watcher.add(ownSources);
  vite.watcher.on('change', (file) => {
    if (!ownSources.some((folder) => file.startsWith(folder)) || file.includes('.test.')) return;
    restart = restart.then(async () => {
      await host.close();
      host = await startHost();
    });
    restart = restart.catch((error) => console.error(error));
  });
  return {
    close: async () => {
      await host.close();
      await vite.close();
    },
  };
});
