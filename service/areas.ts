import { createAccounts } from './accounts/accounts.ts';
import { createArticles } from './articles/articles.ts';
import { createBilling } from './billing/billing.ts';
import { createBookings } from './bookings/bookings.ts';
import { createCards } from './cards/cards.ts';
import { createCatalog } from './catalog/catalog.ts';
import type { CreateArea } from './core/area.ts';
import { createImages } from './images.ts';
import { createNavigation } from './navigation.ts';
import { createNotifications } from './notifications/notifications.ts';
import { createPages } from './pages/pages.ts';
import { createPublish } from './publish/publish.ts';
import { createQueues } from './queues/queues.ts';
import { createShell } from './shell.ts';
import { createTools } from './tools/tools.ts';
import { createUploads } from './uploads/uploads.ts';
import { createWorks } from './works/works.ts';

/** The areas of the service; each has a folder or file of its own. */
export const areas: readonly CreateArea[] = [
  createAccounts,
  createShell,
  createNavigation,
  createNotifications,
  createCatalog,
  createImages,
  createWorks,
  createUploads,
  createQueues,
  createArticles,
  createBilling,
  createBookings,
  createCards,
  createTools,
  createPublish,
  createPages,
];
