/** Also an iPad, which names itself a Mac. All browsers there are Safari underneath. */
export const isIphone = (): boolean =>
  /\b(iPhone|iPad|iPod)\b/.test(navigator.userAgent) ||
  (/\bMacintosh\b/.test(navigator.userAgent) && navigator.maxTouchPoints > 1);
