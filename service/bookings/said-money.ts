import { depositOf } from '../../src/bookings/orders/price-preset.ts';
import { anyOf } from '../core/patterns.ts';
import { until } from '../core/said-hours.ts';
import type { OrderFields } from './ledger-records.ts';
import { agreed, type Message, told } from './message.ts';

const yuan = '(?:元|块|人民币|rmb|r(?![a-z]))';
const unit = '(?:个?小时|h(?![a-z])|个?人|位|张|套|组|天|次|场)';
/** "5.22一套" names a day unless a word for money touches it. */
const priceOfOne = `(?:\\d[\\d,]*|(?<=[价格位¥￥] ?)\\d+\\.\\d+|\\d+\\.\\d+(?=${yuan}))${yuan}?钱?`;
const afterPrice = `(?![\\d.:/月日号点]|\\s*(?:${until}|分|${unit}))`;
/** A price for each hour, person or set, which leaves the total open. "300元 每人9张" is none. */
export const unitPrice = new RegExp(
  anyOf(
    // "200/小时", "300一套", "300元 每人"
    `(?<![\\d.,:月/-])${priceOfOne}(?:(?: ?/|[每一]) ?${unit}| 每${unit}(?![一-龥]))`,
    // "每人300", "一张底片15元"
    `(?:人均|每${unit}|一(?!个人)${unit})(?:精修|底片|照片)? ?[¥￥]?\\d[\\d,]+${afterPrice}${yuan}?`,
  ),
  'gi',
);

const isNoAmount = anyOf(
  // More digits follow: this is only a part of the number.
  /\d|\.\d|,\d{3}(?!\d)/,
  // "30%", "5月", "1.2k"
  /\s*(?:[%月日号]|[kw千万百折](?![a-z]))/,
  // "300-500", "800或1000", "800 1000都可以"
  `${yuan}?\\s*(?:${until}|或者?|还是|和|改成?|/)\\s*[¥￥]?\\d`,
  `${yuan}? +\\d+ ?[都也]`,
  // "500元以上", "300 不对", "200能退吗"
  `${yuan}? ?(?:以[上内下]|起|[太有]点?贵|不对|(?:麻烦|请|能不?能?|可以)?退)`,
);
/** "1,280" and "12.50" */
const amount = `((?:\\d{1,3}(?:,\\d{3})+|\\d+)(?:\\.\\d{1,2})?)(?!${isNoAmount})`;
/** "总价1，280" may be one amount or two. */
const isWhole = '(?![\\d.]*，\\d{3}(?!\\d))';
const about = '(?:是|为|大?约|大概|差不多|只有|就|在|按[^\\s按]{1,4}的)*';
const total = anyOf(
  /总共|一共|共计|合计|全款|预算|报价|价钱|套餐|打包/,
  /(?:[总现特]|活动|优惠|打包)?(?<![单原])价[格位]?/,
  /(?:拍摄|跟拍)费|(?<!交通|场地|妆造?|服装|住宿|加急)费用/,
);
/** Words before an amount that is not the price of this shoot. */
const isOther = new RegExp(
  `${anyOf(
    /(?<!拍摄?|跟拍|摄影|总|[付收])费|[押证]金|票|红包|(?<![带含])(?:妆造?|服装)/,
    /便宜|优惠|[满减加差涨补退]|[单原]价/,
    /付(?!费)|付多少|收了|原[本来]|上次|之前/,
  )}[^\\d\\n]{0,2}$|[定订]金[^\\d\\n]*$`,
);

const centsOf = (text: string) => Math.round(Number(text.replaceAll(',', '')) * 100);

/** "定金", "定金先付", "尾款当天给" */
const part = '(?<!上次\\S{0,3})([定订]金|预付款?|[尾余]款|剩下的?)';
const paid = `(?:[^\\s\\d,，;:、。()每各]{0,4}[付转收给交]了?[你您]?|${about})`;
const partBefore = (space: string) =>
  new RegExp(`${part}(?:${paid}(?:: *)?|${space})[¥￥]?${amount}${yuan}?`, 'gi');
const partAfter = (space: string) => new RegExp(`${amount}${yuan}?的?${space}${part}`, 'gi');

/** Reads deposit and balance. An amount belongs to the label that it touches, before one across a space. */
function takeParts(message: Message): { deposit: number | undefined; balance: number | undefined } {
  const countOf = (pattern: RegExp) => [...message.rest.matchAll(pattern)].length;
  // Amounts may stand before or after their labels. The way that fits more often goes first: "20定金20尾款".
  const touching = [partBefore(''), partAfter('')].sort((a, b) => countOf(b) - countOf(a));
  const found = touching.flatMap((pattern) => message.takeAll(pattern));
  const [before, after] = [partBefore(' +'), partAfter(' +')];
  // "300元 定金 100 尾款" can be read both ways.
  const isOpen = countOf(after) > Math.max(countOf(before), 1);
  const apart = message.takeAll(isOpen ? after : before);
  if (!isOpen) found.push(...apart);
  const sumOf = (label: RegExp) =>
    agreed(
      found
        .map(([, one = '', other = '']) => (/^\d/.test(one) ? [other, one] : [one, other]))
        .flatMap(([name = '', sum = '']) => (label.test(name) ? centsOf(sum) : [])),
    );
  return { deposit: sumOf(/[定订预]/), balance: sumOf(/[尾余剩]/) };
}

/** What the shoot costs, and which part of it is paid before. */
export function readMoney(message: Message, isByUnit: boolean, hasHour: boolean): Partial<OrderFields> {
  const share = message.take(/(?:已付)?[定订]金\s*:?\s*(\d{1,3})\s*%|(\d{1,3})\s*%\s*的?[定订]金/);
  message.take(/尾款\s*:?\s*\d{1,3}\s*%/);
  const takeNamed = (label: string) =>
    message.takeAll(new RegExp(`${label} *:? *[¥￥]? *${amount}${isWhole} *${yuan}?`, 'gi'));
  const totals = takeNamed(total + about);
  const parts = takeParts(message);
  // "总价800，加妆造就是1000"
  const named = [...totals, ...takeNamed('就是')].map(([, sum = '']) => centsOf(sum));
  // Without a name before it, an amount must not begin within a range.
  const isInRange = `[\\d.:]|[\\d元块r]/|(?:${until}|或者?|还是|和)\\s{0,3}|(?<![\\d:])\\d{1,3}，`;
  const bare = anyOf(
    `[¥￥]\\s*${amount}${isWhole}\\s*${yuan}?`,
    `${amount}\\s*(?:${yuan}|的?套餐(?!和))`,
    // "800可以吗"; "周日1000可以吗" may ask for ten o'clock.
    `${hasHour ? '' : '(?<!\\n )'}(?=\\d{3})${amount}(?=可以[吗不]|行吗|行不行|全包|包[修底])`,
  );
  const others = message
    .takeAll(new RegExp(`(?<!${isInRange})${bare}`, 'gi'))
    .map(({ 1: marked, 2: counted, 3: asked = '', index, input }) =>
      isByUnit || isOther.test(input.slice(Math.max(index - 9, 0), index))
        ? undefined
        : centsOf(marked ?? counted ?? asked),
    );
  const { balance } = parts;
  const sum = parts.deposit !== undefined && balance !== undefined ? parts.deposit + balance : undefined;
  const price_total = agreed(named.length > 0 ? named : others) ?? sum;
  const shareOfPrice =
    share && price_total !== undefined ? depositOf(price_total, Number(share[1] ?? share[2])) : undefined;
  return told({ price_total, deposit: parts.deposit ?? shareOfPrice, balance });
}

/** Whether the amounts that a message names can all be true. */
export const isSound = ({ price_total = 0, deposit = 0, balance }: Partial<OrderFields>): boolean =>
  deposit <= price_total && (balance === undefined || deposit === 0 || deposit + balance === price_total);
