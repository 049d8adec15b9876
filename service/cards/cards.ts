import { readFile } from 'node:fs/promises';
import type { Account } from '../accounts/account.ts';
import { type Call, type CreateArea, type Json, notFound, openGet, RawReply } from '../core/area.ts';
import { type CalendarEntry, writeCalendar } from '../core/calendar-file.ts';
import { fileReply } from '../core/file-reply.ts';
import { shownTypeOf } from '../core/picture-files.ts';
import { wholeOf } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import { drawSize } from '../works/uploaded-picture.ts';
import { cardFontRoutes } from './card-fonts.ts';
import { cardPictureRoutes } from './card-pictures.ts';
import { editorRoutes } from './editor/editor-routes.ts';
import { filmRoutes } from './films.ts';
import { forgetCards } from './forget-cards.ts';
import { platformIcons } from './platforms.ts';
import { type CardPicture, entriesOf, visibleBlocks } from './saved-card.ts';
import { hiddenContactOf } from './shown-blocks.ts';
import { CardDesk } from './shown-card.ts';
import { visitRoutes } from './visits.ts';

/** Creators' cards as visitors see them. */
export const createCards: CreateArea = (context) => {
  const desk = new CardDesk(context);
  const { book } = desk;

  const contactsOf = (owner: Account, userId: number): Json[] =>
    visibleBlocks(desk.open(owner, userId)).flatMap((block) => {
      const contact = hiddenContactOf(block);
      if (!contact) return [];
      const hasQr = block.block_type === 'link' && block.config.platform === 'wechat';
      return [{ block_id: block.block_id, ...contact, qr_login: hasQr && userId === 0 }];
    });

  /** The appearances of one block, or a single one. */
  const calendarOf = (call: Call, owner: Account): CalendarEntry[] => {
    const [wanted, blockId] = [call.query.get('item'), wholeOf(call.query.get('block'))];
    return entriesOf(desk.open(owner, call.userId), 'schedule')
      .filter(({ id, block }) => (wanted === null ? block.block_id === blockId : id === wanted))
      .map(({ id, item }) => {
        const [day, lastDay] = [textOf(item.date), textOf(item.end_date) || textOf(item.date)];
        return {
          id: `card-${owner.id}-${id}`,
          title: textOf(item.event),
          place: textOf(item.venue),
          day,
          lastDay,
          // A time says nothing of the days after the first.
          start: lastDay === day ? textOf(item.time) : '',
        };
      });
  };

  const bytesOf = async (picture: CardPicture) => {
    const shown = desk.workOf(picture)?.picture;
    const drawn = shown && drawSize(context.store, shown, 'standard');
    const file = 'file' in picture ? context.store.findFile(picture.file) : undefined;
    const type = 'file' in picture ? shownTypeOf(picture.file) : undefined;
    const { content, type: drawnType } = (await drawn) ?? { content: file, type };
    if (!content || !drawnType) throw notFound('图片不存在。');
    return { type: drawnType, bytes: content instanceof Uint8Array ? content : await readFile(content.path) };
  };

  const media = async (call: Call) => {
    const owner = book.ownerOf(call.params.name ?? '');
    const { pictures } = desk.blockOf(owner, call.userId, wholeOf(call.params.id) ?? 0);
    const picture = pictures[wholeOf(call.params.index ?? '0') ?? -1];
    if (!picture || !desk.isOpen(picture, owner.id === call.userId)) throw notFound('图片不存在。');
    const { bytes, type } = await bytesOf(picture);
    return fileReply(call, bytes, type);
  };

  return {
    switches: { native_card: true, native_creator: true },
    forget: (hasLeft) => forgetCards(desk, hasLeft),
    routes: [
      // First: their paths would also do for a card's owner.
      ...editorRoutes(desk),
      openGet('/api/app/v1/creator/code/:code/card', ({ params, userId }) => ({
        card: desk.describe(book.ownerByCode(params.code ?? ''), userId),
      })),
      openGet('/api/app/v1/creator/:name/card', ({ params, userId }) => ({
        card: desk.describe(book.ownerOf(params.name ?? ''), userId),
      })),
      openGet('/api/app/v1/creator/platform-icons', () => ({ icons: platformIcons() })),
      openGet('/u/:name/contacts', ({ params, userId }) => ({
        items: contactsOf(book.ownerOf(params.name ?? ''), userId),
      })),
      openGet('/u/:name/schedule.ics', (call) => {
        const owner = book.ownerOf(call.params.name ?? '');
        const entries = calendarOf(call, owner);
        if (entries.length === 0) throw notFound('这个行程不存在或已删除。');
        const body = writeCalendar(`${owner.displayName}的行程`, entries, context.now());
        return new RawReply(200, { 'content-type': 'text/calendar; charset=utf-8' }, body);
      }),
      openGet('/u/:name/media/:id', media),
      openGet('/u/:name/media/:id/:index', media),
      ...visitRoutes(desk),
      ...cardPictureRoutes(desk),
      ...cardFontRoutes,
      ...filmRoutes(context.store),
    ],
  };
};
