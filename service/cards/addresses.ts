import type { Json } from '../core/area.ts';
import { contactLabel, phoneNumber } from '../core/said-contacts.ts';
import { trimmed } from '../core/values.ts';

/** One character of a web address. Chinese punctuation and emoji end it: there the words around it go on. */
const sign =
  '(?:,(?!\\p{Script=Han})|[^\\s,<>|"“”‘’【】《》「」（），。！？；、…～\\p{Extended_Pictographic}])';
const webAddress = new RegExp(`https?://${sign}+`, 'iu');
const mailAddress = /(?:mailto:)?[\w.+-]+@[\w-]+(?:\.[\w-]+)+(?:\?\S*)?/i;
/** An address without "https://". */
const bareAddress = new RegExp(
  `(?<![\\w@/.-])(?:[a-z\\d-]+\\.)+[a-z]{2,}(?![\\w@-])(?::\\d+)?(?:[/?#]${sign}*)?`,
  'iu',
);
/** A domain in another script is only recognised when it is the whole text. */
const foreignAddress = /^(?:[\p{L}\d-]+\.)+\p{L}{2,}(?:\/\S*)?$/u;

/** Chinese keyboards type an address in full-width characters, such as "＠" and "．". */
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

/** Finds the account in a text such as "微信 linxia99". In the account "wx_99" the "wx" is no label. */
const account = new RegExp(
  `^(?:[^:\\s]{1,6}:\\s*|${contactLabel}(?<![a-z]))?([\\w.+@-]+|${phoneNumber})$`,
  'i',
);

/** The account's name on a platform without web addresses. A label such as "微信号：" is left out. */
export function contactOf({ url, account: name }: Json): string {
  const typed = trimmed(name) || trimmed(url);
  return account.exec(narrow(typed))?.[1] ?? typed;
}
