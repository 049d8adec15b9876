/*
 * Builds a page's heading from one of two sources: the section that opens the page, or the page's
 * own titles. `partViews` leaves that same section out of the page's blocks, so both must go by
 * `leadingSection`, or it would show twice or not at all.
 */
import type { CSSProperties } from 'preact';
import { cardFontTextStyle } from '../../../ui/look/text-styles.ts';
import { handwritingFonts } from '../../model/card-look.ts';
import { type CardTheme, displayTitleStyle } from '../../model/card-theme.ts';
import type { CardPageProps } from './card-page-props.ts';
import css from './frame.module.css';
import { leadingSection } from './page-parts.tsx';

/**
 * A theme with title fonts of its own takes the display style; the others set the title in their
 * text font.
 */
const titleStyle = (theme: CardTheme, size: number): CSSProperties =>
  theme.titles.fonts
    ? displayTitleStyle(theme, size)
    : theme.textStyle(size, { lineHeight: 1.2, weight: 800 });

const spacedStyle = ({ fadedColour, isHandwritten }: CardTheme): CSSProperties =>
  cardFontTextStyle(fadedColour, 11, {
    fonts: isHandwritten ? handwritingFonts : ['playfair'],
    weight: 600,
    letterSpacing: 3,
  });

/** What the page is about: the section that it begins with, else its own title. */
export function PageHeading({ size, ...props }: CardPageProps & { readonly size: number }) {
  const { card, page, editor } = props;
  if (!page) return null;
  const { theme } = card;
  const section = leadingSection(props);
  const texts = section ?? { title: page.title, subtitle: page.titleEn };
  const subtitleStyle =
    section && !theme.titles.fonts
      ? theme.textStyle(13, { colour: theme.fadedColour, lineHeight: 1.4 })
      : spacedStyle(theme);
  // A continued page has no leading section, so it repeats its own title and adds the mark.
  const isContinued = !section && page.isContinuation;
  const heading = (
    <header class={css.heading}>
      <div class={`${css.titleLine} ${isContinued ? css.continued : ''}`}>
        <h2 class={css.title} style={titleStyle(theme, size)}>
          {texts.title}
        </h2>
        {isContinued && (
          <span class={css.mark} style={theme.textStyle(13, { colour: theme.fadedColour })}>
            续
          </span>
        )}
        <span class={css.rule} style={{ background: theme.textColour }} />
      </div>
      {texts.subtitle !== '' && <p style={subtitleStyle}>{texts.subtitle}</p>}
    </header>
  );
  // In the editor the heading stands for the section's block, so it is wrapped like the other
  // blocks; a page's own title belongs to no block and stays bare.
  if (!section || !editor) return heading;
  return <div class={css.part}>{editor.wrapBlock(section.block, heading)}</div>;
}
