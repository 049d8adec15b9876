import { effect, type ReadonlySignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useCallback, useLayoutEffect, useRef } from 'preact/hooks';
import { TextButton, TextLinkButton } from '../inputs/buttons.tsx';
import css from './dialogs.module.css';
import { useFoot } from './keyboard-room.tsx';
import { type LayerOptions, layers } from './layer-stack.ts';
import { useBack, useLayerTitleId, useLeave, useUnsavedQuestion, useUnsavedWork } from './layers.tsx';

/** Opens a dialog; resolves to what it was closed with, to `undefined` when it was dismissed. */
export function showDialog<T = true>(
  render: (close: (result?: T) => void) => ComponentChildren,
  options?: LayerOptions,
): Promise<T | undefined> {
  return layers.open('dialog', render, options);
}

interface ConfirmOptions {
  readonly title?: string;
  readonly message: string;
  readonly confirmLabel: string;
  readonly cancelLabel?: string;
  /** The action cannot be undone. */
  readonly danger?: boolean;
  readonly confirmTestId?: string;
  readonly cancelTestId?: string;
  readonly testId?: string;
  /** Closes the question when it aborts. */
  readonly until?: AbortSignal;
}

/** Asks a question; true only when the user says yes. */
export const showConfirmDialog = async (options: ConfirmOptions): Promise<boolean> =>
  (await showTwoWayDialog(options)) === true;

/** The same for a choice between two actions: `undefined` when the user takes neither. */
export function showTwoWayDialog(options: ConfirmOptions): Promise<boolean | undefined> {
  const { title, message, confirmLabel, cancelLabel = '取消', danger, testId, until } = options;
  return showDialog<boolean>(
    (close) => (
      <DialogFrame
        title={title}
        actions={
          <>
            <TextButton
              label={cancelLabel}
              testId={options.cancelTestId ?? 'confirm-cancel'}
              onTap={() => close(false)}
            />
            <TextButton
              label={confirmLabel}
              tone={danger ? 'danger' : 'ink'}
              testId={options.confirmTestId ?? 'confirm-ok'}
              onTap={() => close(true)}
            />
          </>
        }
      >
        {message}
      </DialogFrame>
    ),
    { testId, label: title ?? message, until },
  );
}

/** True when the user gives up what was typed and not saved. */
export const confirmDropInput = (until?: AbortSignal): Promise<boolean> =>
  showConfirmDialog({
    until,
    message: '还没有保存，要放弃这次填写的内容吗？',
    confirmLabel: '放弃',
    cancelLabel: '继续填写',
    danger: true,
    confirmTestId: 'drop-input',
  });

const confirmLeaveSave = (until: AbortSignal): Promise<boolean> =>
  showConfirmDialog({
    until,
    message: '正在保存，要现在离开吗？',
    confirmLabel: '离开',
    cancelLabel: '留下',
    confirmTestId: 'leave-save',
  });

interface UnsavedForm {
  readonly busy?: ReadonlySignal<boolean>;
}

/**
 * Going back asks first while a form has unsaved input, or is being saved; so does whatever else closes its page or
 * sheet, such as a link from outside. The question closes by itself when the save has ended or the view is gone. When
 * the user leaves a screen in another way, as by a tab, nothing is asked: the screen is kept as it is.
 */
export function useUnsavedInput(findUnsaved: () => UnsavedForm | undefined): void {
  const latest = useRef(findUnsaved);
  latest.current = findUnsaved;
  useUnsavedWork(useCallback(() => latest.current() !== undefined, []));
  const leave = useLeave();
  const leaves = useRef(false);
  const settle = useRef<() => void>(undefined);
  useLayoutEffect(() => () => settle.current?.(), []);
  const ask = (): Promise<boolean> | undefined => {
    const form = findUnsaved();
    if (!form) return undefined;
    const { busy } = form;
    const settled = new AbortController();
    const isSaving = busy?.peek() === true;
    const stop = effect(() => {
      if (!latest.current() || (isSaving && !busy.value)) settled.abort();
    });
    settle.current = () => settled.abort();
    return (isSaving ? confirmLeaveSave : confirmDropInput)(settled.signal).finally(stop);
  };
  const answer = () => {
    const question = leaves.current ? undefined : ask();
    void question?.then((isMeant) => {
      if (!isMeant) return;
      leaves.current = true;
      leave();
      leaves.current = false;
    });
    return question !== undefined;
  };
  useUnsavedQuestion(ask);
  // Asked last, so that a drawer or menu in the view closes first.
  useBack(answer, { last: true });
}

/** Tells something and waits until the user has closed it. */
export async function showNoticeDialog(text: string): Promise<void> {
  await showDialog((close) => (
    <DialogFrame
      title="提示"
      actions={<TextButton label="知道了" testId="notice-ok" onTap={() => close()} />}
    >
      {text}
    </DialogFrame>
  ));
}

interface DialogFrameProps {
  readonly title?: string;
  readonly titleTestId?: string;
  /** Text or views; scrolls when it is long. */
  readonly children: ComponentChildren;
  /** `TextButton`s, with the main one last. */
  readonly actions: ComponentChildren;
}

/** The look of a plain dialog: title, text, and its buttons at the end. */
export function DialogFrame({ title, titleTestId, children, actions }: DialogFrameProps) {
  const titleId = useLayerTitleId();
  const [lastPart, below] = useFoot(actions, css.actions!);
  return (
    <div class={css.frame}>
      <div class={css.scroller}>
        {title && (
          <h2 class={css.title} id={titleId} data-testid={titleTestId}>
            {title}
          </h2>
        )}
        <div class={css.text}>{children}</div>
        {lastPart}
      </div>
      {below}
    </div>
  );
}

interface DialogCardProps {
  readonly title: string;
  /** Beside the title, such as a button that closes the card. */
  readonly trailing?: ComponentChildren;
  readonly titleTestId?: string;
  readonly children: ComponentChildren;
  readonly mainButton: ComponentChildren;
  readonly secondaryButton?: ComponentChildren;
  readonly testId?: string;
}

/** A centred card with its buttons below each other, as a dialog or in a page of its own. */
export function DialogCard(props: DialogCardProps) {
  const { title, trailing, titleTestId, children, mainButton, secondaryButton, testId } = props;
  const titleId = useLayerTitleId();
  return (
    <div class={css.card} data-testid={testId}>
      <div class={css.cardScroller}>
        <div class={css.cardHead}>
          <h2 class={css.cardTitle} id={titleId} data-testid={titleTestId}>
            {title}
          </h2>
          {trailing}
        </div>
        {children}
      </div>
      <div class={css.cardButtons}>
        {mainButton}
        {secondaryButton}
      </div>
    </div>
  );
}

interface AgreementLinksProps {
  readonly lead: string;
  readonly joiner?: string;
  readonly tail?: string;
  readonly onTerms: () => void;
  readonly onPrivacy: () => void;
  readonly termsTestId: string;
  readonly privacyTestId: string;
}

/** One sentence with links to both legal documents. */
export function AgreementLinksText(props: AgreementLinksProps) {
  const { lead, joiner = '和', tail = '' } = props;
  return (
    <p class={css.agreement}>
      {lead}
      <DocumentLink label="《用户协议》" testId={props.termsTestId} onTap={props.onTerms} />
      {joiner}
      <DocumentLink label="《隐私政策》" testId={props.privacyTestId} onTap={props.onPrivacy} />
      {tail}
    </p>
  );
}

function DocumentLink(props: { label: string; testId: string; onTap: () => void }) {
  return (
    <span class={css.documentLink}>
      <TextLinkButton {...props} size={15} weight={800} />
    </span>
  );
}
