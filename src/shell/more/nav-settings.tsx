/*
 * Draws the navigation bar twice, as on wide screens and as on phones, and lets a tap on a cell
 * choose another entry for it. Both bars are drawn from the one layout signal, so a save through
 * NavSettingsState shows in both. Without slots to draw, the error view with its retry takes their
 * place. The reset button has a tap handler only while the slots are customized and no change is
 * running.
 */
import type { ComponentChildren } from 'preact';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { countCharacters } from '../../ui/inputs/characters.ts';
import { useReturn } from '../../ui/layers/layers.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { type MiniAppsLayout, slotsOf } from './mini-apps-layout.ts';
import type { NavLayoutState } from './nav-layout-state.ts';
import css from './nav-settings.module.css';
import { NavSettingsState } from './nav-settings-state.ts';
import { chooseEntryForSlot } from './slot-choices.ts';

interface NavSettingsProps {
  readonly navLayout: NavLayoutState;
  /** The layout was read or changed. */
  readonly onChanged: () => void;
}

/** Lets the user choose what stands in the navigation bar, shown as it looks there. */
export function NavSettings({ navLayout, onChanged }: NavSettingsProps) {
  const state = useLoadedState(() => new NavSettingsState(navLayout, onChanged));
  // Calls the layout's own load, because load() of the state returns at once when a layout is
  // already there and would fetch nothing new.
  useReturn(() => void navLayout.load());
  // Undefined until the first read. The layout! below relies on slotsOf giving an empty list for
  // that case.
  const layout = navLayout.layout.value;
  return (
    <section class={css.settings} data-testid="nav-settings">
      {slotsOf(layout).length === 0 ? (
        <div data-testid={state.errorText.value && 'nav-settings-error'}>
          <LoadErrorView message={state.errorText.value} onRetry={() => void state.load()} />
        </div>
      ) : (
        <>
          <BarMock layout={layout!} state={state} bar="top" />
          <BarMock layout={layout!} state={state} bar="bottom" />
          <InlineMessageBox message={state.errorText.value} testId="nav-settings-error" />
          <Pressable
            class={css.reset!}
            testId="nav-reset"
            onTap={layout!.slotsCustomized && !state.busy.value ? () => void state.resetSlots() : undefined}
          >
            恢复默认
          </Pressable>
        </>
      )}
    </section>
  );
}

interface BarMockProps {
  readonly layout: MiniAppsLayout;
  readonly state: NavSettingsState;
  readonly bar: 'top' | 'bottom';
}

/**
 * Both bars number the cells alike, so an index means the same slot in either. The top one shows
 * home, 0, 1, 2, more; the bottom one shows 0, 1, upload, 2, more.
 */
function BarMock({ layout, state, bar }: BarMockProps) {
  const choose = async (index: number) => {
    // Checked before the sheet opens, so that nobody picks an entry while an earlier change is
    // still being saved.
    if (state.busy.peek()) return;
    const id = await chooseEntryForSlot(layout, index);
    // A dismissed sheet gives undefined, and the bar stays as it is.
    if (id) await state.putIntoSlot(index, id);
  };
  // The key is the entry's id, not its place, so an id may stand in one cell only. The test id
  // counts from 0, the spoken label from 1.
  const slots = layout.slots.map(({ id, icon, label }, index) => (
    <Pressable
      key={id}
      class={`${css.cell} ${css.framed}`}
      label={`第 ${index + 1} 格：${label}，点了换成别的`}
      testId={`nav-slot-${bar}-${index}`}
      onTap={() => void choose(index)}
    >
      <CellContent icon={icon} label={label} />
    </Pressable>
  ));
  const more = <FixedCell icon={icons.grid} label={layout.moreLabel} />;
  return (
    <>
      <h3 class={css.heading}>{bar === 'top' ? '顶栏（宽屏）' : '底栏（手机与 App）'}</h3>
      <div class={css.bar} data-testid={`nav-mock-${bar}`}>
        {bar === 'top' ? (
          <>
            <FixedCell icon={icons.home} label="首页" />
            {slots}
          </>
        ) : (
          <>
            {slots.slice(0, 2)}
            <FixedCell label="上传">
              <span class={css.upload}>
                <PathIcon commands={icons.add} size={14} strokeWidth={2.6} />
              </span>
            </FixedCell>
            {slots[2]}
          </>
        )}
        {more}
      </div>
    </>
  );
}

/**
 * A place that the user can't change: a plain div with a lock and no tap handler. Children, if
 * given, are drawn instead of the icon.
 */
function FixedCell(props: { icon?: IconCommands; label: string; children?: ComponentChildren }) {
  return (
    <div class={`${css.cell} ${css.fixed}`}>
      <CellContent {...props} />
      <span class={css.lock}>
        <PathIcon commands={icons.lock} size={12} strokeWidth={2.2} />
      </span>
    </div>
  );
}

/**
 * The number of characters up to which a label keeps its full size of 12px.
 */
const widestLabel = 8;

function CellContent(props: { icon?: IconCommands; label: string; children?: ComponentChildren }) {
  const { icon = [], label, children } = props;
  // Longer labels shrink in proportion: 10 characters give 8 / 10 = 0.8, so 9.6px. The outer limit
  // keeps short labels from growing, and the inner one avoids a division by zero for an empty
  // label.
  const scale = Math.min(1, widestLabel / Math.max(1, countCharacters(label)));
  return (
    <>
      {children ?? <PathIcon commands={icon} size={20} />}
      <span class={css.label} style={{ fontSize: `${12 * scale}px` }} data-testid="nav-cell-label">
        {label}
      </span>
    </>
  );
}
