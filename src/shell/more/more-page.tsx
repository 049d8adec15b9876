/*
 * Builds the page of tools from two sources: the catalogue held by the page state and the user's
 * layout held by the shared nav state. With a layout it shows tiles in the user's order, and
 * without one plain cards straight from the catalogue. Loading the page asks for both, but a
 * failed layout request is swallowed by the nav state, which is how a loaded catalogue can stand
 * without a layout. Taps open routes, while long presses and the edit button lead to changes of
 * the layout.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { ActionPillButton, Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { textOrEmpty } from '../../values/json.ts';
import { openArrangeSheet } from './arrange-sheet.tsx';
import { MiniAppCard } from './mini-app-card.tsx';
import { MiniAppTile } from './mini-app-tile.tsx';
import { entryWithId, type MiniAppsLayout, pageIds, reservedIds } from './mini-apps-layout.ts';
import css from './more-page.module.css';
import { MorePageState } from './more-page-state.ts';
import type { NavLayoutState } from './nav-layout-state.ts';
import { showTileMenu } from './tile-menu.ts';

/** The tools of the app, as the user has arranged them. */
export function MorePage({ navLayout }: { navLayout: NavLayoutState }) {
  const app = useAppScope();
  const state = useFollowingState(() => new MorePageState(app, navLayout));
  const layout = navLayout.layout.value;
  // True from the start when the nav state still has the catalogue shown last, since the page
  // state is created with it.
  const isLoaded = state.reply.value !== undefined;
  const arrange = () => void openArrangeSheet(state, navLayout);
  // The cases overlap: after a failed load with a known layout, the error stands above the tiles.
  // While the first answer is still pending the tiles wait, even if a layout is known. The edit
  // button needs both the layout and the catalogue.
  return (
    <MiniAppPageBody testId="miniapps-list" onRefresh={() => state.load()}>
      <PageTitleRow
        title={layout?.moreLabel ?? '更多'}
        trailing={
          layout && isLoaded && <ActionPillButton label="整理" compact testId="more-edit" onTap={arrange} />
        }
      />
      {!isLoaded && <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />}
      {isLoaded && !layout && <ToolCards state={state} />}
      {/* Some tools need no network: the way to them must not either. */}
      {layout && (isLoaded || state.loadError.value) && (
        <ArrangedTools state={state} navLayout={navLayout} layout={layout} />
      )}
    </MiniAppPageBody>
  );
}

/** Without an arrangement all tools stand below one another. */
function ToolCards({ state }: { state: MorePageState }) {
  const { openRoute } = useAppScope();
  // Only the drawer's entries are dropped here. `pageIds` would also leave out those of the
  // navigation bar, but it needs a layout.
  const items = state.reply.value?.filter(({ key }) => !reservedIds.has(textOrEmpty(key)));
  return (
    <div class={css.cards}>
      {items?.map((item) => (
        <MiniAppCard
          key={textOrEmpty(item.key)}
          item={item}
          onTap={() => openRoute(textOrEmpty(item.path))}
        />
      ))}
    </div>
  );
}

interface ArrangedProps {
  readonly state: MorePageState;
  readonly navLayout: NavLayoutState;
  /**
   * The caller passes the value it has checked, so nothing below has to handle a missing layout;
   * `navLayout` comes along for the changes made from a tile's menu.
   */
  readonly layout: MiniAppsLayout;
}

function ArrangedTools({ state, navLayout, layout }: ArrangedProps) {
  const { openRoute } = useAppScope();
  // Keeps the order of the ids and drops those without an entry: a, x, b gives the tiles a and b
  // when x is unknown. The hidden tiles are built here too, so they can be opened and long-pressed
  // like the others.
  const tiles = (ids: readonly string[]) =>
    ids
      .flatMap((id) => entryWithId(layout, id) ?? [])
      .map((entry) => (
        <MiniAppTile
          key={entry.id}
          entry={entry}
          isPinned={layout.pinned.includes(entry.id)}
          onTap={() => openRoute(entry.href)}
          onLongPress={() => void showTileMenu(state, navLayout, entry.id)}
        />
      ));
  // Filtered like the visible ids, so a hidden tool that now stands in the navigation bar is
  // neither counted nor shown.
  const hidden = pageIds(layout, layout.hidden);
  // Kept in the page state, not in this component, so a new layout after a change does not fold
  // the section up.
  const isOpen = state.isHiddenOpen.value;
  return (
    <>
      <div class={css.tiles}>{tiles(pageIds(layout, layout.visible))}</div>
      {hidden.length > 0 && (
        <Pressable class={css.toggle!} testId="more-hidden-toggle" onTap={() => state.toggleHidden()}>
          已隐藏
          <span class={css.count}>{hidden.length}</span>
          <PathIcon commands={isOpen ? icons.chevronUp : icons.chevronDown} size={16} strokeWidth={2} />
        </Pressable>
      )}
      {isOpen && <div class={`${css.tiles} ${css.hidden}`}>{tiles(hidden)}</div>}
    </>
  );
}
