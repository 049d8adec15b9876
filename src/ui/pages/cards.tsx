import type { ComponentChildren, TargetedMouseEvent } from 'preact';
import { TextButton } from '../inputs/buttons.tsx';
import css from './cards.module.css';

interface CardBoxProps {
  readonly children: ComponentChildren;
  readonly padding?: number;
  readonly fill?: string;
  /** A tap anywhere but on a control inside. */
  readonly onTap?: () => void;
  /** What the tap opens. */
  readonly label?: string;
  readonly testId?: string;
}

/** The bordered card of the work pages. */
export function CardBox({ children, padding = 16, fill, onTap, label, testId }: CardBoxProps) {
  const common = {
    class: `${css.box} ${onTap ? css.tappable : ''}`,
    style: { padding: `${padding}px`, background: fill },
    'data-testid': testId,
  };
  if (!onTap) return <div {...common}>{children}</div>;
  const tapped = (event: TargetedMouseEvent<HTMLElement>) => {
    const control = (event.target as Element).closest('a, button, input, textarea, select, label');
    if (!event.currentTarget.contains(control)) onTap();
  };
  return (
    // biome-ignore lint/a11y: the tap on the card's text is a shortcut; the button under it does the same.
    <div {...common} onClick={tapped}>
      {/* Beside the card's own controls, not around them: a button can't hold another one. */}
      <button type="button" class={css.open} aria-label={label} onClick={onTap} />
      {children}
    </div>
  );
}

/** A white card that clips what it holds to its corners. */
export function WhiteCard(props: { children: ComponentChildren; padding?: number; testId?: string }) {
  return (
    <div class={css.white} style={{ padding: `${props.padding ?? 16}px` }} data-testid={props.testId}>
      {props.children}
    </div>
  );
}

/** A light panel with a heading. */
export function TitledPanel(props: { title: string; children: ComponentChildren; testId?: string }) {
  return (
    <section class={css.panel} data-testid={props.testId}>
      <h2 class={css.panelTitle}>{props.title}</h2>
      {props.children}
    </section>
  );
}

interface InfoCardProps {
  readonly title: string;
  readonly body: string;
  /** The button shows only with a label and an action. */
  readonly actionLabel?: string;
  readonly onAction?: () => void;
  readonly testId?: string;
}

/** Shown in place of a list: why there is none, and what to do about it. */
export function InfoCard({ title, body, actionLabel, onAction, testId }: InfoCardProps) {
  return (
    <div class={css.info} data-testid={testId}>
      <h2 class={css.infoTitle}>{title}</h2>
      {body && <p class={css.infoBody}>{body}</p>}
      {actionLabel && onAction && (
        <div class={css.infoAction}>
          <TextButton label={actionLabel} onTap={onAction} />
        </div>
      )}
    </div>
  );
}

interface PillTagProps {
  readonly text: string;
  readonly fill: string;
  readonly colour: string;
  readonly height?: number;
  readonly testId?: string;
}

/** A small rounded label. */
export function PillTag({ text, fill, colour, height = 24, testId }: PillTagProps) {
  return (
    <span
      class={css.tag}
      style={{ background: fill, color: colour, minHeight: `${height}px` }}
      data-testid={testId}
    >
      {text}
    </span>
  );
}

/** The same in bolder type, for labels on tiles: "会员", "置顶". */
export function BadgePill({ text, fill, colour }: Pick<PillTagProps, 'text' | 'fill' | 'colour'>) {
  return (
    <span class={`${css.tag} ${css.badge}`} style={{ background: fill, color: colour }}>
      {text}
    </span>
  );
}

/** Marks what only members may use; it does not bar anything itself. */
export function MemberBadge() {
  return <span class={`${css.tag} ${css.member}`}>会员</span>;
}

export function UnderDevelopmentBadge() {
  return <span class={`${css.tag} ${css.coming}`}>待开发</span>;
}
