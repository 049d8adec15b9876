/*
 * Closes a card with up to two lines in the theme's faded colour, each left out when the card has
 * no use for it.
 */
import { cardFontTextStyle, interTextStyle } from '../../../ui/look/text-styles.ts';
import type { CardPageProps } from './card-page-props.ts';
import css from './frame.module.css';

/** Below the last page: the owner's disclaimer, and the brand of Tavlo. */
export function PageFooter({ card, number, count }: CardPageProps) {
  // The cover before all pages has 0 for both numbers, so it passes this test too and carries the
  // footer as the last page does.
  if (number !== count) return null;
  const { fadedColour: colour } = card.theme;
  return (
    <footer>
      {card.disclaimer !== '' && (
        <p
          class={css.disclaimer}
          style={interTextStyle(10.5, { colour, lineHeight: 1.5 })}
          data-testid="card-disclaimer"
        >
          {card.disclaimer}
        </p>
      )}
      {card.showBrand && (
        <p class={css.brand}>
          <span style={cardFontTextStyle(colour, 13, { weight: 700 })}>Tavlo</span>
          <span style={interTextStyle(11, { colour })}>创作者卡片</span>
        </p>
      )}
    </footer>
  );
}
