import { addDays } from '../../src/values/days.ts';
import { narrow, readDay, readTimes, type SaidTimes } from '../core/said-times.ts';

/** The sender's name in a message copied from a chat: before the time, or after it with a colon. */
const writer = '[^\\n\\d:]{1,12}?';
const clock = '(?:[上下中]午|[早晚]上|凌晨)?\\d{1,2}:\\d{2}';
const day = '(20\\d\\d[-/年]\\d{1,2}[-/月]\\d{1,2}日?|(?<![\\d/-])\\d{1,2}(?:月\\d{1,2}日|/\\d{1,2}))';
/** When a copied message was sent. Seconds, brackets or a past day tell this from the time of a shoot. */
const stamp = new RegExp(
  `(?:(?<=^|\\n)${writer} +)?(?:(?:${day}|(昨天|前天))\\s+${clock}(?::\\d{2})?|(?<![\\d:])\\d{1,2}:\\d{2}:\\d{2}|\\[(?:今天 ?)?\\d{1,2}:\\d{2}\\])(?:\\]? *${writer}(?= ?:))?`,
  'g',
);
/**
 * A line with sender and time above a copied message, such as "林晚 下午3:12". One with a date, as in
 * "林晚 5/12 15:12", counts only if that is today.
 */
const chatLine = new RegExp(
  `(?<=^|\\n)(?=[^\\n\\d:]{0,11}\\p{L})(${writer}) *(?:${day} *)?${clock}(?= *\\n)`,
  'gu',
);
/** Words before a time that say what it is for, and are no sender's name. */
const isOccasion = /天$|周[一二三四五六日末]|星期|礼拜|[日号到]$|时间|时段|开始|结束|cn|拍|约/i;

/** The one value that all mentions agree on. Of a list, or after a change of mind, none is taken. */
export function agreed<T>(mentions: Iterable<T>): T | undefined {
  const [only, ...others] = new Set(mentions);
  return others.length === 0 ? only : undefined;
}

type Told<T> = { [K in keyof T]?: Exclude<T[K], undefined> };

/** Only the fields that the message has: the others must not empty the form. */
export const told = <T extends object>(fields: T): Told<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Told<T>;

/** The text of a message. Each rule takes out what it has read, and leaves the rest to the next rules. */
export class Message {
  #rest: string;

  constructor(text: string) {
    // A long row of spaces would make some patterns very slow: they would try every way to divide it.
    this.#rest = narrow(text).replace(/ {3,}/g, '  ');
  }

  get rest(): string {
    return this.#rest;
  }

  /** "明天" counts from the day of the message. If there are several, the first and the last must agree. */
  takeTimes(sentOn: readonly string[], eventDays: readonly string[]): SaidTimes {
    const [times, ...others] = sentOn.map((today) => readTimes(this.#rest, { today, eventDays }));
    this.#rest = times!.rest;
    return others.every(({ day }) => day === times!.day)
      ? times!
      : { ...times!, day: undefined, isDayOpen: true };
  }

  /** Takes out the first match that `isMeant` accepts. */
  take(pattern: RegExp, isMeant = (_: RegExpExecArray) => true): RegExpExecArray | undefined {
    const match = [...this.#rest.matchAll(new RegExp(pattern, `${pattern.flags}g`))].find(isMeant);
    if (match) {
      const { 0: taken, index } = match;
      this.#rest = `${this.#rest.slice(0, index)} \n ${this.#rest.slice(index + taken.length)}`;
    }
    return match;
  }

  takeAll(pattern: RegExp): RegExpExecArray[] {
    const found = [...this.#rest.matchAll(pattern)];
    this.#rest = this.#rest.replace(pattern, ' \n ');
    return found;
  }

  rewrite(change: (text: string) => string): void {
    this.#rest = change(this.#rest);
  }

  /** Takes out the times at which copied messages were sent. Gives the first and the last day. */
  takeStamps(today: string): string[] {
    const sentOn: string[] = [];
    this.#rest = this.#rest.replace(stamp, (text, date?: string, word = '') => {
      const ago = ['昨天', '前天'].indexOf(word) + 1;
      const sent = date ? readDay(date, today) : addDays(today, -ago);
      // Without a year, today's date may as well be that of the shoot.
      if (!sent || sent > today || (sent === today && date && !date.startsWith('20'))) return text;
      sentOn.push(sent);
      return ' \n ';
    });
    this.#rest = this.#rest.replace(chatLine, (line, head: string, date?: string) => {
      const isStamp = !isOccasion.test(head) || (sentOn.length > 0 && head.endsWith('今天'));
      if (!isStamp || (date && readDay(date, today) !== today)) return line;
      if (date) sentOn.push(today);
      return ' \n ';
    });
    sentOn.sort();
    return [...new Set([sentOn[0] ?? today, sentOn.at(-1) ?? today])];
  }

  takeText(text: string): boolean {
    const found = this.#rest.includes(text);
    if (found) this.#rest = this.#rest.replace(text, ' \n ');
    return found;
  }

  get words(): string[] {
    return this.#rest.split(/[\s,，;:、。/()|]+/).filter((word) => word !== '');
  }
}
