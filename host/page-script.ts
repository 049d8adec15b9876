import type {
  FromPage,
  Message,
  PagePlace,
  PageScript,
  ToPage,
  WebPageSettings,
} from '../src/platform/web-page-messages.ts';
import type { watchLinks } from './page-links.ts';

interface PageTools {
  readonly toBrowserCookie: (cookie: string, prefix: string, isSecure: boolean) => string;
  readonly runShellScript: (script: PageScript) => void;
  readonly watchLinks: typeof watchLinks;
}

/**
 * Runs first in every page of the service. It is sent as text, so it may use nothing from outside itself:
 * what it needs comes as arguments.
 */
export function pageScript(settings: WebPageSettings, tools: PageTools): void {
  const here = location.origin;

  const jar = Object.getOwnPropertyDescriptor(Document.prototype, 'cookie')!;
  Object.defineProperty(document, 'cookie', {
    get: () =>
      String(jar.get!.call(document))
        .split('; ')
        .filter((cookie) => cookie.startsWith(settings.cookiePrefix))
        .map((cookie) => cookie.slice(settings.cookiePrefix.length))
        .join('; '),
    set: (cookie) =>
      jar.set!.call(
        document,
        tools.toBrowserCookie(String(cookie), settings.cookiePrefix, location.protocol === 'https:'),
      ),
  });
  Object.defineProperty(navigator, 'userAgent', { get: () => settings.userAgent });

  const toService = (address: string) => {
    const url = new URL(address, location.href);
    return url.origin === here ? settings.origin + url.href.slice(here.length) : url.href;
  };
  // In a browser tab of its own, a page shows its links into the app. Only the host knows the app's address.
  if (window.parent === window) {
    document.addEventListener('DOMContentLoaded', () => {
      for (const way of document.querySelectorAll<HTMLAnchorElement>('a[data-opens-app]')) {
        way.href = `${settings.app}/client/?link=${encodeURIComponent(toService(way.href))}`;
        way.hidden = false;
      }
    });
  }
  /**
   * Only the app and the service's pages may frame this one, and reading the `document` of another origin
   * fails.
   */
  const isInApp = () => {
    try {
      return !window.parent.document;
    } catch {
      return true;
    }
  };
  // A page in a tab of its own, or in a frame of another page, has no app to talk to.
  if (!isInApp()) return;

  const post = (message: Message<FromPage>) =>
    window.parent.postMessage({ ...message, webView: true }, settings.app);
  const mark = Math.random();
  post({ type: 'here', document: mark });
  window.addEventListener('pagehide', () => post({ type: 'gone', document: mark }));
  const fromService = (address: string) => {
    const url = new URL(address, location.href);
    if (url.origin === settings.origin) return here + url.href.slice(url.origin.length);
    if (!settings.ownOrigins.includes(url.origin)) return address;
    return `${here}/client/web/open?url=${encodeURIComponent(url.href)}`;
  };

  const hasNavigation = 'navigation' in window;
  const placeOf = (way: PagePlace['way']): PagePlace => ({
    url: toService(location.href),
    way,
    ...(hasNavigation && { position: navigation.currentEntry!.index }),
  });
  const goBack = (count: number) => {
    const entry = navigation.entries()[navigation.currentEntry!.index - count];
    if (entry) navigation.traverseTo(entry.key);
  };

  let lastId = 0;
  /**
   * What to do once the app has decided: by the id of the request if it agrees, by the negative id if it
   * refuses.
   */
  const decided = new Map<number, () => void>();
  const askingInputs = new Map<number, HTMLInputElement>();
  /** Asks the app whether the page may go there. */
  const ask = (address: string, go: () => void, stay?: () => void) => {
    decided.set(++lastId, go);
    if (stay) decided.set(-lastId, stay);
    post({ type: 'navigation', id: lastId, url: toService(address) });
  };

  Object.defineProperty(window, 'TavloApp', {
    value: {
      postMessage: (text: unknown) =>
        post({ type: 'bridge', text: String(text).replaceAll(here, settings.origin) }),
    },
  });

  window.addEventListener('message', ({ source, origin, data }: MessageEvent<ToPage | undefined>) => {
    if (source !== window.parent || origin !== settings.app || data?.webView !== true) return;
    if (data.type === 'decision') {
      decided.get(data.proceed ? data.id : -data.id)?.();
      decided.delete(data.id);
      decided.delete(-data.id);
    } else if (data.type === 'files') {
      const input = askingInputs.get(data.id);
      askingInputs.delete(data.id);
      if (input) fill(input, data.files);
    } else if (data.type === 'run') tools.runShellScript(data.script);
    else if (data.type === 'back') goBack(data.steps);
    else if (data.type === 'keepPlace') history.replaceState(history.state, '');
    else if (data.type === 'stop') window.stop();
  });

  if (settings.leadsTo !== undefined) {
    const address = settings.leadsTo;
    ask(
      address,
      () => location.replace(address),
      () => post({ type: 'turnsBack' }),
    );
    return;
  }

  // The address to which the app has agreed last.
  let agreed = '';
  const follow = (address: string, { replaces = false } = {}) => {
    const url = new URL(address, location.href).href;
    ask(url, () => {
      agreed = fromService(url);
      if (replaces) location.replace(agreed);
      else location.assign(agreed);
    });
  };
  const watchNavigation = () =>
    navigation.addEventListener('navigate', (event) => {
      const { destination, navigationType } = event;
      const isMove = navigationType === 'push' || navigationType === 'replace';
      if (destination.sameDocument || event.downloadRequest !== null) return;
      // Reloads, steps back and forms need no decision of the app, as long as they stay within the service.
      if ((!isMove || event.formData) && new URL(destination.url).origin === here) {
        post({ type: 'leaving', ...(!event.formData && { url: toService(destination.url) }) });
        return;
      }
      if (destination.url.startsWith(`${here}/client/web/open?`)) return;
      const isAgreed = destination.url === agreed;
      agreed = '';
      if (isAgreed) return;
      event.preventDefault();
      follow(destination.url, { replaces: navigationType === 'replace' });
    });
  const tellMoved = (way: PagePlace['way']) => post({ type: 'moved', ...placeOf(way) });
  const watchHistory = () => {
    const { pushState } = history;
    history.pushState = (...step) => {
      pushState.apply(history, step);
      tellMoved('part');
    };
    let isLinked = false;
    window.addEventListener('popstate', () => {
      tellMoved(isLinked ? 'part' : 'back');
      isLinked = false;
    });
    const leave = () => post({ type: 'leaving' });
    const stay = () => {
      isLinked = true;
    };
    return tools.watchLinks({ follow, leave, stay });
  };
  let mayGo = (_: HTMLFormElement) => true;
  if (hasNavigation) {
    watchNavigation();
    navigation.addEventListener('currententrychange', ({ from, navigationType }) => {
      if (navigationType !== 'replace' || from.url !== location.href) tellMoved('part');
    });
  } else mayGo = watchHistory();

  // The app shows a single page: what would open in a new window opens in this one.
  const keepInside = (element: HTMLAnchorElement | HTMLFormElement) => {
    const target = element.target || document.querySelector<HTMLBaseElement>('base[target]')?.target;
    if (target && !document.getElementsByName(target).length) element.target = '_self';
  };
  const prepareForm = (form: HTMLFormElement) => {
    keepInside(form);
    // Browsers send a form again by themselves when its connection breaks off: by this the host knows it. It lasts no
    // longer than the way to the host takes, or the next form could pass for this one.
    jar.set!.call(document, `${settings.formCookie}=${Math.random()}; Max-Age=2; Path=/; SameSite=Lax`);
    const action = form.getAttribute('action');
    if (action && /^https?:/i.test(action)) form.setAttribute('action', fromService(action));
  };
  window.open = (address?: string | URL) => {
    if (address) follow(String(address));
    return window;
  };
  document.addEventListener('submit', (event) => prepareForm(event.target as HTMLFormElement), true);
  const submit = HTMLFormElement.prototype.submit;
  HTMLFormElement.prototype.submit = function () {
    prepareForm(this);
    if (mayGo(this)) submit.call(this);
  };

  const watchBack = () => {
    new CloseWatcher().addEventListener('close', () => {
      watchBack();
      post({ type: 'backPressed' });
    });
  };
  if ('CloseWatcher' in window) watchBack();
  addEventListener('click', () => post({ type: 'tapped' }), true);

  const chooseFiles = (input: HTMLInputElement) => {
    askingInputs.set(++lastId, input);
    const acceptTypes = input.accept.split(',').filter(Boolean);
    const request = { acceptTypes, multiple: input.multiple, capture: input.hasAttribute('capture') };
    post({ type: 'files', id: lastId, request });
  };
  const fill = (input: HTMLInputElement, files: readonly File[]) => {
    if (files.length === 0) {
      input.dispatchEvent(new Event('cancel', { bubbles: true }));
      return;
    }
    const transfer = new DataTransfer();
    for (const file of files) transfer.items.add(file);
    input.files = transfer.files;
    input.dispatchEvent(new Event('input', { bubbles: true, composed: true }));
    input.dispatchEvent(new Event('change', { bubbles: true }));
  };
  const isFileInput = (element: unknown): element is HTMLInputElement =>
    element instanceof HTMLInputElement && element.type === 'file' && !element.disabled;
  window.addEventListener(
    'click',
    (event) => {
      for (const element of event.composedPath()) {
        if (element instanceof HTMLAnchorElement) keepInside(element);
      }
      const [pressed] = event.composedPath();
      if (!isFileInput(pressed)) return;
      event.preventDefault();
      chooseFiles(pressed);
    },
    true,
  );
  // A click on an input outside the document reaches no listener.
  const click = HTMLInputElement.prototype.click;
  HTMLInputElement.prototype.click = function () {
    if (isFileInput(this) && !this.isConnected) chooseFiles(this);
    else click.call(this);
  };
  HTMLInputElement.prototype.showPicker = function () {
    if (isFileInput(this)) chooseFiles(this);
  };

  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  const ways = { navigate: 'page', reload: 'stays', back_forward: 'back', prerender: 'page' } as const;
  const place = placeOf(ways[load?.type ?? 'navigate']);
  post({ type: 'started', status: settings.status, age: performance.now(), ...place });
  window.addEventListener('load', () => post({ type: 'finished', url: toService(location.href) }));
}
