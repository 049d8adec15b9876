/*
 * Walks through the app with `NavigationState` and checks where back leads, which screens survive
 * and how often the web page loads. `startAt` builds a fake web history that reports each page to
 * the navigation at once, as the real page would later, and starts at the given path. Tests then
 * open paths or load pages directly, which stands for a link followed inside the web page. Screens
 * are compared by identity, because the same path may be drawn anew.
 */
import { expect, test, vi } from 'vitest';
import { TestPhone } from '../../platform/test-dependencies.ts';
import { nativeRootForLink } from './native-routes.ts';
import { NavigationState } from './navigation-state.ts';

/** A phone on which the tools and the ledger are native; everything else is the service's page. */
function startAt(path: string) {
  const phone = new TestPhone();
  const pages: string[] = [];
  let loads = 0;
  const lastBacks: boolean[] = [];
  // `navigation` is declared further down, so no page may load while it is still being
  // constructed.
  const show = () => navigation.pageShown(pages.at(-1)!);
  const web = {
    get position() {
      return pages.length - 1;
    },
    load(next: string) {
      loads++;
      pages.push(next);
      show();
    },
    goBack() {
      pages.pop();
      show();
    },
    returnTo(position: number) {
      const isThere = position < pages.length;
      // Cutting the list drops the later pages, so the position is again the one asked for:
      // returning to 1 among four pages leaves two.
      if (isThere) pages.length = position + 1;
      if (isThere) show();
      return isThere;
    },
  };
  // With only these areas on, `/`, `/ranking` and `/manual` are web pages, and
  // `/mini-apps/shooting-tools` is not taken over by the photo calendar.
  const features = { isOn: (area: string) => /^(miniapps|bookings)$/.test(area), has: () => true };
  const navigation: NavigationState = new NavigationState({
    web,
    routes: {
      rootFor: (link) => nativeRootForLink(link, features),
      pageFor: () => undefined,
      openPage: () => {},
    },
    clock: phone.deps.clock,
    slots: () => [],
    onLastBack: (isSecond) => lastBacks.push(isSecond),
  });
  navigation.start(path);
  /** Presses back as often as there are places to expect. */
  const backTo = (...places: string[]) => {
    for (const place of places) {
      navigation.back();
      expect(navigation.route.value).toBe(place);
    }
  };
  // The count is handed out as a function because a plain number would stay at its value from this
  // moment.
  return { phone, navigation, web, lastBacks, backTo, loadCount: () => loads };
}

const ledger = '/mini-apps/bookings';

test('back leads through native screens and web pages in the order in which they were opened', () => {
  const { navigation, web, backTo, lastBacks, loadCount } = startAt('/');
  web.load('/works/1');
  navigation.open('/mini-apps');
  navigation.open('/manual');
  web.load('/manual/2');
  navigation.open(`${ledger}/tasks`);
  const loads = loadCount();
  backTo('/manual/2', '/manual', '/mini-apps', '/works/1', '/');
  // Web pages on the way back come from the page's own history, by `goBack` within a stay and
  // `returnTo` after a native screen, so nothing loads again.
  expect(loadCount()).toBe(loads);
  navigation.back();
  expect(lastBacks).toEqual([false]);
});

test('back leads through each web page that the app has opened', () => {
  const { navigation, backTo } = startAt('/mini-apps');
  // Only the first of these leaves a native screen and adds a place to the history; the other two
  // are steps that the web page's own history takes back.
  for (const path of ['/', '/ranking', '/manual']) navigation.open(path);
  backTo('/ranking', '/', '/mini-apps');
});

test('the web page leaves the phone to a native first screen, unless somebody wants it', () => {
  // The fake timers must be in place before `startAt`, since `start` already plans the delayed
  // load.
  vi.useFakeTimers();
  const { loadCount } = startAt('/mini-apps');
  expect(loadCount()).toBe(0);
  vi.advanceTimersByTime(5000);
  expect(loadCount()).toBe(1);
  const other = startAt('/mini-apps');
  other.navigation.showWeb();
  vi.advanceTimersByTime(5000);
  // The web page keeps the path of the screen that covered it, and the planned load does not come
  // on top of the one that `showWeb` caused.
  expect([other.loadCount(), other.navigation.route.value]).toEqual([1, '/mini-apps']);
  vi.useRealTimers();
});

test('at the end back asks once more, and again after two seconds', () => {
  const { navigation, phone, lastBacks } = startAt('/mini-apps');
  // Each wait counts from the press before it: 1999 ms later is still a second press, 2000 ms
  // later is a first one again.
  for (const wait of [0, 1999, 2000]) {
    phone.advance(wait);
    navigation.back();
  }
  expect(lastBacks).toEqual([false, true, false]);
});

test('a link into the ledger leads up through it, and out to where the user came from', () => {
  const { navigation, backTo, lastBacks } = startAt('/');
  navigation.open(`${ledger}/events/7`);
  // `/` is not in the tools section, so back first goes up to `events` and leaves the history
  // alone. Above `events` lies `/mini-apps`, outside the section, so now the remembered `/` is
  // used.
  backTo(`${ledger}/events`, '/');
  navigation.back();
  expect(lastBacks).toEqual([false]);
  // Without any history each step is the parent path.
  const fromOutside = startAt(`${ledger}/events/7/edit`);
  fromOutside.backTo(`${ledger}/events/7`, `${ledger}/events`, '/mini-apps');
});

test('turning to a kind of screen that lies below comes back to it', () => {
  const { navigation, backTo } = startAt('/mini-apps');
  navigation.open(`${ledger}/events/7`);
  const event = navigation.shown.value;
  // `returns` compares the kind of screen, not the path, so event 7 stays although event 8 was
  // asked for. The tools below are another kind and open as usual.
  navigation.open(`${ledger}/events/8`, { returns: true });
  expect(navigation.shown.value).toBe(event);
  navigation.open('/mini-apps/shooting-tools', { returns: true });
  backTo(`${ledger}/events/7`);
});

test('going back finds screens and pages as they were left; opening them anew starts afresh', () => {
  const { navigation, backTo, loadCount } = startAt('/mini-apps');
  const list = navigation.shown.value;
  navigation.open(`${ledger}/tasks`);
  navigation.openWeb('/mini-apps/shoot-plans/1');
  const loads = loadCount();
  navigation.open(ledger);
  backTo('/mini-apps/shoot-plans/1');
  expect(loadCount()).toBe(loads);
  backTo(`${ledger}/tasks`, '/mini-apps');
  expect(navigation.shown.value).toBe(list);
  // Back drops each screen that it leaves, so only the first one is still drawn.
  expect(navigation.screens.value).toEqual([list]);
  navigation.open('/mini-apps');
  expect(navigation.shown.value).not.toBe(list);
});

test('after a long walk the screen that it began on is still there', () => {
  const { navigation, backTo } = startAt('/mini-apps');
  const first = navigation.shown.value;
  const places = ['tasks', 'events', 'events/7', 'money', 'prices', 'archived'].map(
    (at) => `${ledger}/${at}`,
  );
  for (const place of places) navigation.open(place);
  const kept = navigation.screens.value.map(({ path }) => path);
  // Of the seven screens the first and the latest four stay drawn. `tasks` and `events` are gone,
  // but their places remain in the history, so back still passes through them.
  expect(kept).toEqual(['/mini-apps', ...places.slice(-4)]);
  backTo(...places.slice(0, -1).reverse(), '/mini-apps');
  expect(navigation.shown.value).toBe(first);
});

test('a screen with unsaved work is the same again, however it was left', () => {
  const { navigation } = startAt('/mini-apps');
  navigation.open('/mini-apps/publish');
  const editor = navigation.shown.value!;
  let hasWork = true;
  editor.unsavedWork.push(() => hasWork);
  for (const at of ['tasks', 'events', 'money', 'prices', 'archived', 'events/7']) {
    navigation.open(`${ledger}/${at}`);
  }
  // This path differs from the one the editor was opened with, but both belong to `publish`, so
  // the unsaved work is found again.
  navigation.open('/mini-apps/publish/edit');
  expect(navigation.shown.value).toBe(editor);
  navigation.open(`${ledger}/tasks`);
  navigation.open('/mini-apps', { replace: true });
  navigation.open('/mini-apps/publish');
  expect(navigation.shown.value).toBe(editor);
  // This time the editor itself is the screen being replaced, and `keepsWork` is what lets it
  // survive.
  navigation.open('/mini-apps', { replace: true, keepsWork: true });
  navigation.open('/mini-apps/publish');
  expect(navigation.shown.value).toBe(editor);
  // The callback reads the variable afresh, so the next opening sees that nothing is unsaved and
  // draws a new editor.
  hasWork = false;
  navigation.open('/mini-apps/publish');
  expect(navigation.shown.value).not.toBe(editor);
});

test('a form that is done with is not come back to', () => {
  const { navigation, backTo } = startAt('/mini-apps');
  navigation.open(`${ledger}/events`);
  navigation.open(`${ledger}/events/7`);
  const event = navigation.shown.value;
  navigation.open(`${ledger}/events/7/edit`);
  // Event 7 is already in the history, so replacing the form goes back to it. Event 8 below is
  // not, so it takes the place of its form instead.
  navigation.open(`${ledger}/events/7`, { replace: true });
  expect(navigation.shown.value).toBe(event);
  navigation.open(`${ledger}/events/new`);
  navigation.open(`${ledger}/events/8`, { replace: true });
  const late = navigation.shown.value!;
  navigation.open(`${ledger}/tasks`);
  // Event 8 is hidden under the tasks by now; forgetting it also removes its place, and back goes
  // on to event 7.
  navigation.forget(late);
  backTo(`${ledger}/events/7`, `${ledger}/events`, '/mini-apps');
});

test('what a screen has open closes first, and only that of the shown one', () => {
  const { navigation, backTo } = startAt('/mini-apps');
  navigation.open(ledger);
  let isOpen = true;
  // A handler answers true when it has closed something, which ends that press of back. On the
  // second press it has nothing open and would let back go on.
  navigation.shown.value!.backHandlers.push(() => {
    const wasOpen = isOpen;
    isOpen = false;
    return wasOpen;
  });
  backTo(ledger);
  isOpen = true;
  navigation.open(`${ledger}/tasks`);
  backTo(ledger);
  expect(isOpen).toBe(true);
});

test('after a sign-in the web page loads again, and hidden screens are gone', () => {
  const { navigation, backTo, loadCount } = startAt('/ranking');
  navigation.open('/mini-apps');
  navigation.open(ledger);
  const [shown, loads] = [navigation.shown.value, loadCount()];
  navigation.changeUser({ redraws: false });
  expect([navigation.screens.value, loadCount()]).toEqual([[shown], loads + 1]);
  navigation.changeUser({ redraws: true });
  expect(navigation.shown.value).not.toBe(shown);
  backTo('/mini-apps', '/ranking');
  // Both changes of user reload the page once. The third load comes from the way back, as the
  // remembered `/ranking` was marked as lost.
  expect(loadCount()).toBe(loads + 3);
});

test('a link in the web page opens the ledger, and stays in the page under a native screen', () => {
  const { navigation } = startAt('/');
  expect([navigation.takeLink('/ranking'), navigation.takeLink(ledger)]).toEqual([false, true]);
  // Under a native screen only native pages take links, so the same kind of link that opened the
  // ledger now stays in the page.
  expect([navigation.route.value, navigation.takeLink(`${ledger}/tasks`)]).toEqual([ledger, false]);
});

test('a page that only led on to the notifications is passed over on the way back', () => {
  const { navigation, web, phone, backTo } = startAt('/');
  // With no wait `/` merely led on to the notifications and back skips it; after 3000 ms it counts
  // as a place of its own.
  for (const [wait, ...places] of [
    [0, '/mini-apps'],
    [3000, '/', '/mini-apps'],
  ] as const) {
    navigation.open('/');
    navigation.open('/mini-apps');
    navigation.showWeb();
    phone.advance(wait);
    web.load('/notifications');
    backTo(...places);
  }
});

test('a page that came only after it had been covered is the one that back shows', () => {
  const { navigation, web, backTo, loadCount } = startAt('/plan/1');
  const load = web.load.bind(web);
  // Requests now go unanswered, like a slow page. Back asks for `/`, which is covered by a native
  // screen before it arrives.
  web.load = () => {};
  navigation.back();
  navigation.open('/mini-apps');
  load('/');
  backTo('/');
  // Position 1 is the late page, and the second load was its arrival: back did not ask for it a
  // third time.
  expect([web.position, loadCount()]).toEqual([1, 2]);
});
