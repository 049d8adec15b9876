import type { ComponentChildren } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, PathIcon } from '../../ui/look/icons.tsx';
import css from './library-message.module.css';

interface LibraryMessageProps {
  readonly icon?: IconCommands;
  readonly message: string;
  /** The button that leads on. */
  readonly children: ComponentChildren;
  readonly testId: string;
}

/** Stands in place of the works. */
export function LibraryMessageView({ icon, message, children, testId }: LibraryMessageProps) {
  return (
    <div class={css.block} data-testid={testId}>
      {icon && (
        <span class={css.icon}>
          <PathIcon commands={icon} size={40} />
        </span>
      )}
      <p class={css.message}>{message}</p>
      {children}
    </div>
  );
}

/** Leads to the page on which one becomes a member, or stays one. */
export function MemberButton({ label, testId }: { label: string; testId: string }) {
  const { openRoute } = useAppScope();
  return (
    <Pressable class={css.member!} testId={testId} onTap={() => openRoute('/billing/vip')}>
      {label}
    </Pressable>
  );
}
