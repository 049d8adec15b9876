import { readFileSync } from 'node:fs';
import prefresh from '@prefresh/vite';

/**
 * Whether the open page can go on with a changed file. What else than views it exports is in use elsewhere, with all
 * that it holds: only a new start brings that up to date.
 */
const canTakeOver = ({ file, importers }) => {
  if (file.endsWith('.module.css')) return [...importers].every(canTakeOver);
  if (!file.endsWith('.tsx')) return file.endsWith('.css');
  return !/^export (async )?(const|function|class) [a-z]/m.test(readFileSync(file, 'utf8'));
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

const toReload = new Set();
const reloadForOthers = {
  name: 'reload-for-others',
  enforce: 'post',
  config: () => ({ optimizeDeps: { rolldownOptions: { plugins: [keepEffects] } } }),
  // Vite comes here for the page first, then for the host's code: after that the host is there for a new start.
  hotUpdate({ type, file, modules, server }) {
    const page = server.environments.client;
    if (this.environment !== page) {
      if (toReload.delete(file)) page.hot.send({ type: 'full-reload' });
      return undefined;
    }
    if (modules.length === 0 || (type === 'update' && modules.every(canTakeOver))) return undefined;
    toReload.add(file);
    return [];
  },
};

/** A changed view takes the place of the old one in the open page, and what was typed there stays. */
export const keepScreens = () => [prefresh(), reloadForOthers];
