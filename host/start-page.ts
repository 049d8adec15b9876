import { createHash } from 'node:crypto';
import type { HostSettings } from '../src/platform/host-settings.ts';

/**
 * The browser may have kept the start page, but not its files. When they can't be had either, nothing would ever follow
 * the splash: loaded anew, the page names the files of today, or the browser says that there is no network.
 */
const loadAnew = `addEventListener('error', ({ target }) => {
  const isNeeded = target.type === 'module' || target.rel === 'stylesheet';
  const isKept = performance.getEntriesByType('navigation')[0].transferSize === 0;
  if (isNeeded && isKept && !document.querySelector('#app > :not(.brand-splash)')) location.reload();
}, true);`;

/** By this the page's content policy knows the script. */
export const loadAnewHash = `'sha256-${createHash('sha256').update(loadAnew).digest('base64')}'`;

export function withHostSettings(html: string, settings: HostSettings): string {
  const json = JSON.stringify(settings).replaceAll('<', '\\u003c');
  const element = `<script type="application/json" id="tavlo-host">${json}</script>`;
  return html.replace(/<head[^>]*>/i, (head) => `${head}${element}<script>${loadAnew}</script>`);
}
