import { until } from '../core/said-hours.ts';
import { digits, numberOf } from '../core/said-times.ts';
import { agreed, type Message } from './message.ts';

const said = `两${digits}十`;
/** "4-6张" and "两三个人" leave the number open. */
const notInRange = `(?<![\\d.]|(?<![周期拜])[${said}]|\\d:|[\\d${said}]\\s*${until}\\s*)`;
/** A number in figures or in characters, but not the one in "周六". */
const number = `${notInRange}(\\d{1,4}|(?<![周期拜])(?:[${digits}]?十[${digits}几]?|[两${digits}]))`;
const countOf = (text = '') => Number(text) || Number(numberOf(text));

/** "人数：2" needs no unit. */
function readLabelled(message: Message, label: string): number | undefined {
  const pattern = new RegExp(`${label} ?:? ?([1-9]\\d{0,3})(?![\\d大]| ?${until})(?: ?[张人](?!数))?`);
  const count = message.take(pattern)?.[1];
  return count ? Number(count) : undefined;
}

const photos = new RegExp(`(?!一张)${number} ?(?:张(?![椅桌床凳票卡起])|p(?![a-z]))`, 'gi');
/** Kinds of pictures. Only retouched ones count as photos of the shoot, not raw ones or references. */
const pictures = '精修|底片|原片|毛片|样片|参考|截图';
const isOf = new RegExp(`(${pictures}|发了?[你您]?|[第这那送]|(?<!共)有|上次\\S{0,3})图? ?$`);
const isSaidAfter = new RegExp(`^(${pictures})`);

export function readPhotoCount(message: Message): number | undefined {
  const labelled = readLabelled(message, '张数');
  const mentions = message.takeAll(photos).map(({ 0: { length }, 1: count, index, input }) => {
    const before = input.slice(Math.max(index - 12, 0), index);
    const [, kind] = isSaidAfter.exec(input.slice(index + length)) ?? isOf.exec(before) ?? [];
    // "再加2张" and "每人2张" leave open how many they are in all.
    return { count: /[加每各]\S{0,8} ?$/.test(before) ? undefined : countOf(count), kind };
  });
  const retouched = mentions.filter(({ kind }) => kind === '精修');
  const meant = retouched.length > 0 ? retouched : mentions.filter(({ kind }) => kind === undefined);
  return labelled ?? agreed(meant.map(({ count }) => count));
}

const groups: Readonly<Record<string, number>> = {
  单人: 1,
  双人: 2,
  俩人: 2,
  我们俩: 2,
  我们仨: 3,
  多人: 3,
  团片: 3,
};
/** "差一个人" and "带两个人" count others; "两个老人带孩子" are more. */
const people = new RegExp(
  `${Object.keys(groups).join('|')}|(?<![差缺招加和带跟] ?)(?!一口)${number} ?(?:个?人(?!民币)|口(?!味)|个(?:[男女][生孩]|老人)(?! ?[和带跟加]))`,
  'g',
);

/** The form knows one, two, and three or more. */
export function readPeople(message: Message): number | undefined {
  const labelled = readLabelled(message, '人数');
  const mentions = message.takeAll(people).map(([text, count]) => groups[text] ?? countOf(count));
  const count = labelled ?? agreed(mentions.map((one) => Math.min(one, 3)));
  return count && Math.min(count, 3);
}
