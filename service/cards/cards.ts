/*
 * Answers visitors who look at a creator's card: the card itself, its hidden contacts, a calendar
 * file and the pictures. One desk is shared by the handlers here and by most of the route lists
 * taken in from neighbouring modules. A handler finds the owner in the book by name or code, lets
 * the desk open or describe that card for the calling user, and shapes the answer. Every route,
 * the borrowed ones too, waits first for the stored files to be read.
 */
import type { Account } from '../accounts/account.ts';
import {
  type Call,
  type CreateArea,
  type Json,
  notFound,
  openGet,
  RawReply,
  type Route,
  type ServiceContext,
} from '../core/area.ts';
import { type CalendarEntry, writeCalendar } from '../core/calendar-file.ts';
import { fileReply } from '../core/file-reply.ts';
import { chinaDay, wholeOf } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import { datedAppearances, keepDays } from './appearances.ts';
import { cardFontRoutes } from './card-fonts.ts';
import type { Version } from './card-history.ts';
import { cardPictureRoutes } from './card-pictures.ts';
import { editorRoutes } from './editor/editor-routes.ts';
import { filmRoutes } from './films.ts';
import { forgetCards } from './forget-cards.ts';
import { platformIcons } from './platforms.ts';
import { type SavedCard, visibleBlocks } from './saved-card.ts';
import { hiddenContactOf } from './shown-blocks.ts';
import { CardDesk } from './shown-card.ts';
import { visitRoutes } from './visits.ts';

/** Creators' cards as visitors see them. */
export const createCards: CreateArea = (context) => {
  const desk = new CardDesk(context);
  const { book } = desk;
  // Runs to its end before the routes are returned, so no handler of this area can start ahead of
  // it.
  readStoredDays(context);
  // Reading starts once, here. This function isn't async, so the promise is left for the handlers
  // to wait on.
  const filesRead = desk.files.readStored();
  const whenRead = (route: Route): Route => ({
    ...route,
    handler: async (call) => {
      await filesRead;
      return route.handler(call);
    },
  });

  const contactsOf = (owner: Account, userId: number): Json[] =>
    visibleBlocks(desk.open(owner, userId)).flatMap((block) => {
      // Blocks without a hidden contact, or with only blanks to copy, are left out of the list.
      const contact = hiddenContactOf(block);
      return contact?.copy.trim() ? [{ block_id: block.block_id, ...contact }] : [];
    });

  /** The appearances of one block, or a single one. */
  const calendarOf = (call: Call, owner: Account): CalendarEntry[] => {
    // An item in the query decides alone, even an empty one, because the test below is against
    // null. The block counts only when no item is given.
    const [wanted, blockId] = [call.query.get('item'), wholeOf(call.query.get('block'))];
    // The id of an entry holds the owner's id too, which keeps equal appearance ids of two owners
    // apart.
    return datedAppearances(desk.open(owner, call.userId))
      .filter(({ id, block }) => (wanted === null ? block.block_id === blockId : id === wanted))
      .map(({ id, item, lastDay, begins }) => ({
        id: `card-${owner.id}-${id}`,
        title: textOf(item.event),
        place: textOf(item.venue),
        day: begins.day,
        lastDay,
        start: begins.time,
      }));
  };

  const media = async (call: Call) => {
    const owner = book.ownerOf(call.params.name ?? '');
    const { pictures } = desk.blockOf(owner, call.userId, wholeOf(call.params.id) ?? 0);
    const { index = '0' } = call.params;
    // The only picture of a block fills the card's width.
    const isLarge = call.params.index === undefined || call.query.get('size') === 'high';
    // The index is tried as a picture's id first and then as a position. Text that is no whole
    // number ends at position -1, which finds nothing.
    const picture = pictures.find((one) => one.id === index) ?? pictures[wholeOf(index) ?? -1];
    // A missing picture and one that isn't open to this user get the same answer, so the reply
    // doesn't tell them apart.
    if (!picture || !desk.isOpen(picture, owner.id === call.userId)) throw notFound('图片不存在。');
    const { content, type } = await desk.files.bytesOf(picture, isLarge ? 'high' : 'standard');
    return fileReply(call, content, type);
  };

  return {
    switches: { native_card: true, native_creator: true },
    forget: (hasLeft) => forgetCards(desk, hasLeft),
    routes: [
      // First, as "/creator/:name/card" below would also match paths of the editor.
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
        // Covers an unknown item or block as well as a block without dated appearances.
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
    ].map(whenRead),
  };
};

/** Adds the days to schedules that were stored by an older version of the service. */
function readStoredDays({ store, now }: ServiceContext): void {
  const cards = Object.values(store.found<Record<string, SavedCard>>('cards') ?? {});
  const histories = Object.values(
    store.found<Record<string, { versions: Version[] }>>('card-versions') ?? {},
  );
  // Each stored version holds a card with blocks of its own, so the history has to be filled in
  // beside the current cards.
  const versions = histories.flatMap((history) => history.versions.map(({ card }) => card));
  for (const block of [...cards, ...versions].flatMap(({ blocks }) => blocks)) {
    // Days that are already there stay untouched, so a later start doesn't work them out again
    // from another today.
    if (!block.days) keepDays(block, block.config.items, chinaDay(now()));
  }
}
