/*
 * Draws a card's pictures in three forms: one picture with an optional caption, rows of pictures
 * with captions and prices, and one picture shaped by a count of cells. The first two put each
 * picture inside LeadsTo with the address from the JSON, while the third leads nowhere.
 * PictureRows cuts its list into rows and PictureRow lays out one of them, filling up places that
 * have no picture.
 */
import { parseHexColor } from '../../ui/look/colours.ts';
import { type JsonObject, jsonDoubleOrNull, textOrEmpty } from '../../values/json.ts';
import type { CardBlock } from '../model/card-block.ts';
import { sizeOr } from '../model/read-card.ts';
import { type CardBlockProps, LeadsTo } from './block-parts.tsx';
import { CardPicture, cornerRadiusOf, countOf, inRows, pictureOfBlock } from './card-picture.tsx';
import css from './pictures.module.css';

/**
 * Width divided by height, so '4:5' is 0.8 and '16:9' about 1.78. For a choice that isn't listed,
 * ratioOf takes 4 / 3.
 */
const ratios: Readonly<Record<string, number>> = { '1:1': 1, '4:5': 4 / 5, '3:4': 3 / 4, '16:9': 16 / 9 };

/** The aspect ratio that the owner chose for the picture; by default that of the picture itself. */
function ratioOf(block: CardBlock): number {
  const chosen = block.configText('ratio');
  const isOwn = chosen === '' || chosen === 'original';
  // The picture's own_ratio counts only when nothing or 'original' was chosen. For '4:5' the
  // second argument is false, and the 0.8 from the table goes in as the first.
  return sizeOr(ratios[chosen] ?? 4 / 3, isOwn && block.config.own_ratio);
}

/** One picture. Some looks draw it as a printed photo. */
export function ImageBlock({ card, block }: CardBlockProps) {
  // A lean names a class for the printed look. With one set, the rounded corners are left out.
  const { printsLean: side, fadedColour, textStyle } = card.theme;
  const caption = block.configText('caption');
  // Kept between 0.4 and 1, and 1 when missing: 0.2 gives a width of 40%, 1.5 gives 100%.
  const scale = Math.min(Math.max(jsonDoubleOrNull(block.config.scale) ?? 1, 0.4), 1);
  const ratio = ratioOf(block);
  // The link gets a spoken label only when no caption is there to name it.
  return (
    <LeadsTo
      address={block.configText('link_url')}
      class={css.image}
      style={{ width: `${scale * 100}%` }}
      label={caption ? undefined : '打开链接'}
    >
      <span class={side && `${css.print} ${css[side]}`} style={{ '--lean': Math.min(ratio, 1) }}>
        <span
          class={css.clip}
          style={{
            aspectRatio: ratio,
            borderRadius: side ? undefined : `${cornerRadiusOf(block)}px`,
          }}
        >
          <CardPicture link={pictureOfBlock(card, block)} isUnavailable={block.config.unavailable === true} />
        </span>
      </span>
      {caption && <span style={textStyle(12, { colour: fadedColour })}>{caption}</span>}
    </LeadsTo>
  );
}

/** Pictures in rows, each with its caption; products also have a price. */
export function PictureRows(props: CardBlockProps) {
  const { block } = props;
  // Rows after the first are told the full number of places, so that a short last row keeps the
  // width of the others: with five pictures in 3 columns, the second row has two and adds one
  // empty place. A first row that is short gets no such number, and its pictures share the whole
  // width.
  const columns = countOf(block.config, 'columns', 3);
  const rows = inRows(block.configList('images'), columns);
  return (
    <>
      {rows.map((items, index) => (
        <PictureRow key={index} {...props} items={items} places={index > 0 ? columns : undefined} />
      ))}
    </>
  );
}

interface PictureRowProps extends CardBlockProps {
  readonly items: readonly JsonObject[];
  /** How many the row has room for; without it those that are there share the width. */
  readonly places?: number;
}

function PictureRow({ card, block, items, places = items.length }: PictureRowProps) {
  const { textStyle, fadedColour } = card.theme;
  // Only '3:4' is kept as a shape here; other ratios become squares. A corner radius of 10 is
  // drawn as 6px.
  const look = {
    aspectRatio: block.configText('ratio') === '3:4' ? '3 / 4' : '1',
    borderRadius: `${cornerRadiusOf(block) * 0.6}px`,
  };
  return (
    <div class={css.row}>
      {items.map((item, index) => {
        const caption = textOrEmpty(item.caption);
        const price = block.type === 'product' ? textOrEmpty(item.price) : '';
        // An icon is a plain field of its colour, and no picture is drawn in it. For other kinds
        // this is false, which leaves the background unset.
        const accent = item.kind === 'icon' && (parseHexColor(textOrEmpty(item.accent)) ?? '#64748B');
        return (
          <LeadsTo
            key={index}
            address={textOrEmpty(item.link_url)}
            class={css.rowItem}
            label={caption || price ? undefined : '打开链接'}
          >
            <span class={css.clip} style={{ ...look, background: accent || undefined }}>
              {!accent && (
                <CardPicture link={textOrEmpty(item.image_url)} isUnavailable={item.unavailable === true} />
              )}
            </span>
            {caption && (
              <span class={css.rowCaption} style={textStyle(12, { weight: 700 })}>
                {caption}
              </span>
            )}
            {price && <span style={textStyle(12, { colour: fadedColour })}>{price}</span>}
          </LeadsTo>
        );
      })}
      {Array.from({ length: places - items.length }, (_, index) => (
        <span key={`empty-${index}`} class={css.rowItem} />
      ))}
    </div>
  );
}

/** One picture in the shape of its grid: so many cells wide and high. */
export function SplitImage({ card, block }: CardBlockProps) {
  if (block.config.has_image !== true) return null;
  return (
    <span class={css.clip} style={splitLook(block)}>
      <CardPicture link={pictureOfBlock(card, block)} />
    </span>
  );
}

/**
 * With 2 cols and 3 rows the shape is '2 / 3'; 3 and 1 stand in for missing counts.
 */
const splitLook = (block: CardBlock) => ({
  aspectRatio: `${countOf(block.config, 'cols', 3)} / ${countOf(block.config, 'rows', 1)}`,
  borderRadius: `${cornerRadiusOf(block)}px`,
});
