/*
 * Runs one small script, chosen by its name, inside a page of the service. A refresh, a data mode
 * or a click takes effect at once and leaves no listener. The shim stays: its listeners turn
 * sign-out forms, download links and a pull-down into JSON messages for the app's `postMessage`.
 * The helpers are nested because the function travels as text, and they share `page` and `send`.
 */
import type { PageScript } from '../src/platform/web-page-messages.ts';

/**
 * The scripts that the app runs in a finished page. The host sends them as text, so they may use nothing from
 * outside this function.
 */
export function runShellScript(script: PageScript): void {
  const page = window as unknown as {
    __tavloAppShim?: number;
    TavloApp?: { postMessage?: (text: string) => void };
  };
  // Where the page has no `TavloApp`, the message is dropped without an error.
  const send = (message: object) => page.TavloApp?.postMessage?.(JSON.stringify(message));

  if (script.name === 'shim') installShim();
  else if (script.name === 'lowData') setLowData(script.enabled ? '1' : '0');
  else if (script.name === 'refresh') refresh();
  else document.querySelector<HTMLElement>(script.selector)?.click();

  function refresh() {
    const fields = document.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
    // Ticking a box changes `checked` but not `value`, so boxes need their own comparison. A box
    // that the page ticked and the user cleared counts as typed, and so prevents the reload.
    const isTyped = [...fields].some((field) =>
      'defaultChecked' in field && ['checkbox', 'radio'].includes(field.type)
        ? field.checked !== field.defaultChecked
        : field.value !== field.defaultValue,
    );
    if (!isTyped) location.reload();
  }

  function installShim() {
    // The mark lives as long as the document. Without it a second run would add the touch
    // listeners again, and one pull would send two messages.
    if (page.__tavloAppShim) return;
    page.__tavloAppShim = 1;
    const replace = (event: Event, message: object) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      send(message);
    };
    const submitted = (event: Event) => {
      const form = event.target as HTMLFormElement;
      if (form.getAttribute('action') === '/logout') replace(event, { action: 'logout' });
    };
    const clicked = (event: Event) => {
      const link = event.target instanceof Element ? event.target.closest('a[download]') : null;
      if (!link || link.getAttribute('aria-disabled') === 'true') return;
      const url = String((link as HTMLAnchorElement).href || '').slice(0, 4096);
      replace(event, { action: 'download', url });
    };
    // In the capture phase these run before handlers on the elements themselves, so `replace` can
    // keep the page from acting too.
    document.addEventListener('submit', submitted, true);
    document.addEventListener('click', clicked, true);
    watchPull();
  }

  /** A pull-down from the very top asks for a fresh page. */
  function watchPull() {
    let start: number | undefined;
    let isArmed = false;
    const scrolled = () => (document.scrollingElement ?? document.documentElement).scrollTop > 0;
    // Inside a scrolled list a pull-down only moves the list back, so it must not count as a
    // refresh.
    const isInsideScrolled = (target: EventTarget | null) => {
      let element = target instanceof Element ? target : null;
      while (element && element !== document.body && element !== document.documentElement) {
        if (element.scrollTop > 0) return true;
        element = element.parentElement;
      }
      return false;
    };
    const listen = (name: 'touchstart' | 'touchmove' | 'touchend', listener: (event: TouchEvent) => void) =>
      document.addEventListener(name, listener, { passive: true });
    listen('touchstart', ({ touches, target }) => {
      isArmed = false;
      start =
        touches.length === 1 && !scrolled() && !isInsideScrolled(target) ? touches[0]!.clientY : undefined;
    });
    listen('touchmove', ({ touches }) => {
      if (start === undefined) return;
      // A dropped start stays dropped until the next touch, even if the page returns to its top.
      if (scrolled() || touches.length !== 1) start = undefined;
      // From 200, a finger at 311 arms the pull and one at 310 doesn't. Moving back up disarms it
      // again.
      isArmed = start !== undefined && touches[0]!.clientY - start > 110;
    });
    listen('touchend', () => {
      if (start !== undefined && isArmed) send({ action: 'pull_refresh' });
      start = undefined;
      isArmed = false;
    });
  }

  function setLowData(value: string) {
    const key = 'tavlo_low_data';
    try {
      // Set each time: signing out deletes the cookie, but not the storage.
      const secure = location.protocol === 'https:' ? '; Secure' : '';
      // biome-ignore lint/suspicious/noDocumentCookie: the page and the service read it as a plain cookie
      document.cookie = `${key}=${value}; path=/; max-age=31536000; SameSite=Lax${secure}`;
      if (localStorage.getItem(key) === value) return;
      // Stored before the event goes out, so that listeners already read the new value.
      localStorage.setItem(key, value);
      window.dispatchEvent(new CustomEvent('tavlo-data-mode', { detail: { enabled: value === '1' } }));
    } catch {
      // A page without storage stays as it is.
    }
  }
}
