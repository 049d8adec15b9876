/**
 * True where the user agent says "Firefox"; on iPhones, Firefox says "FxiOS".
 */
export const isFirefox = (): boolean => navigator.userAgent.includes('Firefox');
