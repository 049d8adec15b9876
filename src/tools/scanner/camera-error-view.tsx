import type { ComponentChildren } from 'preact';
import type { CameraFault } from '../../platform/camera.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import css from './camera-error-view.module.css';

interface CameraErrorViewProps {
  readonly fault: CameraFault;
  /** After a refusal: a tap makes the system ask once more. */
  readonly canAskAgain: boolean;
  readonly onRetry: () => void;
  readonly onOpenSettings: () => void;
}

const refusedText = '扫一扫要用相机识别创作者卡片和作品的二维码，画面只在手机上识别、不会上传。';

/** Why the camera is off, and the way on. */
export function CameraErrorView({ fault, canAskAgain, onRetry, onOpenSettings }: CameraErrorViewProps) {
  if (fault === 'denied') {
    return (
      <ErrorText
        title="需要相机权限"
        text={canAskAgain ? refusedText : `${refusedText}可以在系统设置里为 Tavlo 打开相机权限。`}
        testId="scan-denied"
      >
        {canAskAgain ? (
          <Pressable class={css.button!} testId="scan-ask-again" onTap={onRetry}>
            允许使用相机
          </Pressable>
        ) : (
          <Pressable class={css.button!} testId="scan-open-settings" onTap={onOpenSettings}>
            去设置开启
          </Pressable>
        )}
      </ErrorText>
    );
  }
  return (
    <ErrorText
      title="相机暂时无法使用"
      text={
        fault === 'busy' ? '没能打开相机。它可能正被其他应用使用，关掉那个应用后再试。' : '没能打开相机。'
      }
      testId="scan-unavailable"
    >
      {fault !== 'unsupported' && (
        <Pressable class={css.button!} testId="scan-retry" onTap={onRetry}>
          重试
        </Pressable>
      )}
    </ErrorText>
  );
}

interface ErrorTextProps {
  readonly title: string;
  readonly text: string;
  readonly testId: string;
  readonly children: ComponentChildren;
}

function ErrorText({ title, text, testId, children }: ErrorTextProps) {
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
