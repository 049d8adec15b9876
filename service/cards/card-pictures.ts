import type { Account } from '../accounts/account.ts';
import { serviceAddress } from '../core/address.ts';
import { type Call, get, type Json, openGet, type Route } from '../core/area.ts';
import { box, type Drawing, drawCode, muted, pictureWidth, shorten, text, wrap } from '../core/drawing.ts';
import { drawnPictureRoutes } from '../core/drawn-pictures.ts';
import { wholeOf } from '../core/read-fields.ts';
import { linesOf } from './block-lines.ts';
import { codeOf } from './card-book.ts';
import type { CardDesk } from './shown-card.ts';

const middle = pictureWidth / 2;
const codeSize = 560;

/** Types whose content says something on a picture. */
const drawnTypes = ['text', 'price_list', 'schedule', 'faq'];

interface Drawn {
  readonly name: string;
  readonly handle: string;
  readonly headline: string;
  readonly address: string;
}

const centred = (y: number, content: string, size: number, color?: string) =>
  text(middle, y, shorten(content, Math.floor((pictureWidth - 120) / size)), {
    size,
    color,
    weight: 800,
    anchor: 'middle',
  });

/** The code to scan, under the owner's name. */
const drawQr = ({ name, handle, address }: Drawn): Drawing => ({
  height: 1080,
  elements: [
    centred(140, name, 64),
    centred(200, `@${handle}`, 34, muted),
    ...drawCode(middle - codeSize / 2, 270, codeSize, address),
    centred(940, '扫码看我的创作者卡片', 40),
  ],
});

const drawPoster = (card: Drawn): Drawing => ({
  height: 1440,
  elements: [
    box(0, 0, pictureWidth, 520, '#E4E9FF'),
    centred(220, card.name, 88),
    centred(300, `@${card.handle}`, 38, muted),
    centred(400, card.headline, 44),
    ...drawCode(middle - codeSize / 2, 600, codeSize, card.address),
    centred(1290, 'Tavlo 创作者卡片', 40),
  ],
});

function drawLong(card: Drawn, blocks: readonly Json[]): Drawing {
  const lines = blocks.flatMap((block) => [...linesOf(block).flatMap((line) => wrap(line, 26)), '']);
  const height = 300 + lines.length * 64;
  return {
    height: height + 420,
    elements: [
      centred(140, card.name, 72),
      centred(210, card.headline, 38, muted),
      ...lines.map((line, index) => text(60, 320 + index * 64, line, { size: 36 })),
      ...drawCode(60, height + 40, 300, card.address),
      text(400, height + 200, '扫码看我的创作者卡片', { size: 40, weight: 800 }),
    ],
  };
}

/** The pictures with which owners send their cards round. */
export function cardPictureRoutes(desk: CardDesk): Route[] {
  const drawn = (owner: Account): Drawn => {
    const { headline } = desk.book.of(owner.id).page;
    const address = `${serviceAddress}/c/${codeOf(owner.id)}?f=qr`;
    return { name: owner.displayName || owner.handle, handle: owner.handle, headline, address };
  };
  const blocksOf = (userId: number) => {
    const card = desk.describe(desk.book.ownerById(userId), userId);
    return (card.blocks as Json[]).filter(({ type }) => drawnTypes.includes(String(type)));
  };
  const drawQrOf = ({ query }: Call) => {
    const id = wholeOf(query.get('user_id'));
    return [drawQr(drawn(id ? desk.book.ownerById(id) : desk.book.ownerOf(query.get('username') ?? '')))];
  };
  return [
    ...drawnPictureRoutes('card-qr', drawQrOf, openGet),
    ...drawnPictureRoutes('card-poster', ({ userId }) => [drawPoster(drawn(desk.book.ownerById(userId)))]),
    ...drawnPictureRoutes('card-longimage', ({ query, userId }) => {
      const wanted = (query.get('blocks') ?? '').split(',');
      const blocks = blocksOf(userId).filter(({ type }) => wanted.includes(String(type)));
      return [drawLong(drawn(desk.book.ownerById(userId)), blocks)];
    }),
    get('/api/app/v1/creator/longimage/options', ({ userId }) => {
      const types = new Set(blocksOf(userId).map(({ type }) => type));
      return { blocks: [...types].map((type) => ({ type, default_on: type !== 'faq' })) };
    }),
  ];
}
