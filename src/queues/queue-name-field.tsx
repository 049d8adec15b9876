import type { Signal } from '@preact/signals';
import { FieldGroup } from '../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../ui/inputs/text-inputs.tsx';
import { InlineMessageBox } from '../ui/layers/messages.tsx';
import { longestQueueName } from './reference-queue.ts';

interface QueueNameFieldProps {
  readonly name: Signal<string>;
  readonly hint?: string;
  readonly onSubmit?: () => void;
  /** What is wrong with the name, shown below the field. */
  readonly fault?: string;
}

/** The field for a queue's name, with a count of its characters. */
export function QueueNameField({ name, hint, onSubmit, fault }: QueueNameFieldProps) {
  return (
    <>
      <FieldGroup label="队列名称" help={<Count name={name} />}>
        <AppTextInput
          value={name}
          hint={hint}
          maxLength={longestQueueName}
          enterKey="done"
          faulty={!!fault}
          onSubmit={onSubmit}
          testId="rq-name"
        />
      </FieldGroup>
      <InlineMessageBox message={fault} testId="rq-name-error" />
    </>
  );
}

const Count = ({ name }: Pick<QueueNameFieldProps, 'name'>) => (
  <>
    {[...name.value].length} / {longestQueueName}
  </>
);
