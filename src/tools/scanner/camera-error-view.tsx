/*
 * Turns a camera fault into a message with at most one button. A refusal leads either to another
 * request or to the system settings, and other faults lead to a retry where that can help.
 * `CameraErrorView` picks the words and the action, `ErrorText` lays them out, and `WhiteButton`
 * shows a spinner while the camera is being tried.
 */
import type { ComponentChildren } from 'preact';
import type { CameraFault } from '../../platform/camera.ts';
import { type ButtonProps, Pressable } from '../../ui/inputs/buttons.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import css from './camera-error-view.module.css';

interface CameraErrorViewProps {
  readonly fault: CameraFault;
  /** The user has refused the camera, and the system would ask once more. */
  readonly canAskAgain: boolean;
  /** The camera is being tried again, which takes seconds while another app uses it. */
  readonly isTrying: boolean;
  /**
   * Serves both the button that asks for permission again and the plain retry.
   */
  readonly onRetry: () => void;
  readonly onOpenSettings: () => void;
}

/**
 * Stands alone while the system can still ask; otherwise a sentence about the settings is appended
 * to it.
 */
const refusedText = '扫一扫要用相机识别创作者卡片和作品的二维码，画面只在手机上识别、不会上传。';

/** Why the camera is off, and what the user can do. */
export function CameraErrorView(props: CameraErrorViewProps) {
  const { fault, canAskAgain, isTrying, onRetry, onOpenSettings } = props;
  // Once the system no longer asks, another request would change nothing, so the button opens the
  // settings instead.
  if (fault === 'denied') {
    return (
      <ErrorText
        title="需要相机权限"
        text={canAskAgain ? refusedText : `${refusedText}可以在系统设置里为 Tavlo 打开相机权限。`}
        testId="scan-denied"
      >
        {canAskAgain ? (
          <WhiteButton label="允许使用相机" testId="scan-ask-again" busy={isTrying} onTap={onRetry} />
        ) : (
          <WhiteButton
            label="去设置开启"
            testId="scan-open-settings"
            busy={isTrying}
            onTap={onOpenSettings}
          />
        )}
      </ErrorText>
    );
  }
  // Covers each fault other than a refusal. Only "busy" names a likely cause, and "unsupported"
  // gets no button, since trying again can't add a missing camera function.
  return (
    <ErrorText
      title="相机暂时无法使用"
      text={
        fault === 'busy' ? '没能打开相机。它可能正被其他应用使用，关掉那个应用后再试。' : '没能打开相机。'
      }
      testId="scan-unavailable"
    >
      {fault !== 'unsupported' && (
        <WhiteButton label="重试" testId="scan-retry" busy={isTrying} onTap={onRetry} />
      )}
    </ErrorText>
  );
}

/**
 * The label is taken out of the props and drawn as a child, next to the spinner; the rest goes to
 * `Pressable` unchanged.
 */
function WhiteButton({ label, ...press }: ButtonProps) {
  return (
    <Pressable {...press} class={css.button!}>
      {press.busy && <Spinner size={18} />}
      {label}
    </Pressable>
  );
}

interface ErrorTextProps {
  readonly title: string;
  readonly text: string;
  readonly testId: string;
  readonly children: ComponentChildren;
}

function ErrorText({ title, text, testId, children }: ErrorTextProps) {
  // The alert role lets screen readers announce the message when it appears, without moving the
  // focus.
  return (
    <div class={css.scroller} data-testid={testId}>
      <div class={css.content} role="alert">
        <h2 class={css.title}>{title}</h2>
        <p class={css.text}>{text}</p>
        {children}
      </div>
    </div>
  );
}
