import { asJsonMapList, textOrEmpty } from '../../src/net/json.ts';
import { parseHexColor } from '../../src/ui/look/colours.ts';
import type { Json } from '../core/area.ts';
import { box, ink, line, muted, type PlacedPhoto, text } from '../core/drawing.ts';
import { runsText, type ShownBlock, shapeOf } from './pagination.ts';
import {
  boxedWidth,
  fullWidth,
  overlaid,
  type Row,
  type Section,
  space,
  stacked,
  tallestPhoto,
  write,
} from './picture-rows.ts';
import { platforms } from './platforms.ts';

type Photo = PlacedPhoto['read'];

/** A block as visitors see it, with the pictures that it shows. */
export interface DrawnBlock {
  readonly shown: ShownBlock;
  readonly photos: readonly Photo[];
  /** Of what stands on the card's own ground. */
  readonly ink: string;
}

const numberOf = (value: unknown, usual: number): number =>
  typeof value === 'number' && value > 0 ? value : usual;
const itemsOf = ({ shown }: DrawnBlock): Json[] => asJsonMapList(shown.config.items);

const title = (content: string, width = boxedWidth) =>
  write(content, { size: 40, weight: 800, color: ink, width });
const note = (content: string, width = boxedWidth) => write(content, { size: 32, color: muted, width });
/** Nothing for an empty text. */
const ifAny = (content: unknown, draw: (content: string) => Row[]): Row[] => {
  const words = textOrEmpty(content);
  return words.trim() === '' ? [] : draw(words);
};
const boxed = (rows: readonly Row[]): Section[] => (rows.length > 0 ? [{ rows, isBoxed: true }] : []);

const colourIn = (value: unknown): string => parseHexColor(textOrEmpty(value)) ?? '#64748B';

/** The round sign of a platform, on a square of that size. */
export function drawSign({ platform, accent }: Json, size: number): Row {
  const { sign } = platforms.find(({ code }) => code === platform) ?? platforms.at(-1)!;
  const scale = (size * 5) / 9 / 24;
  const inset = (size * 2) / 9;
  const disc = box(0, 0, size, size, colourIn(accent), size / 2);
  const path = `<path d="${sign}" fill="#fff" fill-rule="evenodd" transform="translate(${inset} ${inset}) scale(${scale})"/>`;
  return { height: size, elements: [disc, path] };
}

/** Something with its sign before it. */
function signed(config: Json, name: string, more: string): Section[] {
  const left = 120;
  const texts = stacked([
    ...title(name, boxedWidth - left),
    ...ifAny(more, (words) => note(words, boxedWidth - left)),
  ]);
  return boxed([overlaid([0, drawSign(config, 90)], [left, texts])]);
}

const askFor = '扫码查看联系方式';

function drawLink({ shown: { config } }: DrawnBlock): Section[] {
  const { label, platform_label, description, resolved_account, copy_value, href, contact_locked } = config;
  // Nobody can tap a picture: where a link leads is said in words.
  const address = textOrEmpty(href).replace(/^(https?:\/\/|mailto:)/, '');
  const said = [description, resolved_account, copy_value, address].map(textOrEmpty).find(Boolean) ?? '';
  return signed(config, textOrEmpty(label) || textOrEmpty(platform_label), contact_locked ? askFor : said);
}

function drawHeading({ shown: { type, config }, ink: color }: DrawnBlock): Section[] {
  const isLeft = (textOrEmpty(config.align) || (type === 'section' ? 'center' : 'left')) === 'left';
  const look = { color, width: fullWidth, align: isLeft ? 'start' : 'middle' } as const;
  const words = ['deco_left', 'title', 'deco_right'].map((key) => textOrEmpty(config[key])).join('');
  const rows = [
    ...write(words, { ...look, size: 52, weight: 900 }),
    ...ifAny(config.subtitle, (subtitle) => write(subtitle, { ...look, size: 30 })),
  ];
  return [{ rows: [stacked(rows)], isHeading: true }];
}

function drawNode({ type, runs, items }: Json, size: number, align: 'start' | 'middle' | 'end'): Row[] {
  if (type === 'hr') return [{ height: 40, elements: [box(0, 19, boxedWidth, 2, line)] }];
  if (!Array.isArray(items)) {
    const isHeading = type === 'h';
    const look = { size: isHeading ? size + 8 : size, weight: isHeading ? 800 : 500, color: ink, align };
    if (type !== 'quote') return write(runsText(runs), look);
    const inset = 30;
    return write(runsText(runs), { ...look, width: boxedWidth - inset }).map((row) =>
      overlaid([0, { height: row.height, elements: [box(0, 0, 8, row.height, line)] }], [inset, row]),
    );
  }
  return items.flatMap((entry, index) => {
    const inset = 56;
    const mark = write(type === 'ol' ? `${index + 1}.` : '•', { size, color: ink })[0]!;
    const rows = write(runsText(entry), { size, color: ink, width: boxedWidth - inset });
    return rows.map((row, at) => overlaid([0, at === 0 ? mark : space(0)], [inset, row]));
  });
}

function drawText({ shown: { config, text: body } }: DrawnBlock): Section[] {
  const { title: head, doc } = (body ?? {}) as Json;
  const size = numberOf(config.font_size, 15) * 2.6;
  const align = config.align === 'center' ? 'middle' : config.align === 'right' ? 'end' : 'start';
  return boxed([
    ...ifAny(head, (words) => write(words, { size: size + 6, weight: 800, color: ink, align })),
    ...asJsonMapList(doc).flatMap((node) => drawNode(node, size, align)),
  ]);
}

function drawPrices(block: DrawnBlock): Section[] {
  const priceWidth = boxedWidth * 0.4;
  const nameWidth = boxedWidth - priceWidth - 24;
  const rows = itemsOf(block).map(({ name, note: more, price }) => {
    const left = stacked([
      ...title(textOrEmpty(name), nameWidth),
      ...ifAny(more, (words) => note(words, nameWidth)),
    ]);
    const look = { size: 42, weight: 800, color: ink, width: priceWidth, align: 'end' } as const;
    return stacked([
      overlaid([0, left], [boxedWidth - priceWidth, stacked(write(textOrEmpty(price), look))]),
      space(24),
    ]);
  });
  return boxed([...rows, ...ifAny(block.shown.config.footnote, note)]);
}

function drawSchedule(block: DrawnBlock): Section[] {
  const left = 200;
  const rows = itemsOf(block).map(({ date, event, venue, role, time }) => {
    const [, month, day] = textOrEmpty(date).split('-').map(Number);
    const said = month && day ? `${month}月${day}日` : textOrEmpty(date);
    const name = [event, venue].map(textOrEmpty).filter(Boolean).join(' · ');
    const more = [role, time].map(textOrEmpty).filter(Boolean).join('　');
    const texts = [
      ...title(name, boxedWidth - left),
      ...ifAny(more, (words) => note(words, boxedWidth - left)),
    ];
    return stacked([overlaid([0, stacked(title(said, left - 16))], [left, stacked(texts)]), space(20)]);
  });
  return boxed(rows);
}

const dayColours: Readonly<Record<string, string>> = {
  open: '#34C08B',
  few: '#F2B33D',
  full: '#E5677A',
  rest: '#B8B3C2',
};

function drawMonths({ shown: { config } }: DrawnBlock): Section[] {
  const [wide, high] = [boxedWidth / 7, 96];
  const rows = asJsonMapList(config.cal).map(({ label, lead, cells }) => {
    const first = numberOf(lead, 0);
    const days = asJsonMapList(cells);
    const elements = days.flatMap(({ key, d, past }, index) => {
      const [x, y] = [((first + index) % 7) * wide, Math.floor((first + index) / 7) * high];
      const colour = dayColours[textOrEmpty(key)];
      const look = { size: 34, color: past === true ? muted : ink, anchor: 'middle' } as const;
      const place = colour
        ? [`<g opacity="0.28">${box(x + 16, y + 8, wide - 32, high - 16, colour, 18)}</g>`]
        : [];
      return [...place, text(x + wide / 2, y + 60, textOrEmpty(d), look)];
    });
    const height = Math.ceil((first + days.length) / 7) * high;
    return stacked([...title(textOrEmpty(label)), { height, elements }]);
  });
  return boxed(rows);
}

const drawQuestions = (block: DrawnBlock): Section[] =>
  boxed([
    ...ifAny(block.shown.config.title, title),
    ...itemsOf(block).flatMap(({ q, a }) => [
      ...title(textOrEmpty(q)),
      ...ifAny(a, (words) => write(words, { size: 38, color: muted })),
      space(16),
    ]),
  ]);

function drawCopyText({ shown: { config } }: DrawnBlock): Section[] {
  const said = config.contact_locked === true ? askFor : textOrEmpty(config.text);
  return boxed([...ifAny(config.label, note), ...title(said)]);
}

const radii: Readonly<Record<string, number>> = { none: 0, large: 75 };
const radiusOf = ({ corner }: Json): number => radii[textOrEmpty(corner)] ?? 43;

const unseen = '#E4E1E8';

/** A photo that fills its place; the place is there without it too. */
export function drawPhoto(read: Photo | undefined, width: number, height: number, radius = 0): Row {
  const [w, h] = [Math.round(width), Math.round(height)];
  const place = box(0, 0, w, h, unseen, radius);
  return {
    height: h,
    elements: [place],
    photos: read && [{ left: 0, top: 0, width: w, height: h, radius, read }],
  };
}

interface GridLook {
  readonly columns: number;
  readonly gap: number;
  /** The height of a cell by its width. */
  readonly shape?: number;
  readonly radius: number;
  readonly color: string;
}

/** Pictures in rows, with what is written under each. */
function drawGrid(
  items: readonly Json[],
  photos: readonly Photo[],
  { columns, gap, shape = 1, radius, color }: GridLook,
): Row[] {
  const width = (fullWidth - (columns - 1) * gap) / columns;
  const cells = items.map(({ kind, accent, caption, price }, index) => {
    const height = width * shape;
    const picture =
      kind === 'icon'
        ? { height, elements: [box(0, 0, width, height, colourIn(accent), radius)] }
        : drawPhoto(photos[index], width, height, radius);
    const look = { size: 32, color, width };
    const words = [
      ...ifAny(caption, (said) => write(said, { ...look, weight: 700 })),
      ...ifAny(price, (said) => write(said, look)),
    ];
    return stacked([picture, ...words]);
  });
  return Array.from({ length: Math.ceil(cells.length / columns) }, (_, row) => {
    const inRow = cells.slice(row * columns, (row + 1) * columns);
    return stacked([overlaid(...inRow.map((cell, at) => [at * (width + gap), cell] as const)), space(gap)]);
  });
}

const onGround = (rows: readonly Row[]): Section[] => [{ rows }];

function drawPicture({ shown: { config }, photos, ink: color }: DrawnBlock): Section[] {
  const shape = shapeOf(config);
  const scale = Math.min(Math.max(numberOf(config.scale, 1), 0.4), 1);
  const width = Math.min(fullWidth * scale, tallestPhoto / shape);
  const picture = drawPhoto(photos[0], width, width * shape, radiusOf(config));
  const caption = ifAny(config.caption, (words) =>
    write(words, { size: 32, color, width: fullWidth, align: 'middle' }),
  );
  return onGround([overlaid([(fullWidth - width) / 2, picture]), ...caption]);
}

const drawPictures =
  (usualColumns: number, look: (config: Json) => Partial<GridLook> = () => ({})) =>
  ({ shown: { config }, photos, ink: color }: DrawnBlock): Section[] => {
    const columns = numberOf(config.columns, usualColumns);
    const usual = { columns, gap: 16, radius: radiusOf(config) / 2, color };
    return onGround(
      drawGrid(asJsonMapList(config.images ?? config.works), photos, { ...usual, ...look(config) }),
    );
  };

const drawRow = drawPictures(3, ({ ratio }) => ({ shape: ratio === '3:4' ? 4 / 3 : 1 }));

function drawSplit({ shown: { config }, photos }: DrawnBlock): Section[] {
  const height = (fullWidth * numberOf(config.rows, 1)) / numberOf(config.cols, 3);
  return onGround([drawPhoto(photos[0], fullWidth, height, radiusOf(config))]);
}

function drawDivider({ shown: { config }, ink: color }: DrawnBlock): Section[] {
  const symbols = textOrEmpty(config.symbols) || '✧';
  if (config.line === 'symbols') {
    return onGround(write(symbols, { size: 36, color, width: fullWidth, align: 'middle' }));
  }
  const width = (fullWidth * (Number(config.width) || 100)) / 100;
  const rule = `<g opacity="0.3">${box((fullWidth - width) / 2, 10, width, 3, color)}</g>`;
  return onGround([{ height: 24, elements: [rule] }]);
}

function drawMedia({ shown: { type, config } }: DrawnBlock): Section[] {
  const provider = textOrEmpty(config.provider_label);
  const kind = type === 'music' ? '音乐' : '视频';
  const name = textOrEmpty(config.title) || `${provider} ${kind}`.trim();
  const sign = { platform: type === 'music' ? 'custom' : 'video', accent: ink };
  return signed(sign, name, provider && `在${provider}打开`);
}

const drawers: Readonly<Record<string, (block: DrawnBlock) => Section[]>> = {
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
  image_row3: (block) => {
    const images = asJsonMapList(block.shown.config.images);
    const shown = images.slice(0, numberOf(block.shown.config.columns, 3));
    return drawRow({
      ...block,
      shown: { ...block.shown, config: { ...block.shown.config, images: shown, columns: shown.length } },
    });
  },
  product: drawRow,
  image_grid: drawPictures(3, ({ gap }) => ({ gap: numberOf(gap, 4) * 2.6 })),
  image_slider: drawPictures(1, ({ corner }) => ({ columns: 1, shape: 3 / 4, radius: radiusOf({ corner }) })),
  works_wall: drawPictures(4, ({ gap }) => ({ columns: 4, gap: numberOf(gap, 4) * 2.6 })),
  video: drawMedia,
  music: drawMedia,
  divider: drawDivider,
  spacer: ({ shown: { config } }) => onGround([space(numberOf(config.height, 32) * 2.6)]),
};

/** What a block is in a picture that is sent round. */
export const drawBlock = (block: DrawnBlock): Section[] => drawers[block.shown.type]?.(block) ?? [];
