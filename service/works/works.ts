/*
 * Wires the works area together: the desk, the library and the queue book are made once from one
 * context, and the route groups that need a desk share that one. The sweeping and forgetting calls
 * go to the same desk and library that the routes were given.
 */
import type { CreateArea } from '../core/area.ts';
import { QueueBook } from '../queues/queue-book.ts';
import { WorkDesk } from './desk.ts';
import { detailRoutes } from './details.ts';
import { diagramRoutes } from './diagrams.ts';
import { editRoutes } from './edits.ts';
import { feedRoutes } from './feed.ts';
import { homeRoutes } from './home.ts';
import { Library, libraryRoutes } from './library.ts';
import { placeRoutes } from './place-routes.ts';
import { forgetPlaces } from './places.ts';
import { profileRoutes } from './profiles.ts';
import { rankingRoutes } from './ranking.ts';
import { reactionRoutes } from './reactions.ts';
import { tagRoutes } from './tag-routes.ts';

/** Works, who made them, and who likes them. */
export const createWorks: CreateArea = (context) => {
  const desk = new WorkDesk(context);
  const library = new Library(desk);
  const queues = new QueueBook(context);
  return {
    // While a switch is off, clients show the service's web page in that place.
    switches: {
      native_home: true,
      native_search: true,
      native_detail: true,
      native_library: true,
    },
    sweep: () => library.sweep(),
    forget: (hasLeft) => {
      for (const one of [desk.works, desk.follows, library]) one.forget(hasLeft);
      // Queues of owners who stay can still name a place in their plan, so forgetPlaces gets a
      // test for that. If the only queue with place 7 belonged to a user who left, the test gives
      // false for 7; a queue of a remaining owner makes it true.
      const kept = queues.all.filter(({ ownerId }) => !hasLeft(ownerId));
      forgetPlaces(context.store, hasLeft, (id) => kept.some(({ plan }) => plan?.fields.placeId === id));
    },
    routes: [
      ...diagramRoutes,
      ...feedRoutes(desk),
      ...homeRoutes(desk),
      ...tagRoutes(desk),
      ...rankingRoutes(desk),
      ...profileRoutes(desk),
      ...libraryRoutes(desk, library),
      ...reactionRoutes(desk),
      ...detailRoutes(desk),
      ...editRoutes(desk),
      ...placeRoutes(desk),
    ],
  };
};
