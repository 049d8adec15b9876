import { readFileSync } from 'node:fs';
import prefresh from '@prefresh/vite';

/** Other exports, and states, are in use elsewhere with what they hold: only a new start brings those up to date. */
const isView = ({ file }) =>
  file?.endsWith('.tsx') &&
  !/^export (async )?(const|function|class) [a-z]/m.test(readFileSync(file, 'utf8'));

const toReload = new Set();
const reloadForOthers = {
  name: 'reload-for-others',
  enforce: 'post',
  // Vite asks for the page's files, then for those of the host: by then the host is there for a new start.
  hotUpdate({ file, modules, server }) {
    const page = server.environments.client;
    if (this.environment !== page) {
      if (toReload.delete(file)) page.hot.send({ type: 'full-reload' });
      return undefined;
    }
    const isStyle = file.endsWith('.css');
    const changed = isStyle ? modules.flatMap(({ importers }) => [...importers]) : modules;
    if (changed.every(isView) || (isStyle && !file.endsWith('.module.css'))) return undefined;
    toReload.add(file);
    return [];
  },
};

/** Effects go on as they are: undone and done again, they would close the state of a screen that is still open. */
const keepEffects = {
  name: 'keep-effects',
  transform: {
    filter: { id: /@prefresh\/core\/src\/index\.js/ },
    handler(code) {
      const undoing = /else if \((?=\s+vnode\[VNODE_COMPONENT\])/;
      if (!undoing.test(code)) throw new Error('How changed views take over has changed.');
      return code.replace(undoing, 'else if (false &&');
    },
  },
};

/** A view that was changed takes the place of the old one in the open page, with all that was typed. */
export const keepScreens = () => [
  prefresh(),
  reloadForOthers,
  {
    name: 'prepare-keep-effects',
    config: () => ({ optimizeDeps: { rolldownOptions: { plugins: [keepEffects] } } }),
  },
];
