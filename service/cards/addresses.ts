import type { Json } from '../core/area.ts';
import { contactLabel, phoneNumber } from '../core/said-contacts.ts';
import { trimmed } from '../core/values.ts';

/** Of Chinese punctuation and pictures none stands in an address: there the words around it go on. */
const sign =
  '(?:,(?!\\p{Script=Han})|[^\\s,<>|"“”‘’【】《》「」（），。！？；、…～\\p{Extended_Pictographic}])';
const webAddress = new RegExp(`https?://${sign}+`, 'iu');
const mailAddress = /(?:mailto:)?[\w.+-]+@[\w-]+(?:\.[\w-]+)+(?:\?\S*)?/i;
/** People leave out how a web address begins. */
const bareAddress = new RegExp(
  `(?<![\\w@/.-])(?:[a-z\\d-]+\\.)+[a-z]{2,}(?![\\w@-])(?::\\d+)?(?:[/?#]${sign}*)?`,
  'iu',
);
/** One with letters of another script has no words around it. */
const foreignAddress = /^(?:[\p{L}\d-]+\.)+\p{L}{2,}(?:\/\S*)?$/u;

/** Chinese keyboards write the signs of an address wide. */
const narrow = (text: string) =>
  text.replace(/[０-９Ａ-Ｚａ-ｚ＠．：／＿－]/g, (wide) => wide.normalize('NFKC'));

/** Takes the address out of the words around it; empty when there is none. */
export function addressIn(value: unknown): string {
  const text = narrow(trimmed(value));
  const web = webAddress.exec(text)?.[0];
  if (web) return withoutEnd(web);
  const mail = mailAddress.exec(text)?.[0];
  if (mail) return `mailto:${mail.replace(/^mailto:/i, '')}`;
  const bare = (bareAddress.exec(text) ?? foreignAddress.exec(text))?.[0];
  return bare ? `https://${withoutEnd(bare)}` : '';
}

/** Without the sign that ends the sentence, or the bracket around it. */
const withoutEnd = (address: string) =>
  address.replace(address.includes('(') ? /[.,;:!?'"]+$/ : /[.,;:!?'")]+$/, '');

/** Sites to which no card may lead. */
const blockedHosts = ['phishing.example', 'casino.example'];

/** The address in a text, if a card may lead there. */
export function openAddressIn(value: unknown): string {
  const address = addressIn(value);
  if (!URL.canParse(address)) return '';
  const { protocol, hostname } = new URL(address);
  const isBlocked = blockedHosts.some((one) => hostname === one || hostname.endsWith(`.${one}`));
  return protocol === 'mailto:' || (hostname.includes('.') && !isBlocked) ? address : '';
}

/** Where a link leads. A whole address may also have been typed as the account. */
export function linkAddressOf({ url, account }: Json): string {
  const isWhole = /@[\w-]+\.|^https?:|^www\.|\.[a-z]{2,}\//i.test(narrow(trimmed(account)));
  return openAddressIn(addressIn(url) === '' && isWhole ? account : url);
}

/** "微信 linxia99"; of the account "wx_99" nothing is a label. */
const account = new RegExp(
  `^(?:[^:\\s]{1,6}:\\s*|${contactLabel}(?<![a-z]))?([\\w.+@-]+|${phoneNumber})$`,
  'i',
);

/** By what somebody is found who has no address: the account, wherever it was typed, without "微信号：" before it. */
export function contactOf({ url, account: name }: Json): string {
  const typed = trimmed(name) || trimmed(url);
  return account.exec(narrow(typed))?.[1] ?? typed;
}
