/*
 * Draws the blocks of a card as SVG elements and photos for one long picture. The type of a block
 * picks its drawer, which reads the loosely typed config with a fallback for missing values and
 * returns sections of rows, either in a box or straight on the ground. Rows are built from shared
 * helpers that stack, overlay and space them. Photos are passed along as readers with a place and
 * size, so no drawer loads one itself. Lengths are pixels of the drawn picture, and settings given
 * in phone pixels are multiplied by `unit` first.
 */
import { byBlockType } from '../../src/card/model/block-type.ts';
import { dayStateOf, leadOf, statesIn, weekdaysOver } from '../../src/card/model/open-days.ts';
import { parseHexColor } from '../../src/ui/look/colours.ts';
import { asJsonMapList, textOrEmpty } from '../../src/values/json.ts';
import type { Json } from '../core/area.ts';
import { box, ink, line, muted, type PlacedPhoto, text } from '../core/drawing.ts';
import { runsText } from './block-lines.ts';
import { numberOf, shapeOf, shapeOfRow } from './block-sizes.ts';
import {
  boxedWidth,
  fullWidth,
  overlaid,
  type Row,
  type Section,
  space,
  spaced,
  stacked,
  tallestPhoto,
  write,
  writeBeside,
} from './picture-rows.ts';
import { platforms } from './platforms.ts';
import type { ShownBlock } from './shown-blocks.ts';

/** One pixel of the card on a phone, in pixels of the drawn picture. */
const unit = 2.6;

/**
 * Only the reader is kept here, since place, size and radius are settled later in drawPhoto.
 */
type Photo = PlacedPhoto['read'];

/** A block as visitors see it, with the pictures that it shows. */
export interface DrawnBlock {
  readonly shown: ShownBlock;
  /**
   * Grids match these by position to the images or works in the config; a single or split picture
   * uses just the first.
   */
  readonly photos: readonly Photo[];
  /** The colour of texts outside of white boxes. */
  readonly ink: string;
}

const itemsOf = ({ shown }: DrawnBlock): Json[] => asJsonMapList(shown.config.items);

const titleLook = { size: 40, weight: 800, color: ink };
const noteLook = { size: 32, color: muted };
const title = (content: string) => write(content, titleLook);
const note = (content: string) => write(content, noteLook);
/** Nothing for an empty text. */
const ifAny = (content: unknown, draw: (content: string) => Row[]): Row[] => {
  // Blanks count as empty, but any other text is passed on untrimmed.
  const words = textOrEmpty(content);
  return words.trim() === '' ? [] : draw(words);
};
/**
 * Without rows there is no section at all, so a block with nothing to say leaves no empty box
 * behind.
 */
const boxed = (rows: readonly Row[]): Section[] => (rows.length > 0 ? [{ rows, isBoxed: true }] : []);

/**
 * The colour ends up inside SVG markup, so a value that can't be parsed as a hex colour is
 * replaced by a fixed one.
 */
const colourIn = (value: unknown): string => parseHexColor(textOrEmpty(value)) ?? '#64748B';

/** A name with a note below it, to stand beside something else. */
const named = (name: string, more: unknown, width: number): Row =>
  stacked([
    writeBeside(name, { ...titleLook, width }),
    ...ifAny(more, (words) => [writeBeside(words, { ...noteLook, width })]),
  ]);

/** The round icon of a platform, on a square of that size. */
export function drawSign({ platform, accent }: Json, size: number): Row {
  // An unknown platform gets the sign of the last entry in the list, so the order of that list
  // matters here.
  const { sign } = platforms.find(({ code }) => code === platform) ?? platforms.at(-1)!;
  // The sign takes five ninths of the side, with two ninths free around it. For a size of 90 a
  // path 24 units wide becomes 50 pixels, with 20 on either side.
  const scale = (size * 5) / 9 / 24;
  const inset = (size * 2) / 9;
  const disc = box(0, 0, size, size, colourIn(accent), size / 2);
  // The translation is written before the scale, so the inset counts in pixels of the picture and
  // isn't scaled along with the path.
  const path = `<path d="${sign}" fill="#fff" fill-rule="evenodd" transform="translate(${inset} ${inset}) scale(${scale})"/>`;
  return { height: size, elements: [disc, path] };
}

/** A name and a note, with an icon before them. */
function signed(config: Json, name: string, more: string): Section[] {
  // The icon is 90 wide, which leaves 30 pixels of space before the words.
  const left = 120;
  return boxed([overlaid([0, drawSign(config, 90)], [left, named(name, more, boxedWidth - left)])]);
}

const askFor = '扫码查看联系方式';

function drawLink({ shown: { config } }: DrawnBlock): Section[] {
  const { label, platform_label, description, resolved_account, copy_value, href, contact_locked } = config;
  // Nobody can tap a picture: where a link leads is said in words.
  const address = textOrEmpty(href).replace(/^(https?:\/\/|mailto:)/, '');
  // The first text that isn't empty wins, in this order; the address is the last resort.
  const said = [description, resolved_account, copy_value, address].map(textOrEmpty).find(Boolean) ?? '';
  // For a locked contact the request to scan replaces the whole note, so neither the account nor
  // the address gets into the picture.
  return signed(config, textOrEmpty(label) || textOrEmpty(platform_label), contact_locked ? askFor : said);
}

function drawHeading({ shown: { type, config }, ink: color }: DrawnBlock): Section[] {
  // Without a setting of its own a section is centred, and a section title stands on the left.
  const isLeft = (textOrEmpty(config.align) || (type === 'section' ? 'center' : 'left')) === 'left';
  const look = { color, width: fullWidth, align: isLeft ? 'start' : 'middle' } as const;
  // The decorations are joined to the title without spaces, so they wrap with it as one text.
  const words = ['deco_left', 'title', 'deco_right'].map((key) => textOrEmpty(config[key])).join('');
  const rows = [
    ...write(words, { ...look, size: 52, weight: 900 }),
    ...ifAny(config.subtitle, (subtitle) => write(subtitle, { ...look, size: 30 })),
  ];
  return [{ rows: [stacked(rows)], isHeading: true }];
}

function drawNode({ type, runs, items }: Json, size: number, align: 'start' | 'middle' | 'end'): Row[] {
  // The line is 2 pixels high in a row of 40, with 19 free above and below.
  if (type === 'hr') return [{ height: 40, elements: [box(0, 19, boxedWidth, 2, line)] }];
  // A node without a list of items is a heading, a quote or plain text; the rest of the function
  // draws lists.
  if (!Array.isArray(items)) {
    const isHeading = type === 'h';
    const look = { size: isHeading ? size + 8 : size, weight: isHeading ? 800 : 500, color: ink, align };
    if (type !== 'quote') return write(runsText(runs), look);
    const inset = 30;
    // Every row carries its own piece of the bar, exactly as high as the row, so the pieces join
    // up when the rows follow each other directly. The text is narrowed by the inset, or it would
    // run out of the box.
    return write(runsText(runs), { ...look, width: boxedWidth - inset }).map((row) =>
      overlaid([0, { height: row.height, elements: [box(0, 0, 8, row.height, line)] }], [inset, row]),
    );
  }
  return items.flatMap((entry, index) => {
    const inset = 56;
    const mark = write(type === 'ol' ? `${index + 1}.` : '•', { size, color: ink })[0]!;
    const rows = write(runsText(entry), { size, color: ink, width: boxedWidth - inset });
    // Only the first row of an entry shows the number or bullet. Wrapped rows get an empty space
    // there and keep the same inset.
    return rows.map((row, at) => overlaid([0, at === 0 ? mark : space(0)], [inset, row]));
  });
}

function drawText({ shown: { config, text: body } }: DrawnBlock): Section[] {
  const { title: head, doc } = (body ?? {}) as Json;
  // The setting is held between 10 and 30 phone pixels before scaling: 15 gives 39 pixels in the
  // picture, and 40 is cut to 30 and gives 78.
  const size = Math.min(Math.max(numberOf(config.font_size, 15), 10), 30) * unit;
  const align = config.align === 'center' ? 'middle' : config.align === 'right' ? 'end' : 'start';
  return boxed([
    ...ifAny(head, (words) => write(words, { size: size + 6, weight: 800, color: ink, align })),
    ...asJsonMapList(doc).flatMap((node) => drawNode(node, size, align)),
  ]);
}

function drawPrices(block: DrawnBlock): Section[] {
  const width = boxedWidth * 0.4;
  // Prices take the right 40 percent of the box and end at its edge. Names get the rest, less 24
  // pixels that keep the two columns apart.
  const left = boxedWidth - width;
  const priceLook = { size: 42, weight: 800, color: ink, width, align: 'end' } as const;
  const rows = itemsOf(block).map(({ name, note: more, price }) =>
    overlaid(
      [0, named(textOrEmpty(name), more, left - 24)],
      [left, writeBeside(textOrEmpty(price), priceLook)],
    ),
  );
  return boxed(spaced([...rows, ...ifAny(block.shown.config.footnote, note)], 24));
}

function drawSchedule(block: DrawnBlock): Section[] {
  const left = 200;
  const rows = itemsOf(block).map(({ date, event, venue, role, time }) => {
    // Number drops leading zeros, so a month "03" and a day "08" read 3月8日. If either part is
    // missing or no number, the stored text is shown as it is.
    const [, month, day] = textOrEmpty(date).split('-').map(Number);
    const said = month && day ? `${month}月${day}日` : textOrEmpty(date);
    // Empty parts are filtered out before joining, so no separator is left standing alone.
    const [name, more] = [
      [event, venue].map(textOrEmpty).filter(Boolean).join(' · '),
      [role, time].map(textOrEmpty).filter(Boolean).join('　'),
    ];
    return overlaid([0, named(said, '', left - 16)], [left, named(name, more, boxedWidth - left)]);
  });
  return boxed(spaced(rows, 20));
}

/** The faint colours behind the days of a calendar. */
const shaded = (...elements: readonly string[]): string => `<g opacity="0.28">${elements.join('')}</g>`;

function drawLegend(months: readonly Json[]): Row[] {
  // Each state takes 150 pixels on a single row, so the third one starts at 300. The names aren't
  // measured or wrapped.
  const elements = statesIn(months).flatMap(({ name, colour }, index) => [
    shaded(box(index * 150, 6, 36, 36, colour, 10)),
    text(index * 150 + 50, 36, name, noteLook),
  ]);
  return elements.length > 0 ? [{ height: 64, elements }] : [];
}

function drawMonths({ shown: { config } }: DrawnBlock): Section[] {
  const [wide, high] = [boxedWidth / 7, 96];
  const months = asJsonMapList(config.cal);
  const rows = months.map((month) => {
    // The number of empty cells before the first day, which shifts all days of the month.
    const first = leadOf(month);
    const days = asJsonMapList(month.cells);
    const names = weekdaysOver(month).map((name, column) =>
      text((column + 0.5) * wide, 36, name, { ...noteLook, anchor: 'middle' }),
    );
    const elements = days.flatMap((day, index) => {
      // With 3 empty cells the fifth day has index 4 and lands on 7, which is column 0 of the
      // second row.
      const [x, y] = [((first + index) % 7) * wide, Math.floor((first + index) / 7) * high];
      const state = dayStateOf(day);
      const look = { size: 34, color: day.past === true ? muted : ink, anchor: 'middle' } as const;
      // SVG paints in document order, so the shade has to come before the number to lie behind it.
      const place = state ? [shaded(box(x + 16, y + 8, wide - 32, high - 16, state.colour, 18))] : [];
      return [...place, text(x + wide / 2, y + 60, textOrEmpty(day.d), look)];
    });
    // Counts the empty cells too: 3 of them and 31 days make 34 cells, so 5 rows and 480 pixels.
    const height = Math.ceil((first + days.length) / 7) * high;
    return stacked([
      ...title(textOrEmpty(month.label)),
      { height: names.length > 0 ? 52 : 0, elements: names },
      { height, elements },
    ]);
  });
  // One legend stands above the months and is gathered from all of them.
  return boxed([...drawLegend(months), ...rows]);
}

function drawQuestions(block: DrawnBlock): Section[] {
  const rows = itemsOf(block).flatMap(({ q, a }, index) => [
    ...(index === 0 ? [] : [space(20)]),
    ...title(textOrEmpty(q)),
    ...ifAny(a, (words) => write(words, { size: 38, color: muted })),
  ]);
  return boxed([...ifAny(block.shown.config.title, (words) => [...title(words), space(20)]), ...rows]);
}

function drawCopyText({ shown: { config } }: DrawnBlock): Section[] {
  // A locked contact shows the request to scan in place of the text, while the label is still
  // drawn.
  const said = config.contact_locked === true ? askFor : textOrEmpty(config.text);
  return boxed([...ifAny(config.label, note), ...title(said)]);
}

const radii: Readonly<Record<string, number>> = { none: 0, large: 75 };
/**
 * An unknown or missing corner gets the middle radius. The 0 of "none" survives because ?? passes
 * over only null and undefined.
 */
const radiusOf = ({ corner }: Json): number => radii[textOrEmpty(corner)] ?? 43;

const unseen = '#E4E1E8';

/** A photo on a grey box, which stays when the photo can't be read. */
export function drawPhoto(read: Photo | undefined, width: number, height: number, radius = 0): Row {
  // Whole pixels, and at least one each way, so that a tiny share of the width never rounds to an
  // empty photo.
  const [w, h] = [width, height].map((side) => Math.max(1, Math.round(side))) as [number, number];
  // The box has the same size and radius as the photo, so a photo that was read covers it.
  const place = box(0, 0, w, h, unseen, radius);
  return {
    height: h,
    elements: [place],
    photos: read && [{ left: 0, top: 0, width: w, height: h, radius, read }],
  };
}

interface GridLook {
  readonly columns: number;
  /**
   * Used between columns and between rows alike.
   */
  readonly gap: number;
  /** The height of a cell divided by its width. */
  readonly shape?: number;
  readonly radius: number;
  /** The colour of captions; without it none are drawn. */
  readonly color?: string;
}

function drawGrid(
  items: readonly Json[],
  photos: readonly Photo[],
  { columns, gap, shape = 1, radius, color }: GridLook,
): Row[] {
  // The gaps are taken off before dividing: three columns with a gap of 16 share the full width
  // less 32.
  const width = (fullWidth - (columns - 1) * gap) / columns;
  const cells = items.map(({ kind, accent, caption, price }, index) => {
    const height = width * shape;
    const picture =
      kind === 'icon'
        ? { height, elements: [box(0, 0, width, height, colourIn(accent), radius)] }
        : drawPhoto(photos[index], width, height, radius);
    if (!color) return picture;
    const look = { size: 32, color, width };
    const words = [
      ...ifAny(caption, (said) => [writeBeside(said, { ...look, weight: 700 })]),
      ...ifAny(price, (said) => [writeBeside(said, look)]),
    ];
    return stacked([picture, ...words]);
  });
  // Seven cells in three columns make three rows, the last with one cell at the left. Without
  // items the columns may be 0 as well; 0 / 0 is NaN, which Array.from takes as a length of 0.
  const rows = Array.from({ length: Math.ceil(cells.length / columns) }, (_, row) => {
    const inRow = cells.slice(row * columns, (row + 1) * columns);
    return overlaid(...inRow.map((cell, at) => [at * (width + gap), cell] as const));
  });
  return spaced(rows, gap);
}

const onGround = (rows: readonly Row[]): Section[] => [{ rows }];

function drawPicture({ shown: { config }, photos, ink: color }: DrawnBlock): Section[] {
  const shape = shapeOf(config);
  const scale = Math.min(Math.max(numberOf(config.scale, 1), 0.4), 1);
  // Limits the width instead of the height, so a tall photo shrinks as a whole and keeps its
  // proportions. With a shape of 2 it gets at most half of tallestPhoto as its width.
  const width = Math.min(fullWidth * scale, tallestPhoto / shape);
  const picture = drawPhoto(photos[0], width, width * shape, radiusOf(config));
  const caption = ifAny(config.caption, (words) =>
    write(words, { size: 32, color, width: fullWidth, align: 'middle' }),
  );
  return onGround([overlaid([(fullWidth - width) / 2, picture]), ...caption]);
}

const mostColumns = 8;
/**
 * Rounds down and keeps the result from 1 to 8, so 3.7 gives 3 and 12 gives 8. At least one column
 * is needed, as the grid divides by it.
 */
const columnsOf = ({ columns }: Json, usual: number): number =>
  Math.min(Math.max(1, Math.floor(numberOf(columns, usual))), mostColumns);

/** `look` gets the settings, and how many pictures there are. */
const drawPictures =
  (look: (config: Json, count: number) => Omit<GridLook, 'radius' | 'color'> & { hasWords?: boolean }) =>
  ({ shown: { config }, photos, ink }: DrawnBlock): Section[] => {
    const items = asJsonMapList(config.images ?? config.works);
    // hasWords is no setting of the grid itself; it only decides whether a caption colour is
    // passed on.
    const { hasWords, ...grid } = look(config, items.length);
    const radius = radiusOf(config) / 2;
    return onGround(drawGrid(items, photos, { ...grid, radius, color: hasWords ? ink : undefined }));
  };

/** Fewer pictures than columns share the whole width. */
const drawRows = drawPictures((config, count) => ({
  columns: Math.min(columnsOf(config, 3), count),
  gap: 16,
  shape: shapeOfRow(config),
  hasWords: true,
}));

/**
 * In phone pixels up to 20, then scaled: the usual 4 becomes 10.4, and anything above 20 ends at
 * 52.
 */
const gapOf = ({ gap }: Json): number => Math.min(numberOf(gap, 4), 20) * unit;

function drawSplit({ shown: { config }, photos }: DrawnBlock): Section[] {
  // The pieces are drawn as the one whole photo. One row of three columns makes it a third as high
  // as wide.
  const height = (fullWidth * numberOf(config.rows, 1)) / numberOf(config.cols, 3);
  return onGround([drawPhoto(photos[0], fullWidth, Math.min(height, tallestPhoto), radiusOf(config))]);
}

function drawDivider({ shown: { config }, ink: color }: DrawnBlock): Section[] {
  const symbols = textOrEmpty(config.symbols) || '✧';
  if (config.line === 'symbols') {
    return onGround(write(symbols, { size: 36, color, width: fullWidth, align: 'middle' }));
  }
  // A percentage of the full width. Missing, unreadable and 0 all count as 100; 50 gives a centred
  // line of half the width.
  const width = (fullWidth * (Number(config.width) || 100)) / 100;
  const rule = `<g opacity="0.3">${box((fullWidth - width) / 2, 10, width, 3, color)}</g>`;
  return onGround([{ height: 24, elements: [rule] }]);
}

function drawMedia({ shown: { type, config } }: DrawnBlock): Section[] {
  const provider = textOrEmpty(config.provider_label);
  const kind = type === 'music' ? '音乐' : '视频';
  // Without a title the provider and the kind stand in for it, and trim removes the space left by
  // a missing provider.
  const name = textOrEmpty(config.title) || `${provider} ${kind}`.trim();
  const sign = { platform: type === 'music' ? 'custom' : 'video', accent: ink };
  // Without a provider the note is an empty text, which `named` leaves out.
  return signed(sign, name, provider && `在${provider}打开`);
}

const drawers = byBlockType<(block: DrawnBlock) => Section[]>({
  link: drawLink,
  copy_text: drawCopyText,
  section: drawHeading,
  section_title: drawHeading,
  text: drawText,
  price_list: drawPrices,
  schedule: drawSchedule,
  availability: drawMonths,
  faq: drawQuestions,
  image: drawPicture,
  image_split: drawSplit,
  image_row3: drawRows,
  product: drawRows,
  image_grid: drawPictures((config) => ({ columns: columnsOf(config, 3), gap: gapOf(config) })),
  image_slider: drawPictures(() => ({ columns: 1, gap: 16, shape: 3 / 4 })),
  works_wall: drawPictures((config) => ({ columns: 4, gap: gapOf(config) })),
  video: drawMedia,
  music: drawMedia,
  divider: drawDivider,
  // At most 400 phone pixels, which is 1040 in the picture; the usual 32 makes 83.2.
  spacer: ({ shown: { config } }) => onGround([space(Math.min(numberOf(config.height, 32), 400) * unit)]),
  page_break: () => [],
});

/** A block as a part of the long picture; a block of an unknown type is left out. */
export const drawBlock = (block: DrawnBlock): Section[] => drawers.get(block.shown.type)?.(block) ?? [];
