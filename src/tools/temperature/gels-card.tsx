/*
 * Draws a button for each gel on offer and, below them, the stack of gels already added. Taps go
 * to addGel, removeGel and clearGels of the state, whose gels signal then makes the stack draw
 * again. Nothing is kept here.
 */
import { ChipWrap, Pressable, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { formatDecimal } from '../numbers.ts';
import { ToolCard } from '../tool-card.tsx';
import { type Gel, gelById, gelGroups } from './gels.ts';
import css from './gels-card.module.css';
import type { TemperatureState } from './temperature-state.ts';

interface StateProps {
  readonly state: TemperatureState;
}

/**
 * The mired shift decides first, so CC is shown just for gels that leave the mired alone. Math.abs
 * drops the hyphen, and a true minus sign is written instead: −131 gives "−131 M".
 */
function shiftText({ miredShift, ccShift }: Gel): string {
  if (miredShift !== 0) return `${miredShift > 0 ? '+' : '−'}${Math.abs(miredShift)} M`;
  return `CC${ccShift < 0 ? ' −' : ''}${formatDecimal(2, Math.abs(ccShift))}`;
}

/**
 * A label begins with its strength, so the slice leaves the rest: "1/8 CTO" gives " CTO". The
 * family doubles as a class name in the style sheet.
 */
export function GelsCard({ state }: StateProps) {
  return (
    <ToolCard title="加色片">
      {gelGroups.map(({ heading, gels }) => (
        <section key={heading}>
          <h3 class={css.heading}>{heading}</h3>
          <div class={css.row}>
            {gels.map((gel) => (
              <Pressable
                key={gel.id}
                class={`${css.gel} ${css[gel.family]}`}
                testId={`st-gel-${gel.id}`}
                onTap={() => state.addGel(gel)}
              >
                <span class="for-readers">加</span>
                <b>{gel.strength}</b>
                <span class="for-readers">{gel.label.slice(gel.strength.length)}</span>
                <span class={css.shift}>{shiftText(gel)}</span>
              </Pressable>
            ))}
          </div>
        </section>
      ))}
      <GelStack state={state} />
    </ToolCard>
  );
}

function GelStack({ state }: StateProps) {
  // Read while drawing, which subscribes this component; the gel buttons above need no redraw.
  const stack = state.gels.value;
  return (
    <section>
      <div class={css.stackHeader}>
        <h3 class={css.heading}>已加的色片</h3>
        {stack.length > 0 && (
          <TextLinkButton label="清空" testId="st-gel-clear" onTap={() => state.clearGels()} />
        )}
      </div>
      {stack.length === 0 ? (
        <NoticeBanner message="点上面的色片叠加；同一片可以点多次。叠加按 Mired 相加；绿 / 品红片不改变色温，单独按 CC 值累加。" />
      ) : (
        <ChipWrap>
          {stack.map(({ id, count }, place) => {
            // The id is known: addGel takes it from a Gel, and restoreGels drops ids that are not
            // in gelById.
            const { label } = gelById.get(id)!;
            return (
              <span key={place} class={css.chip} data-testid={`st-stack-${id}`}>
                {label}
                {count > 1 && ` ×${count}`}
                <Pressable class={css.less!} label={`减去一片 ${label}`} onTap={() => state.removeGel(id)}>
                  <PathIcon commands={icons.minus} size={16} strokeWidth={2.25} />
                </Pressable>
              </span>
            );
          })}
        </ChipWrap>
      )}
    </section>
  );
}
