/** Or an iPad, whose browsers have the same engine. It calls itself a Mac, but a Mac has no touch screen. */
export const isIPhone = (): boolean =>
  /iPhone|iPad|iPod/.test(navigator.userAgent) ||
  (navigator.userAgent.includes('Macintosh') && navigator.maxTouchPoints > 1);
