/*
 * Lays out a scrolling card as one centred column: header, section tabs, blocks, disclaimer and
 * brand. The theme's `scrollsAs` decides between a portfolio and a plain card, which differ in
 * header, fallback width and tabs. An editor can pass its own header and hooks for the blocks,
 * while the rest is drawn as for visitors. The tabs and the blocks are tied together by the
 * section's id, which a tap looks up in the drawn column.
 */
import { useRef } from 'preact/hooks';
import { asksForLessMotion } from '../../platform/phone-events.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { cardFontTextStyle, interTextStyle } from '../../ui/look/text-styles.ts';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { jsonDoubleOrNull, textOrEmpty } from '../../values/json.ts';
import type { CardBlock } from '../model/card-block.ts';
import type { CardView } from '../model/card-view.ts';
import { sizeOr } from '../model/read-card.ts';
import { IntroCircleReveal } from './avatar-entrances.tsx';
import { CardBlockColumn } from './card-block-column.tsx';
import type { CardEditorHooks } from './card-editor-hooks.ts';
import { CardHeaderView } from './card-header.tsx';
import css from './card-scroll-body.module.css';
import { PortfolioHeaderView } from './portfolio-header.tsx';

interface CardScrollBodyProps {
  readonly card: CardView;
  readonly editor?: CardEditorHooks;
}

/** A card that scrolls: its owner, and all its blocks below each other. */
export function CardScrollBody({ card, editor }: CardScrollBodyProps) {
  const isPortfolio = card.theme.scrollsAs === 'portfolio';
  // A plain card keeps this list empty even if it has section blocks, so it gets no tabs.
  const sections = isPortfolio ? card.blocks.filter((block) => block.isSection) : [];
  const column = useRef<HTMLDivElement>(null);
  const scrollToSection = ({ id }: CardBlock) => {
    // 'auto' jumps straight to the section for users who ask for less motion.
    const behavior = asksForLessMotion() ? 'auto' : 'smooth';
    // The search stays within this card's column, so sections drawn elsewhere on the screen aren't
    // found. The column is there by the time a tab can be tapped, but a section that isn't drawn
    // yet is missed, and the tap then does nothing.
    column.current!.querySelector(`[data-section="${id}"]`)?.scrollIntoView({ block: 'start', behavior });
  };
  // The theme's `content_width` counts, with 520 or 460 to fall back on. The circle of the
  // entrance and the column's `maxWidth` must get the same number, as the reveal is told how wide
  // the content is.
  const width = sizeOr(isPortfolio ? 520 : 460, card.themeMap.content_width);
  // For the gap between blocks, `??` steps in just for a missing number: without a `block_gap` it
  // is 12, while a gap of 0 stays 0. An editor's header takes the place of both kinds of header.
  return (
    <IntroCircleReveal card={card} contentWidth={width}>
      <ScrollArea class={`${css.scroller} ${editor ? css.edited : ''}`} testId="card-scroll">
        <div
          ref={column}
          class={css.column}
          style={{ maxWidth: `${width}px`, '--ring-colour': card.theme.textColour }}
        >
          {editor?.header ??
            (isPortfolio ? <PortfolioHeaderView card={card} /> : <CardHeaderView card={card} />)}
          {sections.length > 0 && (
            <PortfolioSectionTabs card={card} sections={sections} onTap={scrollToSection} />
          )}
          <CardBlockColumn
            card={card}
            isPortfolio={isPortfolio}
            gap={jsonDoubleOrNull(card.themeMap.block_gap) ?? 12}
            editor={editor}
          />
          {card.disclaimer && (
            <p class={css.disclaimer} style={smallStyle(card, 11)} data-testid="card-disclaimer">
              {card.disclaimer}
            </p>
          )}
          {card.showBrand && <CardBrandStrip card={card} />}
        </div>
      </ScrollArea>
    </IntroCircleReveal>
  );
}

/**
 * Small print in the theme's faded colour, for the disclaimer at size 11 and the line beside the
 * brand name at 12.
 */
const smallStyle = ({ theme }: CardView, size: number) =>
  interTextStyle(size, { colour: theme.fadedColour, lineHeight: 1.5 });

interface PortfolioSectionTabsProps {
  readonly card: CardView;
  readonly sections: readonly CardBlock[];
  readonly onTap: (section: CardBlock) => void;
}

/** Tabs that scroll to the card's sections. The first one looks chosen, wherever the card is scrolled to. */
function PortfolioSectionTabs({ card, sections, onTap }: PortfolioSectionTabsProps) {
  // The first tab inherits `textColour` from the `nav`, so its style sets no colour; the others
  // override it with the faded one. Nothing here follows the scroll position.
  const { textColour, fadedColour } = card.theme;
  return (
    <nav class={css.tabs} style={{ color: textColour }}>
      {sections.map((section, index) => (
        <Pressable
          key={index}
          class={css.tab!}
          style={
            index === 0
              ? interTextStyle(14, { weight: 800 })
              : interTextStyle(14, { weight: 600, colour: fadedColour })
          }
          onTap={() => onTap(section)}
        >
          {textOrEmpty(section.config.title)}
        </Pressable>
      ))}
    </nav>
  );
}

/** The brand at the end of the card: a picture of the owner's, or Tavlo. */
function CardBrandStrip({ card }: { card: CardView }) {
  // An empty link falls through to the written brand. The owner's picture is fitted whole into a
  // height of 22, and an empty element holds its place until it is there.
  const { brandImageUrl, theme } = card;
  return (
    <footer class={css.brand}>
      {brandImageUrl ? (
        <MediaImageView link={brandImageUrl} width="100%" height={22} fit="contain" placeholder={<i />} />
      ) : (
        <>
          <span style={cardFontTextStyle(theme.fadedColour, 15, { weight: 700 })}>Tavlo</span>
          <span style={smallStyle(card, 12)}>创作者卡片</span>
        </>
      )}
    </footer>
  );
}
