import { createHash } from 'node:crypto';
import { firstRequestKey } from '../src/platform/first-request.ts';
import type { HostSettings } from '../src/platform/host-settings.ts';
import { startNoteKey } from '../src/platform/start-note.ts';
import { splashAfterMs } from '../src/platform/start-page.ts';
import { consentKey } from '../src/shell/startup/last-visit.ts';

/**
 * On later visits this repeats the first request of the last visit while the app's code is still loading, but
 * only if the user has accepted the agreements. Mostly the first screen then shows before the splash would
 * have to.
 */
const askAhead = `try {
  if (JSON.parse(localStorage.getItem('${startNoteKey}')).consent === '${consentKey}') {
    const request = localStorage.getItem('${firstRequestKey}');
    const { url, options } = JSON.parse(request);
    const abort = new AbortController();
    const reply = fetch(url, { ...options, signal: abort.signal });
    reply.catch(() => {});
    window.askedAhead = { request, reply, abort };
    document.documentElement.classList.add('quick-start');
    setTimeout(() => document.documentElement.classList.remove('quick-start'), ${splashAfterMs});
  }
} catch {}`;

/**
 * The browser may have the start page in its cache, but not its scripts. If the host has deleted them too,
 * the app would stay at the splash. After a reload the page names the current files, or the browser reports
 * that there is no network.
 */
const loadAnew = `addEventListener('error', ({ target }) => {
  const isNeeded = target.matches?.('script, [rel=stylesheet]');
  const isKept = performance.getEntriesByType('navigation')[0].transferSize === 0;
  if (isNeeded && isKept && !document.querySelector('#app > :not(.brand-splash)')) location.reload();
}, true);`;

/**
 * Over plain http, except on localhost, browsers have no encryption, and the app can keep nothing.
 * `AbortSignal.any` came with Chrome 116 and Safari 17.4: in older browsers some things would silently fail.
 * This is a script of its own, as they may not even parse the next ones.
 */
const refuseToStart = `var reason = window.isSecureContext === false
  ? 'Tavlo 只能用 https 打开。<br>请换成 https:// 开头的地址。'
  : !window.AbortSignal || !AbortSignal.any
    ? '这个浏览器太旧，打不开 Tavlo。<br>请更新浏览器；苹果手机请更新系统。'
    : '';
if (reason) {
  window.stop();
  document.documentElement.innerHTML = '<head><meta name="viewport" content="width=device-width"><title>Tavlo</title></head>' +
    '<body style="color-scheme: only light; margin: 30vh 24px; color: #24212a; font: 17px/1.6 sans-serif; text-align: center">' +
    reason + '</body>';
}`;

const scripts = [refuseToStart, `${askAhead}\n${loadAnew}`];

/** The content security policy allows these inline scripts by their hashes. */
export const startScriptHashes = scripts
  .map((script) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`)
  .join(' ');

export function withHostSettings(html: string, settings: HostSettings): string {
  const json = JSON.stringify(settings).replaceAll('<', '\\u003c');
  const element = `<script type="application/json" id="tavlo-host">${json}</script>`;
  const inline = scripts.map((script) => `<script>${script}</script>`).join('');
  return html.replace(/<head[^>]*>/i, (head) => head + element + inline);
}
