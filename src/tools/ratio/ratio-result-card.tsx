/*
 * Shows the computed ratio as a table with a row for each light, one for the ambient light when it
 * is known, and the total. The figures come from `state.result`; `state.changes` is defined only
 * during a lock and then adds a column. The button toggles the lock in the state, which brings the
 * new values back through the signals.
 */
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { ToolCard } from '../tool-card.tsx';
import { formatSignedEv } from './light-ratio.ts';
import css from './ratio-result-card.module.css';
import type { RatioState } from './ratio-state.ts';

interface StateProps {
  readonly state: RatioState;
}

export function RatioResultCard({ state }: StateProps) {
  // Derived from `changes` itself, so the button's label, the explanation and the extra column
  // switch together.
  const isLocked = state.changes.value !== undefined;
  return (
    <ToolCard
      title="结果"
      testId="st-ratio-result"
      trailing={
        <ActionPillButton
          label={isLocked ? '解除锁定' : '锁定基准'}
          compact
          testId="st-lock"
          onTap={() => state.toggleLock()}
        />
      }
    >
      <NoticeBanner message="按反平方定律算到主体的照度。光比写成“暗 : 亮”，EV 差是该灯减基准灯（正数 = 比基准灯亮）。" />
      <ResultTable state={state} />
      {isLocked && (
        <NoticeBanner message="已锁定：“比锁定时”一栏显示之后的改动让每个光源到主体的亮度变了多少档。" />
      )}
      {state.isIncomplete.value && <NoticeBanner message="距离要大于 0，相对 EV 请填数字。" />}
    </ToolCard>
  );
}

const none = '—';
/**
 * A change from or to an unknown level is `NaN` and becomes a bare dash, without the unit.
 */
const changeText = (stops: number) => (Number.isFinite(stops) ? evText(stops) : none);
const evText = (stops: number) => `${formatSignedEv(stops)} EV`;

function ResultTable({ state }: StateProps) {
  const { lights, ambient, totalEv } = state.result.value;
  const changes = state.changes.value;
  // The base light gets fixed texts, as its comparison with itself would read `±0.0 EV` and `1:1`.
  // An empty ratio, from a light that lacks a number, becomes a dash. Without a lock `change` is
  // `undefined`, which leaves out the cell.
  const rows = lights.map(({ isBase, evDiff, ratioText }, index) => ({
    name: `灯 ${index + 1}${isBase ? '（基准）' : ''}`,
    ev: isBase ? '0 EV' : evText(evDiff),
    ratio: (!isBase && ratioText) || none,
    change: changes && changeText(changes.lights[index]!),
  }));
  // The ambient light is given relative to the base light, so it has no change of its own to show;
  // the dash keeps its cell in the column.
  if (ambient)
    rows.push({ name: '环境光', ev: evText(ambient.ev), ratio: ambient.ratioText, change: changes && none });
  // Compared with the base light alone: two equal lights without ambient light give log2(2) = 1,
  // shown as `+1.0 EV`.
  rows.push({
    name: '主体合计（所有光源）',
    ev: evText(totalEv),
    ratio: none,
    change: changes && changeText(changes.total),
  });
  // The names serve as row keys; the number in each light's name keeps them apart.
  return (
    <table class={css.table}>
      <thead>
        <tr>
          <th class={css.source}>光源</th>
          <th class={css.stops}>EV 差</th>
          <th>光比</th>
          {changes && <th class={css.stops}>比锁定时</th>}
        </tr>
      </thead>
      <tbody>
        {rows.map(({ name, ev, ratio, change }) => (
          <tr key={name}>
            <td>{name}</td>
            <td class={css.ev}>{ev}</td>
            <td>{ratio}</td>
            {change && <td>{change}</td>}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
