import type { JsonObject } from '../../values/json.ts';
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
  const { amount, id, look, meta, refund, state, title } = describeRecord(record, kind, labels);
  // A list may have thousands of these rows: each has as few elements as possible.
  return (
    <div class={`${css.row} ${css[look]}`} data-testid={`billing-row-${id}`}>
      <p class={css.title}>{title}</p>
      <p class={css.meta}>{meta}</p>
      {state !== undefined && (
        <span class={`${css.state} ${toneLook(labels, state)}`}>{labelOf(labels.states, state)}</span>
      )}
      <p class={css.amount}>
        {amount}
        {refund && <span class={css.refund}>{refund}</span>}
      </p>
    </div>
  );
}

const tones = new Map([
  ['ok', css.ok],
  ['warn', css.warn],
  ['bad', css.bad],
]);

const toneLook = ({ tones: codes }: RecordLabels, state: string) =>
  tones.get(labelOf(codes, state, 'mute')) ?? '';
