/*
 * Turns the page settings of a pattern into the short labels that describe a shared style.
 */
import type { Json } from '../../core/area.ts';
import { cardFonts } from '../card-fonts.ts';
import { buttonPresets, cardLayouts, themeOf } from '../looks.ts';
import { emptyCard } from '../saved-card.ts';
import type { CardPattern } from './card-pattern.ts';

/** What a style consists of, in words; empty for what is as usual. */
export function labelsOf({ page }: CardPattern): Json {
  // A page without fonts leaves font undefined below, which ends in an empty label and not in an
  // error.
  const { button_preset, fonts = {} } = page.page_style as { button_preset?: string; fonts?: Json };
  // The first font alone is named; a code that cardFonts lacks gets the general label for a custom
  // font.
  const [font] = Object.values(fonts);
  const known = cardFonts.find(({ code }) => code === font);
  return {
    layout_label: cardLayouts.find(({ key }) => key === page.layout)?.label ?? '',
    background_label:
      page.background.kind === 'gradient' ? '自选渐变' : themeOf({ ...emptyCard().page, ...page }).label,
    font_label: font ? (known?.label ?? '自选字体') : '',
    button_label: buttonPresets.find(({ code }) => code === button_preset)?.label ?? '',
  };
}
