/** 16 hexadecimal digits for an address: 32-bit FNV-1a over its characters, forwards and backwards. */
export function imageCacheKey(address: string): string {
  let forwards = 0x811c9dc5;
  let backwards = 0x811c9dc5;
  for (let index = 0; index < address.length; index++) {
    forwards = addUnit(forwards, address.charCodeAt(index));
    backwards = addUnit(backwards, address.charCodeAt(address.length - 1 - index));
  }
  return hex(forwards) + hex(backwards);
}

const addUnit = (hash: number, unit: number) => addByte(addByte(hash, unit & 0xff), unit >> 8);
const addByte = (hash: number, byte: number) => Math.imul(hash ^ byte, 0x01000193) >>> 0;
const hex = (hash: number) => hash.toString(16).padStart(8, '0');

/** The same text for both host names of the service: the app switches between them when one fails. */
export const pictureAddress = ({ href }: URL): string => href.replace('://www.', '://');
