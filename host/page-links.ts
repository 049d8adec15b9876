/** Called when a link or a form of the page leads somewhere. */
export interface PageWays {
  /** Asks the app, and goes there if it agrees. */
  readonly follow: (address: string) => void;
  /** The reply to a form is about to replace the page. */
  readonly leave: () => void;
  /** A link leads to another part of the page. */
  readonly stay: () => void;
}

/**
 * Watches links and forms in browsers without the Navigation API. Gives a function that tells whether the
 * browser may send a form by itself. The host sends this as text to the pages, so it may use nothing from
 * outside itself.
 */
export function watchLinks({
  follow,
  leave,
  stay,
}: PageWays): (form: HTMLFormElement, by?: Element) => boolean {
  const isInPage = ({ href, hash }: URL) => hash !== '' && href.split('#')[0] === location.href.split('#')[0];
  const mayGo = (form: HTMLFormElement, by?: Element) => {
    // `form.method` and `form.action` could be fields of the form with these names.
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
  // Runs after the page's own listeners, which may have prevented the click.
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
