/*
 * Draws the part of the order form for its progress, reference queue, note and note images.
 * Choices of status and queue are written to the shared form with `form.change`. Its field signals
 * are read while drawing, so the section and the links below the queue follow each change.
 */
import { useAppScope } from '../../app-scope.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { DropDownField, FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { orderStatus, statusLabels } from '../common/ledger-codes.ts';
import type { BookingEditorState } from './booking-editor-state.ts';
import { BookingFormSection, OrderTextField } from './form-section.tsx';
import { NoteImages } from './note-images.tsx';
import { queueChoices } from './order-choices.ts';

export function ProgressSection({ state }: { state: BookingEditorState }) {
  const { form } = state;
  // An order without retouching is not offered the retouched step. Only the chips are filtered
  // here; the stored status is not touched.
  const needsRetouch = form.fields.needs_retouch.value;
  // Undefined stands for no queue; the test id then ends in “null”.
  const queueId = form.fields.queue_id.value;
  return (
    <BookingFormSection title="进度与参考">
      <FieldGroup label="进度">
        <ChoiceChipGroup
          options={[...statusLabels].filter(([status]) => needsRetouch || status !== orderStatus.retouched)}
          value={form.fields.status.value}
          onSelect={(status) => form.change('status', status)}
          keyPrefix="bk-status"
        />
      </FieldGroup>
      <FieldGroup label="例图队列">
        <DropDownField
          options={queueChoices(state.options.value, state.order.value, queueId)}
          value={queueId}
          onSelect={(id) => form.change('queue_id', id)}
          testId={`bk-order-queue-${queueId ?? 'null'}`}
        />
      </FieldGroup>
      <QueueLinks state={state} />
      <OrderTextField state={state} field="note" label="备注" lines={3} maxLength={1000} />
      <FieldGroup label="备注参考图">
        <NoteImages state={state.images} isNew={state.isNew} />
      </FieldGroup>
    </BookingFormSection>
  );
}

/**
 * The links need a chosen queue that is also among the loaded options; otherwise nothing is drawn,
 * not even an empty row. Queue 7 opens “/mini-apps/reference-queues/7”, and its plan is the same
 * path with “/plan” added.
 */
function QueueLinks({ state }: { state: BookingEditorState }) {
  const { openRoute } = useAppScope();
  const id = state.form.fields.queue_id.value;
  if (id === undefined || !state.options.value.queues.some((queue) => queue.id === id)) return null;
  const path = `/mini-apps/reference-queues/${id}`;
  return (
    <FieldGroup label="">
      <ChipWrap>
        <ActionPillButton label="打开例图队列" compact testId="bk-queue-open" onTap={() => openRoute(path)} />
        <ActionPillButton
          label="这一单的策划单"
          compact
          testId="bk-plan-open"
          onTap={() => openRoute(`${path}/plan`)}
        />
      </ChipWrap>
    </FieldGroup>
  );
}
