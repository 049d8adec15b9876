const traditional = '個點號兩價費預總訂餘約請問嗎這後週禮農陰曆臘單雙張時間開結電話聯繫絡備註暱稱塊錢';
const simplified = '个点号两价费预总订余约请问吗这后周礼农阴历腊单双张时间开结电话联系络备注昵称块钱';

/** Characters that are also used in names are rewritten only within a word or after a number. */
const words =
  /[個點號兩價費預總訂餘請問嗎這後週]|約(?!翰)|禮拜|[農陰]曆|臘月|[單雙]人|小時|時間|開始|結束|電話|聯[繫絡]|備註|暱稱|(?<=[\d一二三四五六七八九十百千] ?)[張時塊]|塊錢/g;

/** Rewrites words that the rules for messages need in simplified characters. Names stay as they are. */
export const withSimplifiedWords = (text: string): string =>
  text.replace(words, (word) => word.replace(/./g, (one) => simplified[traditional.indexOf(one)] ?? one));
