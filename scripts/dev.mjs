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
  // Vite calls this again after a change of its own settings.
  configureServer({ environments, watcher }) {
    sources = environments.ssr;
    watcher.add([`${root}host`, `${root}service`]);
    if (host) renew();
  },
  // Vite tells the page of a change only after this has ended: by then the new host answers.
  async hotUpdate({ modules }) {
    if (this.environment !== sources) return;
    // Otherwise Vite would keep the module of a deleted file.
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

/**
 * Loads the host's code anew, without any module of the running host, and gives the function that starts it.
 */
async function loadHost() {
  const runner = new ModuleRunner({
    transport: { invoke: (request) => sources.hot.handleInvoke(request) },
    createImportMeta: createNodeImportMeta,
    hmr: false,
    sourcemapInterceptor: false,
  });
  const { startFromSettings } = await runner.import(`${root}host/main.ts`);
  // The host itself imports the service only when it starts. Errors in it have to show before the old host is
  // closed.
  if (!process.env.TAVLO_SERVICE) await runner.import(`${root}service/main.ts`);
  return () => startFromSettings(clientFiles);
}

/**
 * Restarts the host until the newest code runs. The old host is closed only after the new code has loaded:
 * both need the same port and data.
 */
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
