/*
 * Shows the settings as one page whose content is chosen by the current view of a
 * SettingsPageState, or the home view when there is none. The state holds the stack of views, the
 * loaded records and the error text, and the views get it as their page prop to read and change.
 * Loads that are still missing are tried on opening and when the network returns, and coming back
 * from another page refreshes. The depth of the stack also drives useKeptPlace, which restores
 * scroll position and focus.
 */
import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { useBack, useReturn } from '../../ui/layers/layers.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { SettingsGroup } from '../../ui/pages/settings-rows.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import type { AppUpdates } from './app-upkeep-state.ts';
import type { SettingsResult, SettingsView } from './settings-frame-state.ts';
import css from './settings-page.module.css';
import { SettingsPageState } from './settings-page-state.ts';
import { AccountView } from './views/account-view.tsx';
import { AboutView, StorageView } from './views/app-views.tsx';
import { DisplayView, GeneralView } from './views/general-views.tsx';
import { HomeView, settingsViewTitles } from './views/home-view.tsx';
import { NotifyView } from './views/notify-view.tsx';
import { PrivacyView } from './views/privacy-view.tsx';
import { ProfileView } from './views/profile-view.tsx';
import { UploadView } from './views/upload-view.tsx';

export interface SettingsPageProps extends AppUpdates {
  readonly onClose: (result: SettingsResult) => void;
  readonly openLegalDocument: (document: 'terms' | 'privacy') => void;
  /** The view to begin with; without a known one it is the home view. */
  readonly section?: string;
  /** The shell's own settings of its navigation bar. */
  readonly navSettings: ComponentChildren;
}

/** Everything that the user can set, as one page with many views. */
export function SettingsPage(props: SettingsPageProps) {
  const app = useAppScope();
  const page = useScreenState(() => new SettingsPageState(app, props.onClose, viewOf(props.section)));
  useEffect(() => {
    // Both calls ask only for what is missing, so a network that comes and goes does not load
    // everything anew. The function returned by onNetworkBack is the cleanup that stops listening.
    page.loadMissing();
    return onNetworkBack(() => page.loadMissing());
  }, [page]);
  // On the other page the user may have done what the service asked for, such as accepting new agreements:
  // then the loads that failed work now.
  useReturn(() => void page.comeBack());
  useBack(() => {
    // On the home view goBack calls onClose itself, so there is no case here in which the back
    // press is passed on.
    page.goBack();
    return true;
  });
  const view = page.currentView.value;
  useChangeUnderFinger(view);
  const scroller = useKeptPlace(page.viewStack.value.length);
  // The key gives each view its own element, so nothing local to one view carries over into the
  // next. The scroll area around it stays, and would keep the old view's position if useKeptPlace
  // did not set it.
  return (
    <FeaturePage
      title={view ? settingsViewTitles[view] : '设置'}
      onBack={() => page.goBack()}
      backTestId="settings-back"
      quiet
      testId="settings-page"
    >
      <ScrollArea class={css.list} scrollerRef={scroller} testId="settings-list">
        <div key={view ?? 'home'} class={css.view} data-testid={`settings-view-${view ?? 'home'}`}>
          <Problem page={page} />
          {view ? (
            <SettingsGroup testId={`settings-section-${view}`}>
              <SectionRows {...props} page={page} view={view} />
            </SettingsGroup>
          ) : (
            <HomeView page={page} />
          )}
        </div>
      </ScrollArea>
    </FeaturePage>
  );
}

function Problem({ page }: { page: SettingsPageState }) {
  const message = page.errorText.value;
  // A failed change only needs its message, while incomplete loads also get a way to retry. A
  // retry counts as automatic unless the error view says that it was tapped, because only a tap
  // may ask the user again about something already declined.
  if (!message || !page.isIncomplete.value)
    return <InlineMessageBox message={message} testId="settings-error" />;
  return (
    <div data-testid="settings-error">
      <LoadErrorView message={message} onRetry={(isTapped = false) => page.retry(isTapped)} />
    </div>
  );
}

/**
 * The section is free text, so it is checked against the known titles. Object.hasOwn ignores
 * inherited names: "constructor" leads to the home view, whereas the in operator would accept it.
 */
const viewOf = (section = ''): SettingsView | undefined =>
  Object.hasOwn(settingsViewTitles, section) ? (section as SettingsView) : undefined;

interface SectionProps extends SettingsPageProps {
  readonly page: SettingsPageState;
  readonly view: SettingsView;
}

/**
 * What is not picked out by name stays in updates and goes to the about view, so new members of
 * AppUpdates reach it without a change here.
 */
function SectionRows({ page, view, openLegalDocument, navSettings, ...updates }: SectionProps) {
  switch (view) {
    case 'profile':
      return <ProfileView page={page} />;
    case 'account':
      return <AccountView page={page} />;
    case 'pref':
      return <GeneralView page={page} />;
    case 'display':
      return <DisplayView page={page} />;
    case 'nav':
      return <div class={css.navigation}>{navSettings}</div>;
    case 'notify':
      return <NotifyView page={page} />;
    case 'privacy':
      return <PrivacyView page={page} />;
    case 'upload':
      return <UploadView page={page} />;
    case 'storage':
      return <StorageView page={page} />;
    case 'about':
      return <AboutView page={page} updates={updates} openLegalDocument={openLegalDocument} />;
  }
}

/** A view opens at its top; the one that back leads to is found where it was left, focus included. */
function useKeptPlace(depth: number) {
  const scroller = useRef<HTMLDivElement>(null);
  // One entry per depth of the stack, kept in a ref because writing it on each scroll must not
  // render the page again.
  const places = useRef<{ top: number; row?: string }[]>([]);
  useLayoutEffect(() => {
    const element = scroller.current!;
    // The place is read before the list is cut. Going back from depth 2 to 1 takes places[1], cuts
    // the list to length 1, which drops entries 1 and 2, and puts entry 1 back. Opening a view at
    // depth 2 afterwards finds nothing there and starts at the top.
    const place = places.current[depth] ?? { top: 0 };
    places.current.length = depth;
    places.current[depth] = place;
    element.scrollTop = place.top;
    // The body has the focus when the focused element was removed with the old view. A focus that
    // is still somewhere else is left alone.
    if (document.activeElement === document.body) {
      const row = place.row && element.querySelector(`[data-testid="${CSS.escape(place.row)}"]`);
      // In a new view the focus goes to the page itself, so that screen readers say its title.
      const home = row || element.closest('[role="region"]');
      // Without preventScroll the browser could scroll to the focused row and lose the position
      // set just above.
      (home as HTMLElement | null)?.focus({ preventScroll: true });
    }
    // One signal removes both listeners when the depth changes. If they stayed, the scrolling of
    // the next view would be written into the place of this one.
    const undo = new AbortController();
    const listen = { passive: true, signal: undo.signal };
    element.addEventListener('scroll', () => (place.top = element.scrollTop), listen);
    element.addEventListener(
      'focusin',
      ({ target }) => (place.row = (target as HTMLElement).dataset.testid),
      listen,
    );
    return () => undo.abort();
  }, [depth]);
  return scroller;
}
