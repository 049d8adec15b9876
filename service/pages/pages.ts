import { AccountDesk } from '../accounts/desk.ts';
import type { CreateArea } from '../core/area.ts';
import { nothingToForget } from '../core/leavers.ts';
import { accountPages } from './account-pages.ts';
import { articlePages } from './article-pages.ts';
import { billingPages } from './billing-pages.ts';
import { cardPages } from './card-pages.ts';
import { documentPages } from './document-pages.ts';
import { feedPages } from './feed-pages.ts';
import { noticePages } from './notice-pages.ts';
import { paymentPages } from './payment-pages.ts';
import { queuePages } from './queue-pages.ts';
import { sessionPages } from './session-pages.ts';
import { toolPages } from './tool-pages.ts';

/** The web pages behind the app's screens. The last route takes every other path: keep this area last. */
export const createPages: CreateArea = (context) => {
  const desk = new AccountDesk(context);
  return {
    forget: nothingToForget,
    // Its pages hand pictures and links over to the app.
    switches: { native_viewer: true },
    routes: [
      ...sessionPages(desk),
      ...feedPages(desk),
      ...articlePages(desk),
      ...cardPages(desk),
      ...accountPages(desk),
      ...billingPages(desk),
      ...paymentPages(desk),
      ...noticePages(desk),
      ...documentPages(),
      ...queuePages(desk),
      ...toolPages(),
    ],
  };
};
