/** From when to when, in minutes of the day; an evening may go on after midnight. */
export interface Hours {
  readonly start?: number;
  readonly end?: number;
}

/** Replaces each character of a time that was read, so that positions in the text stay. */
export const hourSign = '\uE000';

/** What joins the two ends of a range. */
export const until = '[-–—~〜到至]';

/** The hours of each part of the day. "半夜" and "深夜" have none: the night may belong to either day. */
const partsOfDay: Readonly<Record<string, readonly [from: number, to: number]>> = {
  凌晨: [0, 7],
  清晨: [4, 10],
  早晨: [4, 13],
  早上: [4, 13],
  上午: [6, 13],
  中午: [10, 16],
  下午: [12, 24],
  傍晚: [16, 22],
  晚上: [17, 25],
  半夜: [0, 0],
  深夜: [0, 0],
  早: [4, 13],
  晚: [17, 25],
  am: [0, 12],
  pm: [12, 24],
};

const part = Object.keys(partsOfDay).join('|');
const minutes = '(?::(\\d{2})(?!\\d)|(点)(半|[一三]刻|\\d{1,2}(?!\\d))?分?|(?![\\d.:/月日号点]))';
/** "下午2点半", "14:30", "7pm", or a number alone, which counts only beside an hour: "2-4点". */
const hour = `(?:(?<!最)(${part})\\s*)?(?<!\\d[.:/]?)(\\d{1,2})${minutes}\\s*([ap]m(?![a-z]))?`;
/** "6点开始跟拍 到下午2点", "10:00开始，12:00结束" */
const untilHour = `\\s*(?:开始)?(?:跟?拍摄?)?(?:\\s*${until}+|(?<=[点半分刻始拍]|:\\d\\d)[,，]?\\s*(?=(?:${part})?\\d{1,2}(?:点半?|:\\d\\d)结束))\\s*`;
const hours = new RegExp(`${hour}(?:${untilHour}${hour})?`, 'gi');

class SaidHour {
  readonly #part: string | undefined;
  readonly #hour: string;
  readonly #minutes: number;
  readonly #isSpoken: boolean;
  readonly hasUnit: boolean;

  constructor([part, hour = '', minutes, unit, more = '0', half]: readonly (string | undefined)[]) {
    this.#part = (half ?? part)?.toLowerCase();
    this.#hour = hour;
    this.#isSpoken = unit !== undefined;
    this.#minutes = Number(minutes ?? { 半: 30, 一刻: 15, 三刻: 45 }[more] ?? more);
    this.hasUnit = Boolean(minutes ?? unit ?? half);
  }

  /** All times that can be meant, in minutes, up to the following night. */
  get #choices(): number[] {
    const hour = Number(this.#hour);
    if (hour > 24 || this.#minutes > 59) return [];
    const choices = hour > 12 ? [hour] : [0, 12, 24].map((later) => (hour % 12) + later);
    return choices.map((one) => one * 60 + this.#minutes);
  }

  /** `undefined` when it may be in the morning or in the afternoon. */
  get start(): number | undefined {
    const hour = Number(this.#hour);
    const [from, to] = this.#part ? partsOfDay[this.#part]! : [hour, hour + 1];
    const isEither = !this.#part && /^[1-9]$/.test(this.#hour) && hour <= (this.#isSpoken ? 8 : 6);
    return isEither ? undefined : this.#choices.find((one) => one >= from * 60 && one < to * 60);
  }

  /** This time as the end of a range that begins at `start`: in "下午2点到4点" it is in the afternoon too. */
  endAfter(begin: SaidHour, start: number): number | undefined {
    const follows = !this.#part && (begin.#part !== undefined || this.#isSpoken);
    const end = follows ? this.#choices.find((one) => one > start) : this.start;
    const midnight = (Math.floor(start / 1440) + 1) * 1440;
    return end !== undefined && end > start && end <= midnight ? end : undefined;
  }
}

/** In "8点前", "5点下班" and "飞机9点到" nothing begins at that time. */
const isLimitAfter = /^\s*[之以]?[前后]/;
const isEndAfter = /^\s*(?:结束|下[班课]|放学|关门|闭[馆园]|的?(?:课|飞机|航班|火车|高铁))/;
const isArrivalBefore = /(?:飞机|航班|火车|高铁)\S{0,10}$/;

export interface SaidHours extends Hours {
  /** The position in the text. */
  readonly at: number;
}

/** Finds the times in a text at which something begins. */
export function takeHours(text: string): { readonly found: readonly SaidHours[]; readonly rest: string } {
  const found: SaidHours[] = [];
  const rest = text.replace(hours, (match: string, ...more) => {
    const groups = more as (string | undefined)[];
    const begin = new SaidHour(groups.slice(0, 6));
    const last = groups[7] === undefined ? undefined : new SaidHour(groups.slice(6, 12));
    if (!begin.hasUnit && !last?.hasUnit) return match;
    const { start } = begin;
    const end = start === undefined ? undefined : last?.endAfter(begin, start);
    const at = Number(groups[12]);
    const isLimit =
      isLimitAfter.test(text.slice(at + match.length)) ||
      (!last && isEndAfter.test(text.slice(at + match.length))) ||
      isArrivalBefore.test(text.slice(Math.max(at - 14, 0), at));
    if (!isLimit) found.push({ start, end, at });
    return hourSign.repeat(match.length);
  });
  return { found, rest };
}

/** The time, if all found ones begin at the same; otherwise it stays open. */
export function onlyHours(found: readonly SaidHours[]): Hours {
  const [first] = found;
  return first && found.every(({ start }) => start === first.start) ? first : {};
}
