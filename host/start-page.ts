import { firstAnswerId, type HostSettings } from '../src/platform/host-settings.ts';

/** A start page, and what follows once it is known. */
export interface StartPage {
  readonly html: string;
  readonly end?: Promise<string>;
}

/** `json` must not close its element. */
const dataElement = (id: string, json: string) =>
  `<script type="application/json" id="${id}">${json.replaceAll('<', '\\u003c')}</script>`;

export const withHostSettings = (html: string, settings: HostSettings): string =>
  html.replace(/<head[^>]*>/i, (head) => `${head}${dataElement('tavlo-host', JSON.stringify(settings))}`);

/**
 * For an app that has been here before. The browser has its script compiled, but takes that only for what is fetched
 * as a script first; a first visit is quicker without.
 */
export const withFirstAnswer = (html: string, answer: Promise<string | undefined>): StartPage => ({
  html: html
    .replace(/<\/body>\s*<\/html>\s*$/i, '')
    .replace(
      /<script type="module"[^>]* src="([^"]+)"/,
      (script, address) => `<link rel="preload" as="script" crossorigin href="${address}">${script}`,
    ),
  end: answer.then((json) => `${json ? dataElement(firstAnswerId, json) : ''}</body></html>`),
});
