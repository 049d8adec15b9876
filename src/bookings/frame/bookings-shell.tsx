/*
 * Draws the common frame around a ledger section's content: the bar, the side drawer, the "more"
 * menu and the menu for new entries. One `BookingsFrameState` per screen holds whether the drawer
 * and the new menu are open; the markup follows its signals, and taps call back into it. A page
 * chosen in the drawer or in the "more" menu ends in the same `openPage`. Clearing the ledger is a
 * flow of its own, which outlasts the menu that starts it, so the screen is checked again after
 * the wait.
 */
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { useBack, usePageTitleId } from '../../ui/layers/layers.tsx';
import { MenuDivider, MenuItem, showMenuRoute } from '../../ui/layers/menus.tsx';
import { SideDrawer } from '../../ui/layers/side-drawer.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { dayKeyYmd } from '../../values/days.ts';
import css from './bookings-shell.module.css';
import { clearAllBookingsFlow } from './clear-all.tsx';
import { BookingsDrawer } from './drawer.tsx';
import { exportEventsSpreadsheet } from './export-workbook.ts';
import { BookingsFrameState } from './frame-state.ts';
import { BookingsIconButton } from './icon-button.tsx';
import { NewItemButton, NewItemMenu } from './new-item-menu.tsx';
import { type BookingsSection, ledgerPages } from './sections.ts';

interface BookingsShellProps {
  /**
   * Marks the current entry in the drawer; tapping that entry closes the drawer without
   * navigating.
   */
  readonly section: BookingsSection;
  readonly title: ComponentChildren;
  readonly children: ComponentChildren;
  /** Further buttons, between the title and "more". */
  readonly actions?: ComponentChildren;
  /** The section's own entries in the drawer. Those at its top close it when they are chosen. */
  readonly drawerTop?: (closeDrawer: () => void) => ComponentChildren;
  readonly drawerBottom?: ComponentChildren;
  readonly hasNewButton?: boolean;
  /** What a new entry begins with; asked when the menu opens. */
  readonly selectedDay?: () => string;
  /**
   * Asked along with `selectedDay`. An absent start is passed on as empty, whereas an absent or
   * empty day becomes today by the app's clock.
   */
  readonly selectedStart?: () => string;
  readonly offersClear?: boolean;
}

/** The frame of the ledger's four sections: bar, drawer, "新建" and the further actions. */
export function BookingsShell(props: BookingsShellProps) {
  const app = useAppScope();
  const state = useScreenState(() => new BookingsFrameState());
  const isDrawerOpen = state.isDrawerOpen.value;
  // Without the button the menu counts as closed whatever the state says, so the scrim and the
  // inert body cannot appear on a page that has no such menu.
  const isMenuOpen = !!props.hasNewButton && state.isNewMenuOpen.value;
  // `closeNewMenu` returns true only when a menu was open. Back is then used up by closing it;
  // with false it goes on to the next handler.
  useBack(() => state.closeNewMenu());
  useChangeUnderFinger(isMenuOpen);

  // A route wins over the id: `export` starts the download only because its page has no route. An
  // unknown id does nothing. `state.closed` goes along so that the export falls silent once this
  // screen is gone.
  const openPage = (id: string) => {
    const route = ledgerPages.find((page) => page.id === id)?.route;
    if (route) app.openRoute(route);
    else if (id === 'export') void exportEventsSpreadsheet(app, state.closed);
  };
  const openMore = async (button: Element) => {
    const choice = await showBookingsMoreMenu(button, !!props.offersClear);
    // The menu gives undefined when it is left without a choice, and the screen may have gone
    // while it was open; neither may navigate or start the clearing.
    if (!choice || !state.isShown) return;
    if (choice !== 'clear') openPage(choice);
    else await clearAllBookingsFlow(app, state);
  };
  // The icon button takes no ref, so a span around it supplies the element that the menu is opened
  // from. It is set by the time a tap can arrive.
  const more = useRef<HTMLSpanElement>(null);
  return (
    <div class={css.frame}>
      <div class={css.page} inert={isDrawerOpen}>
        <header class={css.bar} data-testid="bk-appbar">
          <BookingsIconButton
            icon={menuIcon}
            label="打开菜单"
            size={22}
            testId="bk-menu"
            onTap={() => state.setDrawerOpen(true)}
          />
          <h1 class={css.title} id={usePageTitleId()}>
            {props.title}
          </h1>
          {props.actions}
          <span ref={more}>
            <BookingsIconButton
              icon={icons.more}
              label="更多操作"
              filled
              size={20}
              testId="bk-more"
              onTap={() => void openMore(more.current!)}
            />
          </span>
        </header>
        <div class={css.stack}>
          <div class={css.body} inert={isMenuOpen}>
            {props.children}
          </div>
          {isMenuOpen && (
            // biome-ignore lint/a11y: the tap beside is a shortcut; back and the button do the same.
            <div class={css.scrim} data-testid="bk-fab-scrim" onClick={() => state.closeNewMenu()} />
          )}
          {isMenuOpen && (
            <NewItemMenu
              day={props.selectedDay?.() || dayKeyYmd(app.deps.clock.now())}
              start={props.selectedStart?.() ?? ''}
              onDone={() => state.closeNewMenu()}
            />
          )}
          {props.hasNewButton && <NewItemButton open={isMenuOpen} onTap={() => state.toggleNewMenu()} />}
        </div>
      </div>
      <SideDrawer
        open={isDrawerOpen}
        onChange={(open) => state.setDrawerOpen(open)}
        label="排单表"
        testId="bk-drawer"
      >
        <BookingsDrawer
          current={props.section}
          top={props.drawerTop?.(() => state.setDrawerOpen(false))}
          bottom={props.drawerBottom}
          onClose={() => state.setDrawerOpen(false)}
          onPage={openPage}
        />
      </SideDrawer>
    </div>
  );
}

/**
 * Stands below the component that uses it; this works because the component reads it while
 * rendering, after the module has run.
 */
const menuIcon = ['p:M4 5h16v14H4zM4 10h16M4 14.5h16M9.3 10v9M14.7 10v9'];

/**
 * Resolves with the id of the tapped page or with `clear`. Both share one set of strings, so no
 * page in `ledgerPages` may have the id `clear`: choosing it would start the clearing.
 */
function showBookingsMoreMenu(button: Element, offersClear: boolean): Promise<string | undefined> {
  return showMenuRoute(
    button,
    (close) => (
      <>
        {ledgerPages.map(({ id, label }) => (
          <MenuItem key={id} label={label} testId={`bk-more-${id}`} onTap={() => close(id)} />
        ))}
        {offersClear && <MenuDivider />}
        {offersClear && (
          <MenuItem label="清空排单表" danger testId="bk-more-clear" onTap={() => close('clear')} />
        )}
      </>
    ),
    { testId: 'bk-more-menu', label: '更多操作' },
  );
}
