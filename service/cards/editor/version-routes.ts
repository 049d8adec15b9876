/*
 * Routes by which users list, store, restore and delete versions of their own card, and look at
 * one before restoring it. They work on the history that the desk holds. Listing isn't read-only:
 * it stores the present state first when the history has no current version. Versions stored by
 * hand are counted against a limit that depends on membership; those stored automatically or by
 * restoring aren't.
 */
import { badRequest, get, type Json, post, type Route, remove } from '../../core/area.ts';
import { idOf, readTrimmed } from '../../core/read-fields.ts';
import { versionKinds } from '../card-history.ts';
import type { CardDesk } from '../shown-card.ts';

const longestNote = 30;
/** How many versions users may store themselves. */
const limits = { free: 3, member: 20 };

/** The time in China, to the minute. */
const timeOf = (moment: number): string =>
  new Date(moment + 8 * 3_600_000).toISOString().slice(0, 16).replace('T', ' ');

/** Earlier states of the user's own card. */
export function versionRoutes(desk: CardDesk): Route[] {
  const { book, history, members } = desk;
  // Asked anew for each request, so the limit can drop below the number already stored.
  const limitOf = (userId: number) => (members.isMember(userId) ? limits.member : limits.free);
  const savedByHand = (userId: number) => history.list(userId).filter(({ kind }) => kind === 'manual').length;

  const describe = (userId: number): Json => {
    // The list always contains the present card.
    if (!history.current(userId)) history.add(userId, 'auto');
    // Looked up again, as the line above may just have added it.
    const current = history.current(userId);
    const [count, limit] = [savedByHand(userId), limitOf(userId)];
    return {
      items: history.list(userId).map((version) => ({
        version_id: version.id,
        created_at: timeOf(version.savedAt),
        kind_label: versionKinds[version.kind],
        current: version === current,
        note: version.note,
        block_count: version.card.blocks.length,
        manual: version.kind === 'manual',
      })),
      count,
      limit,
      note_max: longestNote,
      manual_full: count >= limit,
    };
  };

  const path = '/api/creator/versions';
  return [
    get(path, ({ userId }) => describe(userId)),
    post(path, (call) => {
      const { userId, body } = call;
      const note = readTrimmed(body, 'note', '备注', longestNote);
      const current = history.current(userId);
      // Saved already: a request can arrive twice.
      if (current?.kind === 'manual' && current.note === note) return {};
      // Comes after the check for a repeat, so that sending the third of three free versions twice
      // succeeds instead of being refused as full. With 3 stored, a fourth note is refused.
      if (savedByHand(userId) >= limitOf(userId)) {
        throw badRequest('手动版本已满，先删掉一个再保存。', 'versions_full');
      }
      history.add(userId, 'manual', note);
      return {};
    }),
    post(`${path}/:id/restore`, (call) => {
      const { userId, body } = call;
      // Only the boolean counts; the text 'true' is refused.
      if (body.confirm !== true) throw badRequest('请先确认恢复。');
      const { card, savedAt } = history.get(userId, idOf(call));
      history.bringBack(userId, card, 'restore');
      return { message: `已恢复到 ${timeOf(savedAt)} 的版本` };
    }),
    remove(`${path}/:id`, (call) => {
      history.remove(call.userId, idOf(call));
      return {};
    }),
    get('/api/app/v1/creator/versions/:id/card', (call) => {
      const { userId } = call;
      const version = history.get(userId, idOf(call));
      return { card: desk.describe(book.ownerById(userId), userId, history.cardOf(userId, version)) };
    }),
  ];
}
