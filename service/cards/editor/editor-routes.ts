/*
 * Gathers the routes with which creators edit their own cards and puts one size limit over them.
 * It defines the page and home routes itself and takes the others from their own modules, all of
 * which share the desk.
 */
import { badRequest, get, type Handler, post, type Route } from '../../core/area.ts';
import type { CardDesk } from '../shown-card.ts';
import { styleRoutes } from '../styles/style-routes.ts';
import { blockPictureRoutes } from './block-picture-routes.ts';
import { blockRoutes } from './block-routes.ts';
import { describeEditor } from './editor-page.ts';
import { lookRoutes } from './look-routes.ts';
import { savePage } from './save-page.ts';
import { Uploads } from './uploads.ts';
import { versionRoutes } from './version-routes.ts';

/** In characters of the card's JSON; a full card has some fifty thousand. */
const largestCard = 1_000_000;

/** What creators do with their own cards. */
export function editorRoutes(desk: CardDesk): Route[] {
  const { book, members } = desk;
  // One instance serves both the look routes and the block picture routes.
  const uploads = new Uploads(desk.context, desk.files);
  /** Refuses changes that would make the card too large to load. */
  const withLimit = (route: Route): Route => {
    // Reading and deleting pass unchecked, so a card at the limit can still be opened and made
    // smaller.
    if (route.method !== 'POST') return route;
    const handler: Handler = (call) => {
      // The saved card and the incoming body are measured together before the handler runs. A card
      // of 990,000 characters with a body of 20,000 is refused and stays as it was.
      const size = JSON.stringify([book.of(call.userId), call.body]).length;
      if (size > largestCard) throw badRequest('卡片内容太多了，请先删掉一些。');
      return route.handler(call);
    };
    return { ...route, handler };
  };
  const routes: Route[] = [
    get('/api/creator/page', ({ userId }) => describeEditor(desk, userId)),
    post('/api/creator/page', ({ userId, body }) => {
      const checkWork = (id: string) => desk.ownWork(id, userId);
      return savePage(book.of(userId), body, members.isMember(userId), checkWork);
    }),
    get('/api/app/v1/creator/home', ({ userId }) => {
      const owner = book.ownerById(userId);
      const { short_url: url, layout } = desk.describe(owner, userId);
      return { home: { url, username: owner.handle, visibility: book.of(userId).page.visibility, layout } };
    }),
    ...lookRoutes(desk, uploads),
    ...styleRoutes(desk),
    ...versionRoutes(desk),
    ...blockPictureRoutes(desk, uploads),
    ...blockRoutes(desk),
  ];
  // The wrapping comes last so that routes spread in from other modules are limited as well.
  return routes.map(withLimit);
}
