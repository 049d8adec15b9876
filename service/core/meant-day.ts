import { anyOf } from './patterns.ts';
import { type Calendar, dayRules, type ReadDay, ranks } from './said-days.ts';

// Finds the day of the shoot among the days that a message names.

/** Replaces each character of a day that was read, so that positions in the text stay. */
export const daySign = '\uE001';

interface SaidDay extends ReadDay {
  readonly from: number;
  readonly to: number;
  readonly rank: number;
  /** False where the words around it leave open whether the day is meant for the shoot. */
  readonly isSure: boolean;
}

/** How many characters before and after a day are looked at, to tell what it is for. */
const nearby = 30;
const sentenceEnd = /[,，。;；!！?？\n]/;
const celebration = '(?:生日|满月|满?百天|满?[周一二两三]岁)(?![派宴会酒趴照写拍])';
/** Words after a day on which something else is due: a delivery, an exam, a birthday. */
const otherAfter = new RegExp(
  `^\\s*${anyOf(
    /[之以]?[前后]|[^\s\d提]{0,2}前(?!面)|截止/,
    `\\S{0,3}?${anyOf(
      /[付转]|的(?:飞机|航班|火车|高铁)|回[来国家校]|考(?!虑)/,
      /交[片图稿付]|[出返要给][片图]|成片|[给发]我(?!拍)|给你|要(?:用|$)|用图/,
      /答复|回复|确认|告诉|看到|刷到/,
      celebration,
    )}`,
  )}`,
);
/** Words after a day on which somebody has no time. */
const isBusy = new RegExp(
  `^\\s*\\S{0,7}?${anyOf(
    /没空|没时间|不在|[去来拍]不了|(?<!行)不行(?!就|再|的话)/,
    /满了|人(?:太多|会不会)/,
    /有事|(?<!不用?)[上加值]班|上课|出差/,
  )}`,
);
/** "要是周六满了就周日" */
const isCondition = /如果|要是|万一/;
const otherBefore = new RegExp(
  `${anyOf(
    /(?:交[片图稿付]|[出返][片图]|成片|截止)\S{0,3}\s*/,
    /生日[^\s照拍约写]{0,3}\s*/,
    /(?:除了?|不[要想]|等[你我他她]?)\s*/,
    /[定订]金\S{0,2}/,
  )}$`,
);
const shootAfter = /^\s*\S{0,3}?[拍约](?!完)/;
const shootBefore = /[拍约](?!完)\S{0,3}\s*$/;

interface Group {
  readonly days: readonly SaidDay[];
  readonly isOther: boolean;
  readonly isShoot: boolean;
}

/** Groups days that stand side by side, as in "3月7日(周日)". The words around a group tell what it is for. */
function groupsOf(text: string, days: readonly SaidDay[]): Group[] {
  const groups: SaidDay[][] = [];
  for (const day of days) {
    const last = groups.at(-1);
    const isBeside = last && /^[ ()、/和或者及~到至-]*$/.test(text.slice(last.at(-1)!.to, day.from));
    if (isBeside) last.push(day);
    else groups.push([day]);
  }
  return groups.map((group, index) => {
    const before = text
      .slice(groups[index - 1]?.at(-1)?.to ?? 0, group[0]!.from)
      .split(sentenceEnd)
      .at(-1)!;
    const after = text.slice(group.at(-1)!.to, groups[index + 1]?.[0]?.from).split(sentenceEnd)[0]!;
    return {
      days: group,
      isOther:
        otherAfter.test(after) ||
        (isBusy.test(after) && !isCondition.test(before)) ||
        otherBefore.test(before),
      isShoot: shootAfter.test(after) || shootBefore.test(before),
    };
  });
}

/** The day that all of them can mean, by the most exact one; `undefined` if they contradict each other. */
function commonDay(days: readonly SaidDay[]): string | undefined {
  const { day, rank } = days.toSorted((a, b) => b.rank - a.rank)[0]!;
  const isSame = (one: SaidDay) =>
    day !== undefined && (one.rank < rank && one.fits ? one.fits(day) : one.day === day);
  return days.every(isSame) ? day : undefined;
}

/** The days of the most exact groups, and of those with a word for the shoot beside them. */
function mostTelling(groups: readonly Group[]): readonly SaidDay[] {
  const levelOf = ({ days }: Group) => {
    const rank = Math.max(...days.map((one) => one.rank));
    return rank >= ranks.dayOfMonth ? 2 : rank === ranks.short ? 1 : 0;
  };
  const level = Math.max(...groups.map(levelOf));
  return groups.filter((group) => levelOf(group) === level || group.isShoot).flatMap(({ days }) => days);
}

interface TakenDays {
  readonly day?: string | undefined;
  readonly isOpen: boolean;
  readonly rest: string;
  /** Whether a time at this position belongs to another day: "今晚8点直播，想约13日". */
  readonly isOfOtherDay: (at: number) => boolean;
}

/** Finds the day that a text is about. */
export function takeDays(text: string, calendar: Calendar): TakenDays {
  const found: SaidDay[] = [];
  let rest = text;
  for (const { rank, pattern, read, judge } of dayRules) {
    // Each wording is read only once: a long message may repeat it thousands of times.
    const known = new Map<string, ReadDay>();
    rest = rest.replace(pattern, (match: string, ...more) => {
      const groups = more.slice(0, -2) as (string | undefined)[];
      const from = Number(more.at(-2));
      const to = from + match.length;
      const before = text
        .slice(Math.max(from - nearby, 0), from)
        .split(sentenceEnd)
        .at(-1)!;
      const after = text.slice(to, to + nearby).split(sentenceEnd)[0]!;
      const judgement = judge?.(before, after, match) ?? 'yes';
      if (judgement === 'no') return match;
      const said =
        judgement === 'yes'
          ? (known.get(match) ?? read(groups.length > 0 ? groups : [match], calendar))
          : undefined;
      if (said) known.set(match, said);
      found.push({ from, to, rank, isSure: said !== undefined, ...said });
      return daySign.repeat(match.length);
    });
  }
  const groups = groupsOf(
    text,
    found.sort((a, b) => a.from - b.from),
  );
  const free = groups.filter(({ isOther }) => !isOther);
  // In "拍摄 3月7日 交片 3月20日" the first day has both words beside it: the word for the shoot decides.
  const meant = free.length > 0 || groups.length < 2 ? free : groups.filter(({ isShoot }) => isShoot);
  // "周六我朋友结婚，想约周日拍"
  const sure = meant.filter(({ days }) => days.every(({ isSure }) => isSure));
  const days = mostTelling(sure.some(({ isShoot }) => isShoot) ? sure : meant);
  const day = days.length > 0 ? commonDay(days) : undefined;
  const isOfOtherDay = (at: number) => {
    const last = found.findLast(({ to }) => to <= at);
    return (
      day !== undefined &&
      last !== undefined &&
      !sentenceEnd.test(text.slice(last.to, at)) &&
      !(last.fits ? last.fits(day) : last.day === day)
    );
  };
  return { day, isOpen: days.length > 0 && day === undefined, rest, isOfOtherDay };
}
