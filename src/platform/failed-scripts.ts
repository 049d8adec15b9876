/**
 * When the browser has failed to preload a script, the next `import` of it fails too, even if the network is back. This
 * makes that import at once, so that the app's own one loads the script anew.
 */
export function forgetFailedScripts(): void {
  const forget = ({ target }: Event) => {
    if (!(target instanceof HTMLLinkElement) || target.rel !== 'preload') return;
    import(/* @vite-ignore */ target.href).catch(() => {});
  };
  // An element's `error` event does not bubble: the window gets it only while capturing.
  window.addEventListener('error', forget, true);
}
