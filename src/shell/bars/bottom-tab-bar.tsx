/*
 * Draws five cells: two entries, the upload button, a third entry and the mini-apps tab. The three
 * entries are the user's slots or a built-in set. The route decides which cell is the current
 * place, looked for first among the slots and then among the main tabs. Taps on main tabs leave
 * through `onTab`, those on home and on other slots through `onOpen`.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { isUnder, normalizedRoutePath } from '../navigation/links.ts';
import { type MainTab, mainTabForPath, mainTabs, type TabSlot } from '../navigation/main-tabs.ts';
import css from './bottom-tab-bar.module.css';

interface BottomTabBarProps {
  /** The in-app path that is shown now. */
  readonly route: string;
  /** Three entries that the user has chosen, or none. */
  readonly slots: readonly TabSlot[];
  /**
   * Replaces the label of the last cell. When it is undefined, the default in `tabCell` takes the
   * tab's own label.
   */
  readonly moreLabel?: string;
  readonly onTab: (tab: MainTab) => void;
  readonly onOpen: (path: string) => void;
}

const builtIn = ['search', 'following', 'ranking'] as const;
const isBuiltIn = (id: string): id is (typeof builtIn)[number] => builtIn.some((tab) => tab === id);

/** The navigation bar. The cell of the current place shows "首页" instead, which leads home. */
export function BottomTabBar({ route, slots, moreLabel, onTab, onOpen }: BottomTabBarProps) {
  // Of `activeSlot` and `currentTab` at most one is set, so a chosen slot and a main tab can't
  // both turn into "首页".
  const activeSlot = activeSlotId(slots, route);
  const currentTab = activeSlot ? undefined : mainTabForPath(route);
  // After a tap "首页" appears under the finger: a double tap must not press it.
  useChangeUnderFinger(activeSlot ?? currentTab);
  const home = (
    <TabButton icon={icons.home} label="首页" isCurrent testId="tab-home" onTap={() => onOpen('/')} />
  );
  const tabCell = (tab: MainTab, label = mainTabs[tab].label) =>
    tab === currentTab ? (
      <div key={tab} class={css.cell} data-testid={`tab-${tab}`}>
        {home}
      </div>
    ) : (
      <TabButton
        key={tab}
        icon={mainTabs[tab].icon}
        label={label}
        testId={`tab-${tab}`}
        onTap={() => onTab(tab)}
      />
    );
  // A slot with a built-in id is drawn by `tabCell`, so it is compared with `currentTab` and
  // answers through `onTab`. Its own `href` is not used then.
  const slotCell = (slot: TabSlot) => {
    if (isBuiltIn(slot.id)) return tabCell(slot.id);
    if (slot.id !== activeSlot) {
      const { id, icon, label, href } = slot;
      return <TabButton key={id} icon={icon} label={label} testId={`tab-${id}`} onTap={() => onOpen(href)} />;
    }
    return (
      <div key={slot.id} class={css.cell} data-testid={`tab-${slot.id}`}>
        {home}
      </div>
    );
  };
  // Two or four slots count as none. The arrow function around `tabCell` matters: passed directly
  // to `map`, it would get the index as its `label`.
  const cells = slots.length === 3 ? slots.map(slotCell) : builtIn.map((tab) => tabCell(tab));
  return (
    <nav class={css.bar} aria-label="导航栏">
      {cells[0]}
      {cells[1]}
      <div class={css.cell}>
        <Pressable class={css.upload!} label="上传" testId="tab-upload" onTap={() => onTab('upload')}>
          <PathIcon commands={icons.add} size={24} strokeWidth={2.6} />
        </Pressable>
      </div>
      {cells[2]}
      {tabCell('miniApps', moreLabel)}
    </nav>
  );
}

interface TabButtonProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly isCurrent?: boolean;
  readonly testId: string;
  readonly onTap: () => void;
}

function TabButton({ icon, label, isCurrent, testId, onTap }: TabButtonProps) {
  return (
    <Pressable class={`${css.cell} ${css.tab} ${isCurrent ? css.current : ''}`} testId={testId} onTap={onTap}>
      <PathIcon commands={icon} />
      <span class={css.label}>{label}</span>
    </Pressable>
  );
}

/** The chosen entry that the shown path belongs to; the most exact one, of equals the first. */
function activeSlotId(slots: readonly TabSlot[], route: string): string | undefined {
  const path = normalizedRoutePath(route);
  const matching = slots.filter((slot) => {
    // Built-in slots are matched through `currentTab` instead.
    if (slot.path === '' || slot.path === '/mini-apps' || isBuiltIn(slot.id)) return false;
    // The slash at the end is cut first, so `/tools/` is compared as `/tools`.
    return isUnder(path, slot.path.replace(/\/$/, ''));
  });
  // If `/a` and `/a/b` both match, the longer `/a/b` wins. The sort is stable, which keeps equals
  // in slot order. No match gives `undefined`.
  return matching.toSorted((one, other) => other.path.length - one.path.length)[0]?.id;
}
