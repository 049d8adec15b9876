/*
 * Puts together the main view: the top bar, the web page with native screens over it, the bottom
 * tabs and the side drawer. `MainScreen` creates one `AppShellState` and hands it to the parts,
 * which read its signals while they render and send taps back into it. The web page and the
 * screens in `navigation.screens` stay mounted together; those not shown are made inert. If no
 * native screen is shown, the web page is.
 */
import type { ComponentChildren } from 'preact';
import { useEffect, useMemo, useRef, useState } from 'preact/hooks';
import { AppScopeContext, useAppScope } from '../app-scope.ts';
import { parseVipBarInfo } from '../billing/vip-bar.ts';
import { whenIdle } from '../platform/idle-time.ts';
import { useScreenState } from '../state/use-screen-state.ts';
import { ScreenBackContext, ScreenContext, useIsInFront } from '../ui/layers/layers.tsx';
import { useOwnFocus } from '../ui/layers/own-focus.ts';
import { SideDrawer } from '../ui/layers/side-drawer.tsx';
import { FeatureTopBar } from '../ui/pages/page-frames.tsx';
import { useChangeUnderFinger } from '../ui/touch/ignore-taps.ts';
import { showScanMenu } from './actions/scan-menu.tsx';
import type { AppController } from './app-controller.ts';
import { AppShellState } from './app-shell-state.ts';
import { AppTopBar } from './bars/app-top-bar.tsx';
import { BottomTabBar } from './bars/bottom-tab-bar.tsx';
import { AccountDrawer } from './drawer/account-drawer.tsx';
import css from './main-screen.module.css';
import type { NativeScreen } from './navigation/drawn-screens.ts';
import { normalizedRoutePath } from './navigation/links.ts';
import { isMainTabPath, mainTabForPath, mainTabs } from './navigation/main-tabs.ts';
import { isMiniAppsSectionPath, sectionTitleForPath } from './navigation/section-paths.ts';
import type { ShellWebPage } from './navigation/shell-web-page.ts';
import { drawNativeScreen, loadAhead } from './route-table.tsx';
import { scopeOfScreen } from './screen-scope.ts';
import { useOrdersLeftOver } from './startup/orders-left-over.ts';
import { ShellPage } from './web/shell-page.ts';
import { WebPageFrame } from './web/web-page-frame.tsx';

interface MainScreenProps {
  readonly controller: AppController;
  /** False while the app still starts: the screen is drawn, but hidden. */
  readonly isSeen: boolean;
}

/** The app itself: its bars, and between them a native screen or the service's page. */
export function MainScreen({ controller, isSeen }: MainScreenProps) {
  // `start` runs before the shell is returned, so everything below reads from a shell that has
  // been started.
  const shell = useScreenState(() => {
    const shell = new AppShellState(controller, (owner) => new ShellPage(controller, owner));
    shell.start();
    return shell;
  });
  // Loading ahead waits for `turn.coming`, and is left out if that resolves to false.
  useEffect(() => {
    void controller.api.turn.coming.then((comes) => (comes ? loadAhead() : undefined));
  }, [controller]);
  useOrdersLeftOver();
  const { navigation, web } = shell;
  const route = navigation.route.value;
  // `undefined` means that no native screen covers the web page.
  const shown = navigation.shown.value;
  // The first screen is there when the splash goes, and doesn't move in.
  const [first] = useState(shown);
  // In this section the top bar is a plain title with a way back, the bottom bar is left out and
  // the drawer is locked.
  const isInSection = isMiniAppsSectionPath(route);
  // An open drawer makes the whole frame inert, bars included. The drawer itself is drawn outside
  // the frame and so stays usable.
  const isDrawerOpen = shell.isDrawerOpen.value;
  useChangeUnderFinger(shown);
  return (
    <div class={css.shell} data-testid="main-shell" inert={!isSeen}>
      <div class={css.frame} inert={isDrawerOpen}>
        <TopBar shell={shell} />
        <main class={`${css.body} ${isInSection ? '' : css.overTabs}`}>
          <WebPlace page={web} route={route} isShown={shown === undefined} isSeen={isSeen} />
          {navigation.screens.value.map((screen) => (
            <ScreenPlace
              key={screen.id}
              screen={screen}
              isShown={screen === shown}
              isSeen={isSeen}
              enters={screen !== first}
              shell={shell}
            />
          ))}
        </main>
        {!isInSection && (
          <BottomTabBar
            route={route}
            slots={shell.slots}
            moreLabel={shell.moreLabel}
            onTab={(tab) => void shell.selectTab(tab)}
            onOpen={(path) => shell.open(path)}
          />
        )}
      </div>
      <Drawer shell={shell} isLocked={isInSection} />
    </div>
  );
}

/**
 * The order of the checks counts: first the title bar of the mini-apps section, then no bar at all
 * over the user's own profile, then the general bar. A guest at `/profile` still gets the general
 * bar, and with it the sign-in button.
 */
function TopBar({ shell }: { shell: AppShellState }) {
  const { actions, badge, controller, navigation } = shell;
  const route = navigation.route.value;
  const isGuest = controller.isGuest.value;
  if (isMiniAppsSectionPath(route))
    return <FeatureTopBar title={sectionTitleForPath(route)} onBack={shell.back} />;
  const screen = navigation.shown.value;
  // The user's own profile has its own header.
  if (screen?.root === 'profile' && !isGuest && normalizedRoutePath(route) === '/profile') return null;
  // "scan" starts the scanner, another choice opens the creator's home, and an empty result does
  // nothing.
  const scan = async () => {
    const choice = await showScanMenu();
    if (choice === 'scan') await actions.scan();
    else if (choice) shell.open('/creator/home');
  };
  return (
    <AppTopBar
      isGuest={isGuest}
      unreadCount={badge.unreadCount.value}
      search={screen?.root === 'search' ? shell.searchBarOf(screen) : undefined}
      onMenu={() => shell.setDrawerOpen(true)}
      onBack={isMainTabPath(route, shell.slots) ? undefined : shell.back}
      onScan={() => void scan()}
      onSignIn={() => void actions.signIn()}
      onNotifications={() => void actions.openNotifications()}
    />
  );
}

interface WebPlaceProps {
  readonly page: ShellWebPage;
  readonly route: string;
  readonly isShown: boolean;
  readonly isSeen: boolean;
}

/** The service's page, under all native screens. */
function WebPlace({ page, route, isShown, isSeen }: WebPlaceProps) {
  const place = useRef<HTMLElement>(null);
  useOwnFocus(place, isShown && isSeen, true);
  // The hook stands before `&&` on purpose: the other way round it would be skipped while the page
  // is covered, and hooks must run in the same order at every render.
  const isInFront = useIsInFront() && isShown;
  // Runs when the page comes to the front, also on the first render if it is there already.
  // Renders that change neither the page nor `isInFront` don't repeat it.
  useEffect(() => {
    if (isInFront) void page.catchUp();
  }, [page, isInFront]);
  const tab = mainTabForPath(route);
  // Outside the mini-apps section the name is that of the main tab for the route; a route without
  // a tab leaves the place unnamed.
  const title = isMiniAppsSectionPath(route) ? sectionTitleForPath(route) : tab && mainTabs[tab].label;
  return (
    <section ref={place} class={css.place} inert={!isShown} tabIndex={-1} aria-label={title}>
      <WebPageFrame page={page} isCovered={!isShown} />
    </section>
  );
}

interface ScreenPlaceProps {
  readonly screen: NativeScreen;
  readonly isShown: boolean;
  /**
   * Kept apart from `isShown`: while the app starts, a screen may be the shown one although the
   * user can't see it yet, and it must not count for the focus then.
   */
  readonly isSeen: boolean;
  /** It replaces another screen, and moves in. */
  readonly enters: boolean;
  readonly shell: AppShellState;
}

/** A native screen. Behind another one it stays as it is, its lists and the focus where they were. */
function ScreenPlace({ screen, isShown, isSeen, enters, shell }: ScreenPlaceProps) {
  const whole = useAppScope();
  // Kept between renders, as a new object would make everything that uses this context draw again.
  // The screen's content gets this scope in place of `whole`.
  const app = useMemo(() => scopeOfScreen(whole, screen, shell.navigation), [whole, screen, shell]);
  // The same element is handed back until the screen or the shell changes, so Preact can skip the
  // content when just `isShown` or `isSeen` differs. What has to change later must therefore be
  // read inside the components that are drawn, not in `drawNativeScreen` itself.
  const content = useMemo<ComponentChildren>(() => drawNativeScreen(screen, shell), [screen, shell]);
  const place = useRef<HTMLElement>(null);
  useOwnFocus(place, isShown && isSeen, true);
  // The section takes its accessible name from the element with this id. The id reaches the
  // content through `ScreenContext`, and `screen.id` keeps it apart from the titles of the screens
  // behind.
  const titleId = `screen-title-${screen.id}`;
  const { unsavedWork } = screen;
  // A new object appears when `isShown` changes, which is how the content learns that it has come
  // to the front or gone behind.
  const own = useMemo(
    () => ({ isInFront: isShown, titleId, unsavedWork, back: shell.back }),
    [isShown, titleId, unsavedWork, shell],
  );
  return (
    <AppScopeContext.Provider value={app}>
      <ScreenBackContext.Provider value={screen.backHandlers}>
        <ScreenContext.Provider value={own}>
          <section
            ref={place}
            class={`${css.place} ${css.screen} ${isShown ? '' : css.behind}`}
            inert={!isShown}
            tabIndex={-1}
            aria-labelledby={titleId}
          >
            <div class={`${css.content} ${enters ? css.entering : ''}`}>{content}</div>
          </section>
        </ScreenContext.Provider>
      </ScreenBackContext.Provider>
    </AppScopeContext.Provider>
  );
}

function Drawer({ shell, isLocked }: { shell: AppShellState; isLocked: boolean }) {
  const { actions, controller } = shell;
  // While `billing` has no value yet, parsing is skipped and the membership card falls back to its
  // unknown state.
  const { account, billing } = controller.accounts;
  const isOpen = shell.isDrawerOpen.value;
  // Never set back to false, so the content survives the closing of the drawer. A user who opens
  // it early doesn't wait for this either: `isOpen` alone is enough to draw the content.
  const [isFilled, setFilled] = useState(false);
  // Hidden behind the screen's edge, the drawer gets its content only after the first screen has loaded.
  useEffect(() => void controller.api.turn.coming.then(whenIdle).then(() => setFilled(true)), [controller]);
  // Makes a handler that closes the drawer first and then acts, so the drawer is told to close
  // before the next page or question is asked for. `onOpenPath` has an argument to pass on, so it
  // builds such a handler and calls it at once.
  const closing = (action: () => void) => () => {
    shell.setDrawerOpen(false);
    action();
  };
  return (
    <SideDrawer
      open={isOpen}
      onChange={(open) => shell.setDrawerOpen(open)}
      onAppear={() => setFilled(true)}
      label="菜单"
      wide
      locked={isLocked}
      testId="account-drawer"
    >
      {(isFilled || isOpen) && (
        <AccountDrawer
          isGuest={controller.isGuest.value}
          account={account.value}
          vipBar={billing.value && parseVipBarInfo(billing.value, controller.deps.clock.now())}
          onOpenPath={(path) => closing(() => shell.open(path))()}
          onSignIn={closing(() => void actions.signIn())}
          onScan={closing(() => void actions.scan())}
          onSettings={closing(() => void actions.openSettings())}
        />
      )}
    </SideDrawer>
  );
}
