/** Its browsers are all of one engine. An iPad calls itself a Mac, which has no touch screen. */
export const isIPhone = (): boolean =>
  /iPhone|iPad|iPod/.test(navigator.userAgent) ||
  (navigator.userAgent.includes('Macintosh') && navigator.maxTouchPoints > 1);
