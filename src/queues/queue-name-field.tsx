import type { Signal } from '@preact/signals';
import { FieldGroup } from '../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../ui/inputs/text-inputs.tsx';
import { longestQueueName } from './reference-queue.ts';

interface QueueNameFieldProps {
  readonly name: Signal<string>;
  readonly hint?: string;
  readonly onSubmit?: () => void;
  /** The error text of its form is about the name. */
  readonly faulty: boolean;
}

/** The field for a queue's name, with a count of its characters. */
export function QueueNameField({ name, hint, onSubmit, faulty }: QueueNameFieldProps) {
  return (
    <FieldGroup label="队列名称" help={<Count name={name} />}>
      <AppTextInput
        value={name}
        hint={hint}
        maxLength={longestQueueName}
        enterKey="done"
        faulty={faulty}
        onSubmit={onSubmit}
        testId="rq-name"
      />
    </FieldGroup>
  );
}

const Count = ({ name }: Pick<QueueNameFieldProps, 'name'>) => (
  <>
    {[...name.value].length} / {longestQueueName}
  </>
);
