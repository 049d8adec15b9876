/*
 * Turns links and button names into what the app draws, and opens it. A link's root picks an entry
 * in the table of screens, which the shell draws in place; other links pick an entry in the table
 * of pages, which are pushed as layers and get a function to close themselves. The functions made
 * from the controller join both tables with what the service has switched on, so navigation learns
 * of a target only through them. They also share two sets that remember which pages are open,
 * filled before a page is pushed and emptied once it has closed.
 */
import type { ComponentChildren, ComponentType } from 'preact';
import { accountPageForLink } from '../account/account-pages.tsx';
import { LinkedArtwork } from '../artwork/linked-artwork.tsx';
import { ArtworkDetail } from '../artwork/open-artwork.ts';
import { HomePage } from '../feed/home/home-page.tsx';
import { whenIdle } from '../platform/idle-time.ts';
import type { LayerOptions } from '../ui/layers/layer-stack.ts';
import { pushPage } from '../ui/layers/layers.tsx';
import { lazyView } from '../ui/pages/lazy-view.tsx';
import { jsonIntOrNull } from '../values/json.ts';
import type { ActionName, ActionPage } from './actions/shell-actions.tsx';
import type { AppController } from './app-controller.ts';
import type { AppShellState } from './app-shell-state.ts';
import type { NavLayoutState } from './more/nav-layout-state.ts';
import type { NativeScreen } from './navigation/drawn-screens.ts';
import { parseRouteLink, type RouteLink } from './navigation/links.ts';
import {
  artworkIdOf,
  isForUsers,
  type NativePage,
  type NativeRoot,
  nativePageForLink,
  nativeRootForLink,
} from './navigation/native-routes.ts';
import type { RouteTable } from './navigation/navigation-state.ts';

// The one place that names the screens of the areas. All but the home page are loaded when they are first opened.
// What has no entry here does not exist for the app, whatever the service switches on: its web page shows instead.

type DrawScreen = (link: RouteLink, shell: AppShellState, screen: NativeScreen) => ComponentChildren;
/**
 * A page gets the function that closes its layer. A screen has none, but gets the shell and its
 * own record instead, as it may need their state.
 */
type DrawPage = (link: RouteLink, close: () => void) => ComponentChildren;

/** A screen that is loaded on its first opening, with what it reads from its link. */
function screen<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  propsOf: (...drawn: Parameters<DrawScreen>) => Props,
): DrawScreen {
  // Made once for each entry and not in the function below: a new component type at every draw
  // would make Preact unmount the old view and lose its state.
  const View = lazyView(load);
  // The link is read anew at each draw, so a changed link reaches the mounted view as changed
  // props.
  return (...drawn) => <View {...propsOf(...drawn)} />;
}

/**
 * For screens that take nothing from their link.
 */
const none = () => ({});
/** The whole number in that place of the path; nothing for "new". */
const numberAt = ({ segments }: RouteLink, place: number) => jsonIntOrNull(segments[place]);
/**
 * A missing name gives undefined, which suits optional props, where `get` would give null. A name
 * without a value, as in "?tab=", stays an empty text.
 */
const queryText = ({ query }: RouteLink, name: string) => query.get(name) ?? undefined;

/**
 * Has a name of its own, unlike the views made by `screen`, because `loadAhead` has to reach it as
 * well as the table.
 */
const MorePage = lazyView(() => import('./more/more-page.tsx').then((module) => module.MorePage));

const BatchUploadScreen = lazyView(() =>
  import('../upload/screen/batch-upload-screen.tsx').then((module) => module.BatchUploadScreen),
);

/**
 * The loader does more than pick the component: it also starts the reader as soon as the module is
 * there.
 */
const PhotoToolsScreen = lazyView(async () => {
  const { loadReader, PhotoToolsScreen: View } = await import('../tools/screen/photo-tools-screen.tsx');
  // Not awaited, so the view can show before the reader has finished loading.
  void loadReader();
  return View;
});

const PhotoCalendarPage = lazyView(() =>
  import('../tools/photo-calendar/photo-calendar-page.tsx').then((module) => module.PhotoCalendarPage),
);

/**
 * Places in a path count from 0, the first name: an event at place 3 is the 12 of a path like
 * "/a/b/c/12". Where a screen cannot do without a number, a missing one becomes 0; the forms for
 * events and orders pass null on, as they also serve a new entry. For the profile,
 * "/profile?tab=x" takes the tab from the query, while any other first name is itself the tab.
 */
const screens: Partial<Record<NativeRoot, DrawScreen>> = {
  home: (_link, { navLayout }) => <HomePage tools={navLayout.homeTools} />,
  search: screen(
    () => import('../feed/search/example-gallery-screen.tsx').then((module) => module.ExampleGalleryScreen),
    ({ query }, shell, drawn) => ({ query, searchBar: shell.searchBarOf(drawn) }),
  ),
  articles: screen(
    () => import('../feed/articles/article-list-screen.tsx').then((module) => module.ArticleListScreen),
    none,
  ),
  article: screen(
    () => import('../feed/articles/article-reader-screen.tsx').then((module) => module.ArticleReaderScreen),
    (link) => ({ articleId: numberAt(link, 1) ?? 0 }),
  ),
  following: screen(
    () => import('../feed/following/following-feed-screen.tsx').then((module) => module.FollowingFeedScreen),
    none,
  ),
  ranking: screen(
    () => import('../feed/ranking/ranking-screen.tsx').then((module) => module.RankingScreen),
    none,
  ),
  profile: screen(
    () => import('../feed/profile/profile-page.tsx').then((module) => module.ProfilePage),
    (link, { actions }) => ({
      userId: numberAt(link, 1),
      tab: link.segments[0] === 'profile' ? queryText(link, 'tab') : link.segments[0],
      // The scan is started and not waited for; what comes of it is up to the shell's actions.
      onScan: () => void actions.scan(),
    }),
  ),
  library: screen(
    () => import('../feed/library/private-library-screen.tsx').then((module) => module.PrivateLibraryScreen),
    none,
  ),
  miniApps: (_link, { navLayout }) => <MorePage navLayout={navLayout} />,
  bookingCalendar: screen(
    () => import('../bookings/calendar/calendar-page.tsx').then((module) => module.BookingCalendarPage),
    (link) => ({ date: queryText(link, 'date'), view: queryText(link, 'view') }),
  ),
  bookingTasks: screen(
    () => import('../bookings/tasks/tasks-page.tsx').then((module) => module.TasksPage),
    none,
  ),
  bookings: screen(
    () => import('../bookings/events/home-page.tsx').then((module) => module.BookingsHomePage),
    none,
  ),
  bookingsArchived: screen(
    () => import('../bookings/events/archived-page.tsx').then((module) => module.ArchivedEventsPage),
    none,
  ),
  bookingEvent: screen(
    () => import('../bookings/events/event-page.tsx').then((module) => module.BookingEventPage),
    (link) => ({ eventId: numberAt(link, 3) ?? 0 }),
  ),
  bookingEventForm: screen(
    () => import('../bookings/events/event-editor-page.tsx').then((module) => module.EventEditorPage),
    (link) => ({ eventId: numberAt(link, 3), date: queryText(link, 'date') }),
  ),
  bookingOrder: screen(
    () => import('../bookings/orders/order-editor-page.tsx').then((module) => module.BookingEditorPage),
    (link) => ({
      bookingId: numberAt(link, 2),
      eventId: jsonIntOrNull(link.query.get('event')),
      date: queryText(link, 'date'),
      start: queryText(link, 'start'),
    }),
  ),
  bookingPrices: screen(
    () => import('../bookings/orders/presets-page.tsx').then((module) => module.PricePresetsPage),
    none,
  ),
  bookingMoney: screen(
    () => import('../bookings/money/money-page.tsx').then((module) => module.BookingMoneyPage),
    none,
  ),
  availability: screen(
    () => import('../bookings/availability/availability-page.tsx').then((module) => module.AvailabilityPage),
    none,
  ),
  queues: screen(
    () =>
      import('../queues/list/reference-queue-list-screen.tsx').then(
        (module) => module.ReferenceQueueListScreen,
      ),
    none,
  ),
  queue: screen(
    () =>
      import('../queues/detail/reference-queue-detail-screen.tsx').then(
        (module) => module.ReferenceQueueDetailScreen,
      ),
    (link) => ({ queueId: numberAt(link, 2) ?? 0 }),
  ),
  queuePicker: screen(
    () =>
      import('../queues/picker/reference-picker-screen.tsx').then((module) => module.ReferencePickerScreen),
    (link) => ({
      queueId: numberAt(link, 2) ?? 0,
      source: link.segments[4],
      type: queryText(link, 'reference_type'),
    }),
  ),
  planShare: screen(
    () => import('../queues/plan-share/shared-plan-screen.tsx').then((module) => module.SharedPlanScreen),
    (link) => ({ token: link.segments[1] ?? '' }),
  ),
  plan: screen(
    () => import('../queues/plan/shoot-plan-editor.tsx').then((module) => module.ShootPlanEditor),
    (link) => ({ queueId: numberAt(link, 2) ?? 0 }),
  ),
  // The part after "#" chooses the tab to begin with.
  shootingTools: ({ fragment }) => <PhotoToolsScreen initialTab={fragment} />,
  photoCalendar: ({ query, fragment }) => <PhotoCalendarPage query={query} initialTab={fragment} />,
  publish: screen(
    () =>
      import('../editor/publish/publish-assistant-page.tsx').then((module) => module.PublishAssistantPage),
    none,
  ),
  billing: screen(
    () => import('../billing/billing-screen.tsx').then((module) => module.BillingScreen),
    ({ path, fragment }) => ({ path, opensCheckout: fragment === 'checkout' }),
  ),
  moderation: screen(
    () => import('../account/appeals/moderation-page.tsx').then((module) => module.ModerationPage),
    none,
  ),
};

const CreatorCardPage = lazyView(() =>
  import('../card/view/card-page.tsx').then((module) => module.CreatorCardPage),
);

const AlertListPage = lazyView(() =>
  import('../tools/photo-alerts/alert-list-page.tsx').then((module) => module.AlertListPage),
);
const AlertDetailPage = lazyView(() =>
  import('../tools/photo-alerts/alert-detail-page.tsx').then((module) => module.AlertDetailPage),
);
const SubscriptionEditorPage = lazyView(() =>
  import('../tools/photo-alerts/subscription-editor-page.tsx').then(
    (module) => module.SubscriptionEditorPage,
  ),
);

/** "/u/" with the owner's name, or "/c/" with the card's code. */
function cardOf({ segments: [kind, text = ''], query }: RouteLink) {
  // The segment is still percent-encoded: "an%20na" after "u" gives the user name "an na" and
  // leaves the code empty. After "c" the same text would be the code instead.
  const name = decodeURIComponent(text);
  const from = query.get('f');
  // Whatever else the link says, or if it says nothing, counts as "site", so the page meets only
  // these three values.
  const source = from === 'qr' || from === 'direct' ? from : 'site';
  // Without `as const` the source would widen to any string.
  return { username: kind === 'u' ? name : '', code: kind === 'c' ? name : '', source } as const;
}

const CardEditorScreen = lazyView(() =>
  import('../card/editor/card-editor-screen.tsx').then((module) => module.CardEditorScreen),
);

/** "/style/" with the code of a shared style, or the editor with one to look at. */
const styleCodeOf = ({ segments: [kind, code = ''], query }: RouteLink) =>
  kind === 'style' ? decodeURIComponent(code) : (query.get('style') ?? '');

const CardHomeScreen = lazyView(() =>
  import('../card/home/card-home-screen.tsx').then((module) => module.CardHomeScreen),
);

/** Pages that links open over the shell. */
const pages: Partial<Record<Exclude<NativePage, 'account'>, DrawPage>> = {
  artwork: (link, close) => <LinkedArtwork imageId={artworkIdOf(link) ?? ''} onClose={close} />,
  card: (link, close) => <CreatorCardPage address={cardOf(link)} onClose={close} />,
  cardHome: (_link, close) => <CardHomeScreen onClose={close} />,
  cardStyle: (link, close) => <CardEditorScreen styleCode={styleCodeOf(link)} onClose={close} />,
  photoAlerts: (_link, close) => <AlertListPage onClose={close} />,
  photoAlertSubscriptions: (_link, close) => <SubscriptionEditorPage onClose={close} />,
  // The id is the fourth part of the path; a link without a number there gives 0.
  photoAlert: (link, close) => <AlertDetailPage id={numberAt(link, 3) ?? 0} onClose={close} />,
};

const SettingsActionPage = lazyView(() =>
  import('./actions/settings-action-page.tsx').then((module) => module.SettingsActionPage),
);
const NotificationsScreen = lazyView(() =>
  import('../feed/notifications/notifications-screen.tsx').then((module) => module.NotificationsScreen),
);

const QrScannerScreen = lazyView(() =>
  import('../tools/scanner/qr-scanner-screen.tsx').then((module) => module.QrScannerScreen),
);

/** Loads ahead the code of what the first taps open, and of the tools that people use without a network. */
export async function loadAhead(): Promise<void> {
  // The order is the order of loading: what the first taps open comes before the tools.
  const first = [MorePage, NotificationsScreen, SettingsActionPage, ArtworkDetail];
  // One view at a time, each in an idle moment of its own, so that loading does not compete with
  // the user's taps. `preload` is handed over without its view, so it must not depend on `this`.
  for (const view of [...first, PhotoCalendarPage, PhotoToolsScreen]) await whenIdle().then(view.preload);
}

/**
 * A root without an entry draws nothing. Both the shell and the pages of `ScreenPages` can draw
 * through here, as all that a screen needs comes in as arguments.
 */
export const drawNativeScreen = (screen: NativeScreen, shell: AppShellState): ComponentChildren =>
  screens[screen.root]?.(parseRouteLink(screen.path), shell, screen);

/**
 * The sets of open pages belong to the table that is returned. Two tables would not know of each
 * other's pages, so the app should share one.
 */
export function createRouteTable(controller: AppController, navLayout: NavLayoutState) {
  /** Pages of the shell's own buttons. */
  const actionPages: Partial<Record<ActionName, ActionPage>> = {
    // The scanner does not navigate by itself: it closes with the path it has found, and whoever
    // opened it goes on from there.
    scan: (close) => <QrScannerScreen onRoute={(path) => close({ path })} />,
    upload: (close) => <BatchUploadScreen onClose={close} />,
    notifications: (close) => <NotificationsScreen onClose={close} />,
    // A button opens the settings without a link, and then no section is chosen.
    settings: (close, link) => (
      <SettingsActionPage
        controller={controller}
        navLayout={navLayout}
        section={link && queryText(link, 'section')}
        onClose={close}
      />
    ),
  };
  // Two separate questions: whether the service has switched an area on, and whether the app has
  // anything to draw for it.
  const features = {
    isOn: (area: string) => controller.isNativeFeatureOn(area),
    // The account's pages are in neither table, so this says false for "account"; `pageFor` looks
    // for them separately.
    has: (name: NativeRoot | NativePage) => name in screens || name in pages,
  };
  /** Each of the account's pages is there once, however often something asks for it. */
  const openAccountPages = new Set<string>();
  // Goes by the path and not by the whole text, so links that differ only in their query count as
  // the same page. A second request while it is open does nothing, and its options are dropped.
  const openAccountPage = async ({ text, path }: RouteLink, options?: LayerOptions) => {
    const page = accountPageForLink(controller, text);
    if (!page || openAccountPages.has(path)) return;
    // Noted before the wait, with nothing awaited since the check, so a second call cannot slip in
    // between.
    openAccountPages.add(path);
    await pushPage(page, options);
    // The push is over when the page has closed; from then on the path can open again.
    openAccountPages.delete(path);
  };
  // Whole texts of links, so the same path with another query is another page. `openLinkedPage`
  // only keeps this record and does not refuse a link that is in it: a caller that wants it once
  // asks `isOpen` first.
  const openLinks = new Set<string>();
  const openLinkedPage = async (
    page: Exclude<NativePage, 'account'>,
    link: RouteLink,
    options?: LayerOptions,
  ) => {
    openLinks.add(link.text);
    // The entry is looked up when the layer draws; a page without one would leave the layer empty.
    await pushPage((close) => pages[page]?.(link, close), options);
    openLinks.delete(link.text);
  };
  return {
    rootFor: (link) => nativeRootForLink(link, features),
    isForUsers: (link: RouteLink) => isForUsers(link, features),
    // The account is asked first, as its pages depend on the controller and not on the tables. The
    // page found here serves only as a yes; `openAccountPage` looks it up again.
    pageFor: (link) =>
      accountPageForLink(controller, link.text) ? 'account' : nativePageForLink(link, features),
    // Returns at once, without waiting for the page to close.
    openPage(page, link, options?: LayerOptions) {
      if (page === 'account') void openAccountPage(link, options);
      else void openLinkedPage(page, link, options);
    },
    isOpen: ({ text }: RouteLink) => openLinks.has(text),
    openAccountPage,
    // Scanning is there whatever the service says. Any other action needs the feature of the same
    // name: with "upload" switched off the answer is undefined, although the page has an entry.
    actionPageFor: (name: ActionName) =>
      name === 'scan' || controller.isNativeFeatureOn(name) ? actionPages[name] : undefined,
  } satisfies RouteTable & {
    /**
     * `satisfies` would reject members that `RouteTable` does not name. Listing them as unknown
     * lets them through, while callers still see their exact types.
     */
    actionPageFor: unknown;
    isForUsers: unknown;
    isOpen: unknown;
    openAccountPage: unknown;
  };
}
