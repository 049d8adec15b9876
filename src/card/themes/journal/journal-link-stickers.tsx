/*
 * Lays out a page's links as tappable stickers, in the order of the page's items. `linksOn` has
 * already dropped links that the card withholds, and a tap goes through `tapCardSign` with the
 * card and the link.
 */
import { useAppScope } from '../../../app-scope.ts';
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { cardFontTextStyle } from '../../../ui/look/text-styles.ts';
import { tapCardSign } from '../../blocks/card-taps.ts';
import { CardLinkTile, linkLabel } from '../../blocks/link-tile.tsx';
import { handwritingFonts } from '../../model/card-look.ts';
import type { CardPageProps } from '../frame/card-page-props.ts';
import { linksOn } from '../frame/page-parts.tsx';
import css from './journal-pieces.module.css';

/**
 * Given out in turn by the position among the shown links: the fifth, index 4, gets the first
 * colour again. A link's colour can therefore change when one before it appears or goes.
 */
const colours = ['#FFE4EA', '#E3F4FB', '#FFEDD9', '#EDE6FB'];

/** The links of a page, each on a round sticker. */
export function JournalLinkStickers(props: Pick<CardPageProps, 'card' | 'page'>) {
  const app = useAppScope();
  const style = cardFontTextStyle('#3B2B1A', 12, { fonts: handwritingFonts, weight: 700 });
  return (
    <div class={css.stickers}>
      {linksOn(props).map((link, index) => (
        <Pressable
          key={link.id}
          class={css.sticker!}
          style={{ backgroundColor: colours[index % colours.length]! }}
          testId={`card-link-${link.id}`}
          onTap={() => tapCardSign(app, props.card, link)}
        >
          <CardLinkTile link={link} size={22} />
          <span class={css.stickerLabel} style={style}>
            {linkLabel(link)}
          </span>
        </Pressable>
      ))}
    </div>
  );
}
