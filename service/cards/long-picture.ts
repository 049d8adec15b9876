/*
 * Draws a card as one or more pictures made of SVG elements. drawLong settles the text colour,
 * collects sections for the head, the blocks and the foot, and hands them to layOut together with
 * a function that draws the ground for a given height. Card data comes as loose JSON, so it is
 * read through helpers such as textOrEmpty and asJsonMap.
 */
import { asJsonMap, asJsonMapList, asStringList, textOrEmpty } from '../../src/values/json.ts';
import type { Json } from '../core/area.ts';
import {
  box,
  type Drawing,
  drawCode,
  ink,
  muted,
  type PlacedPhoto,
  pictureWidth,
  text,
} from '../core/drawing.ts';
import { escapeMarkup } from '../core/escape-markup.ts';
import { type DrawnBlock, drawBlock, drawSign } from './drawn-blocks.ts';
import {
  fullWidth,
  layOut,
  overlaid,
  type Row,
  type Section,
  space,
  stacked,
  write,
} from './picture-rows.ts';

const light = '#F8FAFC';

interface LongPicture {
  /** As visitors get it. */
  readonly card: Json;
  readonly blocks: readonly Omit<DrawnBlock, 'ink'>[];
  /** Where the QR code leads. */
  readonly address: string;
  readonly avatar: PlacedPhoto['read'] | undefined;
}

/** The owner's face in a circle; their initial while there is no picture. */
export const drawFace = (owner: Json, avatar: PlacedPhoto['read'] | undefined): Row => ({
  height: 220,
  elements: [
    box(0, 0, 220, 220, '#E2DAF7', 110),
    text(110, 142, textOrEmpty(owner.initial), { size: 92, weight: 800, color: '#5B4A9B', anchor: 'middle' }),
  ],
  photos: avatar && [{ left: 0, top: 0, width: 220, height: 220, radius: 110, read: avatar }],
});

const centred = (row: Row, width: number): Row => overlaid([(fullWidth - width) / 2, row]);

function drawHead({ card, avatar }: LongPicture, color: string): Section {
  const owner = asJsonMap(card.owner);
  const header = asJsonMap(card.header);
  // Gives no rows for empty content, so a missing bio leaves no blank line.
  const line = (content: unknown, size: number, weight = 500) =>
    textOrEmpty(content) === ''
      ? []
      : write(textOrEmpty(content), { size, weight, color, width: fullWidth, align: 'middle' });
  const signs = asJsonMapList(card.socials).map(({ config }) => drawSign(asJsonMap(config), 96));
  const perRow = 8;
  const rowsOfSigns = Array.from({ length: Math.ceil(signs.length / perRow) }, (_, row) => {
    const inRow = signs.slice(row * perRow, (row + 1) * perRow);
    // Signs are 96 wide with a gap of 24, and the last has no gap after it: 3 signs take 3 * 120 -
    // 24 = 336. With 10 signs the rows hold 8 and 2.
    return centred(overlaid(...inRow.map((sign, at) => [at * 120, sign] as const)), inRow.length * 120 - 24);
  });
  const rows = [
    centred(drawFace(owner, avatar), 220),
    space(20),
    ...line(owner.display_name || owner.username, 60, 900),
    ...line(`@${textOrEmpty(owner.username)}`, 34),
    ...line(owner.regions && `活动城市：${textOrEmpty(owner.regions)}`, 32),
    space(14),
    ...line(asStringList(header.headline_pills).join(' · ') || header.headline, 40, 800),
    space(8),
    ...line(header.bio, 36),
    space(8),
    ...line(asStringList(header.tags).join('　'), 32, 700),
    space(20),
    ...rowsOfSigns,
  ];
  return { rows: [stacked(rows)] };
}

function drawFoot({ card, address }: LongPicture): Section {
  const size = 240;
  // The code takes 240 and a gap of 50; the words begin at 290 and end 80 before the right edge.
  const look = { width: fullWidth - size - 130 };
  const words = stacked([
    space(40),
    ...write('扫码看我的创作者卡片', { ...look, size: 40, weight: 800, color: ink }),
    ...write(textOrEmpty(card.disclaimer), { ...look, size: 28, color: muted }),
  ]);
  const code = { height: size, elements: drawCode(0, 0, size, address) };
  return { rows: [overlaid([0, code], [size + 50, words])], isBoxed: true };
}

/** An SVG gradient with the angle and length that it would have in CSS. */
function gradient({ angle, stops }: Json, height: number): string[] {
  const turn = (Number(angle) * Math.PI) / 180;
  // CSS angles start upwards and turn clockwise, while y grows downwards in SVG: 0 gives (0, -1),
  // 90 gives (1, 0).
  const [x, y] = [Math.sin(turn), -Math.cos(turn)];
  // Half the length of the line, long enough for the corners to get the end colours. At 180 it is
  // height / 2, so the line runs from the top edge to the bottom.
  const half = (Math.abs(x) * pictureWidth + Math.abs(y) * height) / 2;
  const [left, top] = [pictureWidth / 2, height / 2];
  const ends = `x1="${left - x * half}" y1="${top - y * half}" x2="${left + x * half}" y2="${top + y * half}"`;
  const colours = asJsonMapList(stops)
    .map(
      ({ color, pos }) => `<stop offset="${Number(pos)}%" stop-color="${escapeMarkup(textOrEmpty(color))}"/>`,
    )
    .join('');
  return [
    `<linearGradient id="ground" gradientUnits="userSpaceOnUse" ${ends}>${colours}</linearGradient>`,
    box(0, 0, pictureWidth, height, 'url(#ground)'),
  ];
}

/** The card's background. A photo, film or animation is replaced by a plain dark or light colour. */
function drawGround({ dark, background, motion }: Json, height: number): string[] {
  const layers = asJsonMapList(asJsonMap(background).layers);
  const isPlain = textOrEmpty(asJsonMap(motion).type) === '' && !layers.some(({ type }) => type === 'image');
  // With an animation or a photo among the layers, the one colour stands for the whole ground; the
  // other layers aren't drawn.
  if (!isPlain) return [box(0, 0, pictureWidth, height, dark === true ? '#1B1E3E' : '#F1F0F4')];
  // Drawn in the order of the list, so later layers cover earlier ones; unknown types draw
  // nothing.
  return layers.flatMap((layer) => {
    if (layer.type === 'solid') return [box(0, 0, pictureWidth, height, textOrEmpty(layer.color))];
    return layer.type === 'linear' ? gradient(layer, height) : [];
  });
}

/** The whole card as a picture; a long one takes several. */
export function drawLong(picture: LongPicture): Drawing[] {
  const theme = asJsonMap(picture.card.theme);
  // The owner's colour comes first, then the one that suits the ground.
  const color = textOrEmpty(theme.text_color) || (theme.dark === true ? light : ink);
  const sections = [
    drawHead(picture, color),
    ...picture.blocks.flatMap((block) => drawBlock({ ...block, ink: color })),
    drawFoot(picture),
  ];
  return layOut(sections, (height) => drawGround(theme, height));
}
