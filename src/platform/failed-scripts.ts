/**
 * A script that the browser failed to fetch ahead is given to whoever imports it next, though the network may be back.
 * Here that is nobody who needs it.
 */
export function forgetFailedScripts(): void {
  const forget = ({ target }: Event) => {
    if (!(target instanceof HTMLLinkElement) || target.rel !== 'preload') return;
    import(/* @vite-ignore */ target.href).catch(() => {});
  };
  // From an element, it reaches the window only on its way down.
  window.addEventListener('error', forget, true);
}
