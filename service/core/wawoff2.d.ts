/**
 * Types the default export of wawoff2, whose decompress unpacks WOFF2 fonts asynchronously.
 */
declare module 'wawoff2' {
  const wawoff2: { decompress(packed: Uint8Array): Promise<Uint8Array> };
  export default wawoff2;
}
