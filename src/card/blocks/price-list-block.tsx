/*
 * Draws a list of names and prices, each with an optional note, and a footnote below. The surface
 * theme decides between two looks: in a box the lines are faint and the prices bold, without one
 * the lines are strong and the prices use the fonts of the titles.
 */
import { seeThrough } from '../../ui/look/colours.ts';
import { cardFontTextStyle } from '../../ui/look/text-styles.ts';
import { textOrEmpty } from '../../values/json.ts';
import { themeOnSurface } from '../model/card-theme.ts';
import { BlockFrame, type CardBlockProps } from './block-parts.tsx';
import css from './blocks.module.css';

export function PriceListBlock({ card, block }: CardBlockProps) {
  const items = block.configList('items');
  // Without items nothing is drawn, not even the footnote.
  if (items.length === 0) return null;
  const theme = themeOnSurface(card.theme);
  // Renamed so that it can be handed to textStyle in short form.
  const { textColour, fadedColour: colour } = theme;
  const isBoxed = theme.box !== 'none';
  // 1px at an opacity of 0.12 in a box, 0.8px at 0.9 without one.
  const line = `${isBoxed ? 1 : 0.8}px solid ${seeThrough(textColour, isBoxed ? 0.12 : 0.9)}`;
  const priceStyle = isBoxed
    ? theme.textStyle(16, { weight: 800, lineHeight: 1.35 })
    : cardFontTextStyle(textColour, 18, { fonts: theme.titles.fonts });
  const footnote = block.configText('footnote');
  return (
    <BlockFrame theme={theme}>
      <ul>
        {items.map((item, index) => {
          const note = textOrEmpty(item.note);
          // In a box the last row has no line below it. Without a box it keeps its line, which
          // closes the list.
          const isLast = index === items.length - 1;
          return (
            <li key={index} class={css.price} style={{ borderBottom: isLast && isBoxed ? undefined : line }}>
              <span class={css.rest}>
                <span class={css.own} style={theme.textStyle(15, { weight: 700, lineHeight: 1.35 })}>
                  {textOrEmpty(item.name)}
                </span>
                {note && (
                  <span class={css.own} style={theme.textStyle(12, { lineHeight: 1.4, colour })}>
                    {note}
                  </span>
                )}
              </span>
              <span class={css.amount} style={priceStyle}>
                {textOrEmpty(item.price)}
              </span>
            </li>
          );
        })}
      </ul>
      {footnote && (
        <p class={css.footnote} style={theme.textStyle(12, { lineHeight: 1.5, colour })}>
          {footnote}
        </p>
      )}
    </BlockFrame>
  );
}
