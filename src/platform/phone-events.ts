import type { IncomingLinks, Lifecycle, Network, SystemBack } from './dependencies.ts';
import { spareSteps } from './spare-steps.ts';

const whenVisibility = (state: DocumentVisibilityState) => (listener: () => void) => {
  const changed = () => {
    if (document.visibilityState === state) listener();
  };
  document.addEventListener('visibilitychange', changed);
  return () => document.removeEventListener('visibilitychange', changed);
};

// By visibility, not by focus: a permission prompt takes the focus while the app stays in the foreground.
export const lifecycle: Lifecycle = {
  get isInForeground() {
    return document.visibilityState === 'visible';
  },
  onResumed: whenVisibility('visible'),
  onFocused(listener) {
    window.addEventListener('focus', listener);
    return () => window.removeEventListener('focus', listener);
  },
  onPaused: whenVisibility('hidden'),
};

/**
 * Calls back when the user returns from another address, and the browser shows the page from its memory. An iPhone
 * then empties passwords and all fields that it is not to fill in.
 */
export function onPageRestored(listener: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const shown = ({ persisted }: PageTransitionEvent) => {
    // The browser empties them in a task that it has queued before the event.
    if (persisted) timer = setTimeout(listener);
  };
  window.addEventListener('pageshow', shown);
  return () => {
    clearTimeout(timer);
    window.removeEventListener('pageshow', shown);
  };
}

let networkCameAt = Number.NEGATIVE_INFINITY;
globalThis.addEventListener?.('online', () => {
  networkCameAt = performance.now();
});

/** The network has come back a moment ago: the first requests may still fail. */
export const isNetworkNew = (): boolean => performance.now() - networkCameAt < 5000;

/** Calls back each time the phone has a network again; returns the undo. */
export function onNetworkBack(listener: () => void): () => void {
  window.addEventListener('online', listener);
  return () => window.removeEventListener('online', listener);
}

export const network: Network = {
  get isOnline() {
    return navigator.onLine;
  },
  onBack: onNetworkBack,
};

/** The user has asked the phone for less motion. */
export const asksForLessMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

declare class CloseWatcher extends EventTarget {
  destroy(): void;
}

/** A `CloseWatcher` hears of Escape, and of the back of Android phones. For that of other browsers see `spareSteps`. */
export const systemBack: SystemBack = {
  onBack(listener) {
    let watcher: CloseWatcher | undefined;
    const watch = () => {
      watcher = new CloseWatcher();
      watcher.addEventListener('close', () => {
        watch();
        listener();
      });
    };
    const forget = spareSteps?.onBack(listener);
    const pressed = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.isComposing && !event.defaultPrevented) listener();
    };
    // At the window: whatever closes something itself comes first.
    if ('CloseWatcher' in window) watch();
    else globalThis.addEventListener('keydown', pressed);
    return () => {
      forget?.();
      watcher?.destroy();
      globalThis.removeEventListener('keydown', pressed);
    };
  },
};

interface LaunchQueue {
  setConsumer(consumer: (launch: { targetURL?: string }) => void): void;
}

const keptLink = 'tavlo_link';

/** Most apps share a link within a text. */
function linkIn(address: string): string | undefined {
  const { searchParams } = new URL(address);
  const words = ['link', 'shared-text', 'shared-title'].map((name) => searchParams.get(name) ?? '');
  return words[0] || /https?:\/\/[\x21-\x7e]+/.exec(words.join(' '))?.[0];
}

/** Links reach the installed app in its start address, and later through the browser's launch queue. */
export const incomingLinks: IncomingLinks = {
  async initialLink() {
    const link = linkIn(location.href);
    // Reloading the page must not open the link again.
    if (link) history.replaceState(history.state, '', location.pathname);
    return link ?? sessionStorage.getItem(keptLink) ?? undefined;
  },
  // Not in the page's address: going back in the browser's history would bring an old link back.
  keep: (link) => sessionStorage.setItem(keptLink, link),
  onLink(listener) {
    const queue = (window as { launchQueue?: LaunchQueue }).launchQueue;
    let isFirst = true;
    queue?.setConsumer(({ targetURL }) => {
      const link = targetURL && linkIn(targetURL);
      // The first launch is the one that started the page: its link is the initial one.
      if (link && !isFirst) listener(link);
      isFirst = false;
    });
    return () => queue?.setConsumer(() => {});
  },
};
