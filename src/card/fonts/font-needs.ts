import { textsIn } from '../model/card-texts.ts';
import type { CardView } from '../model/card-view.ts';

/** Texts that the looks add to every card. */
const ownTexts =
  'TAVLO CREATOR PASS ADMIT ONE CREATOR JOURNAL DIARY CONTACT No.0123456789 / 年月号的手帐续名片 关于联系作品价目 日一二三四五六可约少量已满休息';

/** The display fonts of a card's look, and the characters that it writes with them. */
export const fontNeedsOf = (card: CardView) => ({
  fonts: card.theme.fonts,
  characters: new Set([ownTexts, ...textsIn(card.json)].join('')),
});
