// One server for work on the code: Vite gives the app's files, and the host, loaded from its sources too,
// does the rest. A change of what the host or the local service uses starts them anew; the data stay.
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { installPackages } from './install.mjs';
import { runUntilStopped } from './until-stopped.mjs';

installPackages();
const { createServer } = await import('vite');
const { createNodeImportMeta, ModuleRunner } = await import('vite/module-runner');
const { keepScreens } = await import('./keep-screens.mjs');

const root = fileURLToPath(new URL('..', import.meta.url));
// Errors name the lines of the sources.
process.setSourceMapsEnabled(true);

let host;
let sources;
let renewal;
let isOutdated = false;
let isBroken = false;

const renewHost = {
  name: 'renew-host',
  enforce: 'post',
  // Vite does this again when its settings have changed.
  configureServer({ environments, watcher }) {
    sources = environments.ssr;
    watcher.add([`${root}host`, `${root}service`]);
    if (host) renew();
  },
  // The page hears of the change when this has ended, and finds the new host.
  async hotUpdate({ modules }) {
    if (this.environment !== sources) return;
    // A deleted file would live on.
    for (const module of modules) sources.moduleGraph.invalidateModule(module);
    if (modules.length > 0 || isBroken) await renew();
  },
};

const vite = await createServer({
  configFile: `${root}vite.config.ts`,
  appType: 'custom',
  plugins: [renewHost, keepScreens()],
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

/** Loads the host's code, with nothing left of what ran before, and gives what starts it. */
async function loadHost() {
  const runner = new ModuleRunner({
    transport: { invoke: (request) => sources.hot.handleInvoke(request) },
    createImportMeta: createNodeImportMeta,
    hmr: false,
    sourcemapInterceptor: false,
  });
  const { startFromSettings } = await runner.import(`${root}host/main.ts`);
  // The host asks for it when it starts, and then it is too late for mistakes.
  if (!process.env.TAVLO_SERVICE) await runner.import(`${root}service/main.ts`);
  return () => startFromSettings(clientFiles);
}

/** Until the newest code runs. What doesn't load leaves the old host as it is: both need the same port and data. */
function renew() {
  isOutdated = true;
  renewal ??= (async () => {
    while (isOutdated) {
      isOutdated = false;
      try {
        const start = await loadHost();
        if (isOutdated) continue;
        await host.close();
        host = await start();
        isBroken = false;
      } catch (error) {
        isBroken = true;
        if (!isOutdated) console.error(explain(error));
      }
    }
    renewal = undefined;
  })();
  return renewal;
}

/** What is wrong, and where in the project's own code. */
function explain(error) {
  const { name, stack = '' } = error.cause ?? error;
  const places = (stack.match(/^ +at .*/gm) ?? []).filter(
    (place) => place.includes(root) && !/node_modules|\/scripts\//.test(place),
  );
  // What the host refuses by itself, such as a port that is taken, is no mistake in its code.
  const isRefusal = name === 'Error' && places[0]?.includes(`${root}host/main.ts`);
  return [error.message.trim(), ...(isRefusal ? [] : places)].join('\n');
}

await runUntilStopped(async () => {
  try {
    host = await (await loadHost())();
  } catch (error) {
    throw new Error(explain(error), { cause: error });
  }
  return {
    close: async () => {
      await renewal;
      await host.close();
      await vite.close();
    },
  };
});
