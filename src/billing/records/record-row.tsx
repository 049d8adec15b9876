import type { JsonObject } from '../../net/api-error.ts';
import { PathIcon } from '../../ui/look/icons.tsx';
import { labelOf } from '../overview.ts';
import { describeRecord, type RecordKind, type RecordLabels } from './describe-record.ts';
import css from './record-row.module.css';

interface RecordRowProps {
  readonly record: JsonObject;
  readonly kind: RecordKind;
  readonly labels: RecordLabels;
}

/** One order, one movement of credits, or one task that has used some. */
export function BillingRecordRow({ record, kind, labels }: RecordRowProps) {
  const { amount, icon, id, look, meta, refund, state, title } = describeRecord(record, kind, labels);
  return (
    <li class={css.row} data-testid={`billing-row-${id}`}>
      <span class={`${css.icon} ${css[look]}`}>
        <PathIcon commands={icon} size={18} />
      </span>
      <div class={css.texts}>
        <p class={css.title}>{title}</p>
        <p class={css.meta}>{meta}</p>
        <div class={css.result}>
          {state !== undefined && (
            <span class={`${css.state} ${toneLook(labels, state)}`}>{labelOf(labels.states, state)}</span>
          )}
          <p class={css.amount}>
            {amount}
            {refund && <span class={css.refund}>{refund}</span>}
          </p>
        </div>
      </div>
    </li>
  );
}

const tones = new Map([
  ['ok', css.ok],
  ['warn', css.warn],
  ['bad', css.bad],
]);

const toneLook = ({ tones: codes }: RecordLabels, state: string) =>
  tones.get(labelOf(codes, state, 'mute')) ?? '';
