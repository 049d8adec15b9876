/** Where a page leads, for the app to decide. */
export interface PageWays {
  /** Goes there once the app has agreed. */
  readonly follow: (address: string) => void;
  /** The page makes way for the answer to a form. */
  readonly leave: () => void;
  /** A link leads to another part of the page. */
  readonly stay: () => void;
}

/**
 * Hears of links and forms where the browser has no Navigation API. It gives whether a form may go out by itself.
 * Sent as text too: it uses nothing from outside itself.
 */
export function watchLinks({
  follow,
  leave,
  stay,
}: PageWays): (form: HTMLFormElement, by?: Element) => boolean {
  const isInPage = ({ href, hash }: URL) => hash !== '' && href.split('#')[0] === location.href.split('#')[0];
  const mayGo = (form: HTMLFormElement, by?: Element) => {
    // Its fields may have these names too.
    const read = (name: string) => by?.getAttribute(`form${name}`) ?? form.getAttribute(name) ?? '';
    const method = read('method').toLowerCase();
    const url = new URL(read('action') || location.href, document.baseURI);
    if (method === 'dialog') return true;
    if (method === 'post' && url.origin === location.origin) {
      leave();
      return true;
    }
    if (method !== 'post') {
      const fields = [...new FormData(form, by as HTMLElement)];
      const texts = fields.map(([name, value]) => [name, typeof value === 'string' ? value : value.name]);
      url.search = String(new URLSearchParams(texts));
    }
    follow(url.href);
    return false;
  };
  // After the page's own listeners, which may have other plans.
  window.addEventListener('click', (event) => {
    const isLink = (one: EventTarget) => one instanceof HTMLAnchorElement || one instanceof HTMLAreaElement;
    const link = event.composedPath().find(isLink);
    if (!link?.href || event.defaultPrevented || link.hasAttribute('download')) return;
    if (link.protocol === 'javascript:') return;
    if (isInPage(new URL(link.href))) {
      if (link.href !== location.href) stay();
      return;
    }
    event.preventDefault();
    follow(link.href);
  });
  window.addEventListener('submit', (event) => {
    if (event.defaultPrevented) return;
    if (!mayGo(event.target as HTMLFormElement, event.submitter ?? undefined)) event.preventDefault();
  });
  return mayGo;
}
