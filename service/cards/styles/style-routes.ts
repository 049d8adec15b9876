/*
 * Connects requests about card styles with the code that applies, shares and undoes them. A
 * pattern comes from a template or from a share code; applying it goes through StyleImports, which
 * keeps what is needed for undoing. The preview calls applyPattern directly on a copy, so it
 * leaves no import behind. Imports and shares are created once per call of styleRoutes and used by
 * all its handlers.
 */
import { badRequest, type Call, get, type Json, notFound, post, type Route } from '../../core/area.ts';
import { readFlag, readTrimmed, wholeOf } from '../../core/read-fields.ts';
import { textOf } from '../../core/values.ts';
import type { CardDesk } from '../shown-card.ts';
import { type ApplyMode, applyPattern, type CardPattern, memberItemsOf, patternOf } from './card-pattern.ts';
import { labelsOf } from './pattern-labels.ts';
import { StyleImports } from './style-imports.ts';
import { type StyleShare, StyleShares } from './style-shares.ts';
import { cardTemplates, describeTemplates } from './templates.ts';

function readMode(value: unknown): ApplyMode {
  // A mode that is absent, such as null from the query, is refused like an unknown one.
  if (value !== 'appearance' && value !== 'structure') throw badRequest('请选择套用的方式。');
  return value;
}

function templateOf(id: unknown): CardPattern {
  const template = cardTemplates.find((one) => one.id === textOf(id));
  if (!template) throw notFound('这个模板已经下架。');
  return template.pattern;
}

/** Styles to put on a card, the way back, and the codes under which people share theirs. */
export function styleRoutes(desk: CardDesk): Route[] {
  const { book, members, context } = desk;
  const imports = new StyleImports(desk);
  const shares = new StyleShares(context);

  // readMode runs before imports.apply is entered, so a bad mode is refused before the history or
  // the card changes.
  const apply = (call: Call, pattern: CardPattern) =>
    imports.apply(call.userId, pattern, readMode(call.body.mode));

  // The pattern itself isn't sent, just its labels, its number of blocks and what members alone
  // would get. The handle is looked up at each request, so it is the author's present one.
  const describeShare = ({ code, name, ownerId, showsAuthor, pattern }: StyleShare): Json => ({
    code,
    name,
    author: showsAuthor ? book.ownerById(ownerId).handle : '',
    blocks: pattern.blocks.length,
    member_items: memberItemsOf(pattern),
    summary: { ...labelsOf(pattern), blocks: pattern.blocks.length },
  });

  const path = '/api/creator/style-share';
  return [
    get('/api/creator/templates', describeTemplates),
    post('/api/creator/templates/apply', (call) => apply(call, templateOf(call.body.id))),

    get('/api/app/v1/creator/style-preview/card', ({ query, userId }) => {
      // When both are given the code wins; an empty code falls back to the template.
      const code = query.get('code');
      const pattern = code ? shares.find(code).pattern : templateOf(query.get('template'));
      // applyPattern writes to the card it gets, including lastId, so the preview needs a deep
      // copy to leave the user's card as it is.
      const card = structuredClone(book.of(userId));
      applyPattern(
        card,
        pattern,
        readMode(query.get('mode')),
        members.isMember(userId),
        imports.addedTo(userId),
      );
      return { card: desk.describe(book.ownerById(userId), userId, card) };
    }),

    get(`${path}/state`, ({ userId }) => ({
      shares: shares.of(userId).map(({ code, name, revoked }) => ({ code, name, revoked })),
      ...imports.describe(userId),
    })),
    post(path, (call) => {
      const { userId, body } = call;
      // patternOf makes a copy, so later changes to the card don't reach the share.
      const { code } = shares.add({
        ownerId: userId,
        name: readTrimmed(body, 'name', '模板名称', 16),
        showsAuthor: readFlag(body, 'show_author'),
        pattern: patternOf(book.of(userId)),
      });
      return { code, path: `/style/${code}` };
    }),
    post(`${path}/lookup`, ({ userId, body }) => {
      // A revoked share is not found here either, not even by its owner.
      const share = shares.find(textOf(body.text));
      return { own: share.ownerId === userId, share: describeShare(share) };
    }),
    post(`${path}/apply`, (call) => apply(call, shares.find(textOf(call.body.code)).pattern)),
    post(`${path}/undo`, ({ userId, body }) => {
      // Without a usable id this passes 0, not undefined: undefined would take off the last style
      // whichever it is, while 0 matches no import, as their ids start at 1, and is refused.
      imports.undo(userId, wholeOf(body.import_id) ?? 0);
      return {};
    }),
    post(`${path}/restore-backup`, ({ userId }) => {
      // No id is passed, so a repeated request finds no backup and is refused.
      imports.undo(userId);
      return {};
    }),
    post(`${path}/restore-original`, ({ userId }) => {
      imports.restoreOriginal(userId);
      return {};
    }),
    post(`${path}/:code/revoke`, ({ params, userId }) => {
      // Searching the caller's own shares keeps users from stopping those of others; a foreign
      // code gets the same answer as an unknown one.
      const share = shares.of(userId).find(({ code }) => code === params.code);
      if (!share) throw notFound('这个分享码不存在。');
      // The list from shares.of is new but holds the stored objects, so setting the flag here
      // changes the stored share.
      share.revoked = true;
      return {};
    }),
  ];
}
