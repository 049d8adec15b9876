import type { HostSettings } from '../src/platform/host-settings.ts';

export function withHostSettings(html: string, settings: HostSettings): string {
  const json = JSON.stringify(settings).replaceAll('<', '\\u003c');
  const element = `<script type="application/json" id="tavlo-host">${json}</script>`;
  return html.replace(/<head[^>]*>/i, (head) => `${head}${element}`);
}
