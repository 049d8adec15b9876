import type { AccountBook } from '../accounts/account-book.ts';
import { pictureUrl } from '../samples/pictures.ts';
import type { Work } from '../works/work.ts';
import { html, type Markup } from './markup.ts';

interface GridOptions {
  /** The most works to show. */
  readonly most?: number;
  /** Gives what stands below each work. */
  readonly noteOf?: (work: Work) => Markup;
}

/** Works side by side, or why there are none. */
export const workGrid = (book: AccountBook, { most = 24, noteOf }: GridOptions = {}) => {
  const tile = (work: Work): Markup => {
    const { id, width, height } = work.picture;
    const name = html`${work.title}<small>${book.find(work.ownerId)?.displayName}</small>`;
    if (work.state === 'taken_down') return html`<div class="work">${name}<small>已下架</small></div>`;
    return html`<a class="work" href="/artwork/${work.id}"><img loading="lazy" src="${pictureUrl(id, 'thumb')}"
width="${width}" height="${height}" alt="">${name}</a>`;
  };
  return (shown: readonly Work[], ifEmpty: string): Markup =>
    shown.length > 0
      ? html`<div class="works">${shown.slice(0, most).map((work) => [tile(work), noteOf?.(work)])}</div>`
      : html`<p class="lead">${ifEmpty}</p>`;
};

/** Tells the app when one of these buttons is tapped: it shows, shares or saves the picture. */
const appScript = html`<script>
document.addEventListener('click', async ({ target }) => {
  const { action, id, picture } = target.closest('[data-action]')?.dataset ?? {};
  if (!action || !window.TavloApp) return;
  const message = { action, id, url: location.href };
  if (action === 'save_image') {
    const reader = new FileReader();
    reader.readAsDataURL(await (await fetch(picture)).blob());
    await new Promise((resolve) => { reader.onload = resolve; });
    Object.assign(message, { name: id, data_url: reader.result });
  }
  window.TavloApp.postMessage(JSON.stringify(message));
});
</script>`;

/** What the app does with a picture of this work, as buttons. */
export const appButtons = (
  work: Work,
  picture: string,
  actions: readonly (readonly [action: 'view_image' | 'share' | 'save_image', label: string])[],
): Markup => {
  const buttons = actions.map(
    ([action, label]) =>
      html`<button class="plain" data-action="${action}" data-id="${work.id}" data-picture="${picture}">
${label}</button>`,
  );
  return html`<div class="side-by-side">${buttons}</div>${appScript}`;
};
