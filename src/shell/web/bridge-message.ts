/*
 * Turns the text that a page posts into a typed message, and a picture's data address into bytes.
 * The length is tested before the JSON is parsed, the action is looked up in a fixed table, and
 * fields are kept only if they have the right form. Broken JSON doesn't throw: it is read as an
 * empty object, which has no known action.
 */
import type { ServiceHosts } from '../../net/service-hosts.ts';
import { asJsonMap, type JsonObject } from '../../values/json.ts';

const actions = {
  upload: 'upload',
  view_image: 'viewImage',
  share: 'share',
  scan: 'scan',
  save_image: 'saveImage',
  logout: 'logout',
  download: 'download',
  pull_refresh: 'pullRefresh',
} as const;

/** What a page asks of the app. */
export interface BridgeMessage {
  readonly action: (typeof actions)[keyof typeof actions];
  /** The work it is about; for a picture to save, the name of its file. */
  readonly id?: string;
  /** Only ever a page or file of the service. */
  readonly link?: URL;
  readonly dataUrl?: string;
}

const maxLength = 8192;
/**
 * Counts characters of the whole message. Base64 takes four for three bytes, so a picture stays
 * below 31,457,280 bytes.
 */
const maxPictureLength = 41_943_040;

/** Reads what a page has posted; nothing for what is malformed, too long or unknown. */
export function parseBridgeMessage(text: string, hosts: ServiceHosts): BridgeMessage | undefined {
  const isLong = text.length > maxLength;
  // A quick search spares parsing most long texts. The words may stand elsewhere in the text, so
  // the action is tested again after parsing.
  if (isLong && (text.length > maxPictureLength || !text.includes('"save_image"'))) return undefined;
  const message = readObject(text);
  const name = String(message.action);
  // `hasOwn` keeps inherited names such as "constructor" from counting as actions.
  const action = Object.hasOwn(actions, name) ? actions[name as keyof typeof actions] : undefined;
  if (!action || (isLong && action !== 'saveImage')) return undefined;
  if (action === 'saveImage') {
    const { name: id, data_url: data } = message;
    const isPicture = typeof data === 'string' && data.startsWith('data:image/');
    return { action, id: readId(id), dataUrl: isPicture ? data : undefined };
  }
  const id = readId(message.id);
  if (action === 'viewImage' && id === undefined) return undefined;
  const link = typeof message.url === 'string' ? hosts.parseHttpsUrlForHosts(message.url, []) : undefined;
  return { action, id, link };
}

function readObject(text: string): JsonObject {
  try {
    return asJsonMap(JSON.parse(text));
  } catch {
    return {};
  }
}

function readId(value: unknown): string | undefined {
  // 42 becomes "42"; -1, 1.5 and numbers beyond the safe integers are refused.
  if (Number.isSafeInteger(value) && Number(value) >= 0) return String(value);
  return typeof value === 'string' && /^[0-9A-Za-z_-]{1,40}$/.test(value) ? value : undefined;
}

export interface DecodedImage {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly mime: string;
}

export function decodeImageDataUrl(dataUrl = ''): DecodedImage | undefined {
  const [head, type] = /^data:(image\/(?:png|jpeg|jpg|webp|gif));base64,/.exec(dataUrl) ?? [];
  if (!head || !type) return undefined;
  const characters = decodeBase64(dataUrl.slice(head.length));
  // Both an empty picture and text that `atob` refuses arrive here as an empty string.
  if (!characters) return undefined;
  const bytes = new Uint8Array(characters.length);
  // `atob` gives one character for each byte, with codes from 0 to 255.
  for (let index = 0; index < bytes.length; index++) bytes[index] = characters.charCodeAt(index);
  return { bytes, mime: type === 'image/jpg' ? 'image/jpeg' : type };
}

function decodeBase64(text: string): string {
  try {
    return atob(text);
  } catch {
    return '';
  }
}
