/*
 * Draws the pictures with which owners pass on their cards: a QR code, a poster and a long picture
 * of chosen blocks. Each has a function that turns a request into drawings, and
 * `drawnPictureRoutes` makes the routes for it. Poster and long picture belong to the user who
 * asks and start from the card as others see it. The QR code takes its owner from the query
 * instead.
 */
import { asJsonMapList } from '../../src/values/json.ts';
import type { Account } from '../accounts/account.ts';
import { serviceAddress } from '../core/address.ts';
import { type Call, get, openGet, type Route } from '../core/area.ts';
import { box, type Drawing, drawCode, muted, pictureWidth, roomOf, shorten, text } from '../core/drawing.ts';
import { drawnPictureRoutes } from '../core/drawn-pictures.ts';
import { wholeOf } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import { OpenPictures } from '../works/open-pictures.ts';
import { codeOf } from './card-book.ts';
import { drawFace, drawLong } from './long-picture.ts';
import { overlaid, type Row, space, stacked } from './picture-rows.ts';
import type { CardDesk } from './shown-card.ts';

const middle = pictureWidth / 2;
const codeSize = 560;

interface Drawn {
  readonly name: string;
  readonly handle: string;
  readonly headline: string;
  readonly address: string;
}

/** One line in the middle. A long one is written smaller, and cut only if it is still too long at half the size. */
function centred(y: number, content: string, largest: number, color?: string): string {
  const width = pictureWidth - 120;
  // With 88 as the largest size, a text that fits at 60 is written at 60. One that would need 30
  // is written at 44 and shortened to what fits there.
  const size = Math.min(largest, Math.max(Math.floor(width / roomOf(content)), largest / 2));
  return text(middle, y, shorten(content, width / size), { size, color, weight: 800, anchor: 'middle' });
}

/** The QR code of the card, under the owner's name. */
const drawQr = ({ name, handle, address }: Drawn): Drawing => ({
  height: 1080,
  elements: [
    centred(140, name, 64),
    centred(200, `@${handle}`, 34, muted),
    ...drawCode(middle - codeSize / 2, 270, codeSize, address),
    centred(940, '扫码看我的创作者卡片', 40),
  ],
});

/**
 * All heights are fixed, so an empty headline leaves a gap and moves nothing. The coloured box
 * comes first because the other elements lie on top of it.
 */
function drawPoster(card: Drawn, face: Row): Drawing {
  const { elements, photos } = stacked([space(70), overlaid([middle - 110, face])]);
  return {
    height: 1440,
    photos,
    elements: [
      box(0, 0, pictureWidth, 600, '#E4E9FF'),
      ...elements,
      centred(390, card.name, 88),
      centred(460, `@${card.handle}`, 38, muted),
      centred(545, card.headline, 44),
      ...drawCode(middle - codeSize / 2, 670, codeSize, card.address),
      centred(1340, 'Tavlo 创作者卡片', 40),
    ],
  };
}

/** The pictures by which owners share their cards: QR code, poster and long picture. */
export function cardPictureRoutes(desk: CardDesk): Route[] {
  const drawn = (owner: Account): Drawn => {
    const { headline } = desk.book.of(owner.id).page;
    // The code comes from the user id, so a picture that was already shared still leads to the
    // card after a change of name.
    const address = `${serviceAddress}/c/${codeOf(owner.id)}?f=qr`;
    return { name: owner.displayName || owner.handle, handle: owner.handle, headline, address };
  };
  const pictures = new OpenPictures(desk.context);
  // Returns a function, so that a picture is read only when the drawing asks for it.
  const readAt = (address: unknown) => async () => (await pictures.at(textOf(address)))?.content;

  // No avatar gives `undefined` and not a function that finds nothing: the poster relies on this
  // to take the newest work instead.
  const avatarOf = ({ avatarUrl }: Account) => (avatarUrl ? readAt(avatarUrl) : undefined);
  const drawPosterOf = ({ userId }: Call) => {
    const owner = desk.book.ownerById(userId);
    const { header, owner: described } = desk.describeForOthers(owner).card;
    const [newestWork] = header.cover_images;
    const picture = avatarOf(owner) ?? (newestWork ? readAt(newestWork) : undefined);
    return [drawPoster(drawn(owner), drawFace(described, picture))];
  };

  const drawLongOf = ({ query, userId }: Call) => {
    const owner = desk.book.ownerById(userId);
    const { card, picturesOf } = desk.describeForOthers(owner);
    // Without `blocks` this is a list with one empty text, which chooses no block. The blocks keep
    // their order on the card, whatever the order in the query.
    const wanted = (query.get('blocks') ?? '').split(',');
    const blocks = card.blocks
      .filter(({ type }) => wanted.includes(type))
      .map((shown) => {
        // Blocks that list works are drawn with the thumbnails of these, all others with the
        // pictures that `picturesOf` has for them.
        const works = asJsonMapList(shown.config.works).map(({ thumb_url }) => readAt(thumb_url));
        return { shown, photos: works.length > 0 ? works : picturesOf(shown) };
      });
    return drawLong({ card, blocks, avatar: avatarOf(owner), address: drawn(owner).address });
  };
  const drawQrOf = ({ query }: Call) => {
    // The id goes before the name. `ownerOf` also takes an id written in digits.
    const id = wholeOf(query.get('user_id'));
    return [drawQr(drawn(id ? desk.book.ownerById(id) : desk.book.ownerOf(query.get('username') ?? '')))];
  };
  // Only the QR code is open to guests; the other two need the signed-in user to know whose card
  // to draw.
  return [
    ...drawnPictureRoutes('card-qr', drawQrOf, openGet),
    ...drawnPictureRoutes('card-poster', drawPosterOf),
    ...drawnPictureRoutes('card-longimage', drawLongOf),
    get('/api/app/v1/creator/longimage/options', ({ userId }) => {
      // Options are types and not single blocks, as `drawLongOf` filters by type: two text blocks
      // give one option and are drawn or left out together.
      const { card } = desk.describeForOthers(desk.book.ownerById(userId));
      return {
        blocks: [...new Set(card.blocks.map(({ type }) => type))].map((type) => ({ type, default_on: true })),
      };
    }),
  ];
}
