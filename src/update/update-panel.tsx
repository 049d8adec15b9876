/*
 * Turns the downloader's state into the one step that the user can take next. `UpdateChoiceState`
 * decides whether and how an update can begin, while the downloader, shared by the whole app,
 * holds progress and errors. Reading their signals during rendering keeps the view current, and
 * taps go back as calls to either object. A panel that is opened again therefore shows a download
 * that is already running.
 */
import { useAppScope } from '../app-scope.ts';
import type { StartupConfig } from '../net/startup-config.ts';
import { useLoadedState } from '../state/use-screen-state.ts';
import { FilledButton, OutlinedButton } from '../ui/inputs/buttons.tsx';
import { InlineMessageBox, NoticeBanner } from '../ui/layers/messages.tsx';
import { ProgressBar } from '../ui/look/progress-bar.tsx';
import { formatPackageSize } from './package-size.ts';
import { UpdateChoiceState } from './update-choice-state.ts';
import type { UpdateDownloader } from './update-downloader.ts';
import css from './update-panel.module.css';

interface UpdateDownloadPanelProps {
  readonly config: StartupConfig;
  /** The running version may no longer be used. */
  readonly required?: boolean;
  /**
   * Offered only when the update is not `required`.
   */
  readonly onLater?: () => void;
  /**
   * Offered only when the update is `required`; `isChecking` then shows its button as busy.
   */
  readonly onCheckAgain?: () => void;
  readonly isChecking?: boolean;
}

/** How far the newer version has come, and what the user can do next. */
export function UpdateDownloadPanel(props: UpdateDownloadPanelProps) {
  const { config, required, onLater, onCheckAgain, isChecking } = props;
  const app = useAppScope();
  const choice = useLoadedState(() => new UpdateChoiceState(app, config));
  const { downloader } = choice;
  // The shared downloader may be busy with another package, or last have handled one; its state
  // then says nothing about this one, and the panel offers to begin. That is also the case when
  // `choice.package` is `undefined`.
  const state = downloader.isAbout(choice.package) ? downloader.state.value : 'idle';
  // 'downloading' gets past the line above only if `isAbout` matched, so `choice.package` is
  // certainly defined in this branch.
  if (state === 'downloading') {
    return (
      <div class={css.panel}>
        <UpdateProgressView downloader={downloader} total={choice.package!.size} />
        <OutlinedButton label="取消下载" testId="update-cancel" onTap={() => downloader.cancel()} />
      </div>
    );
  }
  return (
    <div class={css.panel}>
      {state === 'idle' ? (
        <BeginButton choice={choice} required={required} />
      ) : (
        <NextStep state={state} downloader={downloader} />
      )}
      {required && onCheckAgain && (
        <OutlinedButton label="重新检查" testId="update-retry" busy={isChecking} onTap={onCheckAgain} />
      )}
      {!required && onLater && <OutlinedButton label="稍后" testId="update-later" onTap={onLater} />}
    </div>
  );
}

/**
 * The button has no tap handler until there is some way to begin: a package, a download address or
 * a new build on the host. With a package, `begin` doesn't wait for the download, so `busy` covers
 * only the start and the panel then switches to the progress view.
 */
function BeginButton({ choice, required }: { choice: UpdateChoiceState; required?: boolean }) {
  const requiredLabel = choice.package ? '下载并安装' : '下载新版本';
  return (
    <>
      <InlineMessageBox neutral message={choice.notice.value} testId="update-notice" />
      <FilledButton
        label={required ? requiredLabel : '立即更新'}
        testId={required ? 'update-download' : 'update-now'}
        busy={choice.busy.value}
        onTap={choice.canBegin.value ? () => void choice.begin() : undefined}
      />
    </>
  );
}

interface NextStepProps {
  /**
   * The two other states, 'idle' and 'downloading', are handled by the panel before this view is
   * chosen.
   */
  readonly state: 'needsPermission' | 'installing' | 'failed';
  readonly downloader: UpdateDownloader;
}

function NextStep({ state, downloader }: NextStepProps) {
  switch (state) {
    case 'needsPermission':
      return (
        <>
          <NoticeBanner message="安装新版本需要允许 Tavlo“安装未知应用”。点“去设置”打开 Tavlo 的开关，返回后会继续安装。安装包已下载并校验，不会重复下载。" />
          <FilledButton
            label="去设置"
            testId="update-permission"
            onTap={() => void downloader.openInstallSettings()}
          />
        </>
      );
    // Reached only after the phone has accepted the file. The checked file is kept, so the button
    // hands it over again without a download.
    case 'installing':
      return (
        <>
          <NoticeBanner message="安装包已校验并保存，请在下载列表中打开它。" testId="update-saved" />
          <FilledButton
            label="再保存一次"
            testId="update-install"
            onTap={() => void downloader.installVerified()}
          />
        </>
      );
    case 'failed':
      return (
        <>
          <InlineMessageBox
            message={downloader.error.value || '下载没有完成，请重试。'}
            testId="update-error"
          />
          <FilledButton
            label="重新下载"
            testId="update-retry-download"
            onTap={() => void downloader.retryDownload()}
          />
        </>
      );
  }
}

function UpdateProgressView({ downloader, total }: { downloader: UpdateDownloader; total: number }) {
  const received = downloader.received.value;
  // Rounding down keeps 100% for the end: 699,999 of 700,000 bytes give 99%. The limit of 1 keeps
  // the bar from running over.
  const percent = Math.floor(Math.min(1, received / total) * 100);
  return (
    <div data-testid="update-progress">
      <p class={css.progress}>
        <span>
          正在下载 {formatPackageSize(received)} / {formatPackageSize(total)}
        </span>
        <span class={css.percent} data-testid="update-percent">
          {percent}%
        </span>
      </p>
      <ProgressBar share={percent / 100} label="下载进度" />
    </div>
  );
}
