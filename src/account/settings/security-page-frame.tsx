import type { ComponentChildren } from 'preact';
import { FilledButton } from '../../ui/inputs/buttons.tsx';
import { SheetBody } from '../../ui/layers/sheets.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import css from './security-pages.module.css';

interface SecurityPageProps {
  readonly title: string;
  readonly children: ComponentChildren;
  readonly onBack: () => void;
  readonly testId: string;
  /** The button at the page's foot; Enter in a field presses it too. */
  readonly action?: {
    readonly label: string;
    /** Without it the button is disabled. */
    readonly onTap?: () => void;
    readonly testId: string;
    readonly danger?: boolean;
  };
}

/** The frame of pages about the account's security: fields, and below them one button. */
export function SecurityPageFrame({ title, children, onBack, testId, action }: SecurityPageProps) {
  const footer = action && (
    <div class={action.danger ? css.danger : undefined}>
      <FilledButton {...action} submit />
    </div>
  );
  return (
    <FeaturePage title={title} onBack={onBack} testId={testId}>
      <form class={css.form} onSubmit={(event) => event.preventDefault()}>
        <SheetBody footer={footer}>
          <div class={css.fields}>{children}</div>
        </SheetBody>
      </form>
    </FeaturePage>
  );
}
