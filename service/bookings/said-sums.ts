import { digits, numberOf } from '../core/said-times.ts';

const first = `\\d{1,3}(?:\\.\\d+)?|[两${digits}]`;
/** In "八百一个人" the last number counts people. */
const more = `(?:零?[${digits}][千百十]?(?![个张套天组场小次位人/])){0,3}`;
const isName = '(?:cn|圈名|昵称|叫|角色)[ :]*';
/** What may follow an amount: "两百张" and "三千院" are none. */
const next = '$|[^\\p{L}\\d]|元|块|r(?!\\p{L})|左右|以|[的吧吗一每]|可以|没问题|[定订]金|尾款|套餐';
const sum = new RegExp(`(?<![\\d.几两${digits}]|${isName})(${first})([百千k万w])(${more})(?=${next})`, 'giu');

const sizes: Readonly<Record<string, number>> = { 十: 10, 百: 100, 千: 1000, k: 1000, 万: 10_000, w: 10_000 };

/** Writes "三千", "一千五", "3k" and "1.5万" in figures. */
export const withSums = (text: string): string =>
  text.replace(sum, (_, first: string, unit: string, more: string) => {
    let size = sizes[unit.toLowerCase()]!;
    let total = Number(/\d/.test(first) ? first : numberOf(first)) * size;
    for (const [, zero, digit = '', next] of more.matchAll(/(零)?(.)([千百十])?/g)) {
      // "一千五" is short for "一千五百".
      size = next ? sizes[next]! : zero ? 1 : size / 10;
      total += Number(numberOf(digit)) * size;
    }
    return String(Math.round(total));
  });
