/*
 * Draws the row of list tabs on a profile, some with a number, followed by an action or a note
 * that depends on the open list. The open tab comes from the profile state and a tap goes back
 * there through `selectTab`, so the bar keeps no selection of its own. When the open tab or its
 * number changes, a layout effect scrolls the row sideways until the right edge of that tab is in
 * sight.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceGroup } from '../../ui/inputs/choices.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { UnderDevelopmentBadge } from '../../ui/pages/cards.tsx';
import type { ProfileRecord } from './profile-record.ts';
import type { ProfileState } from './profile-state.ts';
import css from './profile-tab-bar.module.css';

const ownLabels: Readonly<Record<string, string>> = {
  works: '我的作品',
  history: '浏览记录',
  favorites: '收藏',
};
const labels: Readonly<Record<string, string>> = { works: '作品', history: '浏览历史', favorites: '收藏' };

/** The lists of a user, by name, and what can be done with the open one. */
export function ProfileTabBar({ state, profile }: { state: ProfileState; profile: ProfileRecord }) {
  const isOwnView = state.isOwnView.value;
  const names = isOwnView ? ownLabels : labels;
  const shown = state.shown.value.name;
  // A list without an entry, or whose works haven't loaded, has undefined here and gets no number.
  // A 0 is drawn, because `noteOf` compares with undefined.
  const counts: Readonly<Record<string, number | undefined>> = {
    works: profile.counts.works,
    favorites: state.favorites.works.value?.length,
  };
  const bar = useRef<HTMLDivElement>(null);
  const count = counts[shown];
  // Large text, or a number that loads late, may have pushed the open tab out of the row. `scrollIntoView`
  // would scroll the page as well.
  useLayoutEffect(() => {
    const row = bar.current!;
    const tab = row.querySelector('[aria-checked=true]')?.getBoundingClientRect();
    const { right } = row.getBoundingClientRect();
    // If the row ends at 200 and the tab at 230, the row scrolls by 230 - 200 + 16 = 46 pixels,
    // which leaves a gap of 16 after the tab.
    if (shown && tab && tab.right > right) row.scrollLeft += tab.right - right + 16;
  }, [shown, count]);
  return (
    <div class={css.bar} ref={bar}>
      <ChoiceGroup
        options={state.orderedTabs.value.map((tab) => [tab, names[tab] ?? tab] as const)}
        value={shown}
        onSelect={(tab) => state.selectTab(tab)}
        keyPrefix="profile-tab"
        label="作品列表"
        class={css.tabs}
        choiceClass={css.tab}
        noteOf={(tab) => counts[tab] !== undefined && <span class={css.count}>{counts[tab]}</span>}
      />
      {isOwnView && shown === 'works' && (
        <ActionPillButton label="管理" compact testId="profile-manage" onTap={state.manage} />
      )}
      {shown === 'history' && (
        <span class={css.clear} data-testid="profile-history-clear">
          <PathIcon commands={icons.trash} size={16} />
          清空历史
          <UnderDevelopmentBadge />
        </span>
      )}
    </div>
  );
}
