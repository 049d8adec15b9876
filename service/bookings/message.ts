import { addDays } from '../../src/values/days.ts';
import { narrow, readDay, readTimes, type SaidTimes } from '../core/said-times.ts';

/** Who has written a message: before its time, or after that with a colon. */
const writer = '[^\\n\\d:]{1,12}?';
const clock = '(?:[上下中]午|[早晚]上|凌晨)?\\d{1,2}:\\d{2}';
const day = '(20\\d\\d[-/年]\\d{1,2}[-/月]\\d{1,2}日?|(?<![\\d/-])\\d{1,2}(?:月\\d{1,2}日|/\\d{1,2}))';
/** With seconds, in brackets, or on a day that has passed: nobody asks for a shoot so. */
const stamp = new RegExp(
  `(?:(?<=^|\\n)${writer} +)?(?:(?:${day}|(昨天|前天))\\s+${clock}(?::\\d{2})?|(?<![\\d:])\\d{1,2}:\\d{2}:\\d{2}|\\[(?:今天 ?)?\\d{1,2}:\\d{2}\\])(?:\\]? *${writer}(?= ?:))?`,
  'g',
);
/** "林晚 下午3:12", alone in its line, stands above what she wrote then; so does "林晚 5/12 15:12" on that day. */
const chatLine = new RegExp(
  `(?<=^|\\n)(?=[^\\n\\d:]{0,11}\\p{L})(${writer}) *(?:${day} *)?${clock}(?= *\\n)`,
  'gu',
);
/** Before an hour it tells what happens then, and is no name. */
const isOccasion = /天$|周[一二三四五六日末]|星期|礼拜|[日号到]$|时间|时段|开始|结束|cn|拍|约/i;

/** The one value that all mentions agree on. Of a list, or after a change of mind, none is taken. */
export function agreed<T>(mentions: Iterable<T>): T | undefined {
  const [only, ...others] = new Set(mentions);
  return others.length === 0 ? only : undefined;
}

type Told<T> = { [K in keyof T]?: Exclude<T[K], undefined> };

/** Only what the message told: what is missing must not empty the form. */
export const told = <T extends object>(fields: T): Told<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Told<T>;

/** What is left of a message while one rule after the other takes out what it understands. */
export class Message {
  #rest: string;

  constructor(text: string) {
    // Patterns that skip spaces in several places would try each way to share out a long row of them.
    this.#rest = narrow(text).replace(/ {3,}/g, '  ');
  }

  get rest(): string {
    return this.#rest;
  }

  /** "明天" counts from the day on which it was written; of messages from several days the first and last must agree. */
  takeTimes(sentOn: readonly string[], eventDays: readonly string[]): SaidTimes {
    const [times, ...others] = sentOn.map((today) => readTimes(this.#rest, { today, eventDays }));
    this.#rest = times!.rest;
    return others.every(({ day }) => day === times!.day)
      ? times!
      : { ...times!, day: undefined, isDayOpen: true };
  }

  /** Takes out the first that fits the pattern and is what `isMeant` expects. */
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

  /** Copied from a chat, messages bring the times at which they were sent. Gives the first and the last day. */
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
