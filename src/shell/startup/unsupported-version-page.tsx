/*
 * Tells the user that the running version is refused, and offers the ways on. Where a package can
 * be installed, the update panel is loaded on demand and replaces the plain buttons. Checking
 * again goes through the same `UnsupportedVersionState` either way, and its `doing` signal says
 * which step is under way.
 */
import { useEffect, useState } from 'preact/hooks';
import { appVersion } from '../../net/app-version.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { AppWordmark } from '../../ui/look/wordmark.tsx';
import { NoticePage } from '../../ui/pages/notice-page.tsx';
import type { AppController } from '../app-controller.ts';
import { UnsupportedVersionState } from './unsupported-version-state.ts';

/** This version of the app no longer works with the service. */
export function UnsupportedVersionPage({ controller }: { controller: AppController }) {
  const { deps, latestVersion, requiredDownloadUrl } = controller;
  const config = controller.config.value;
  const state = useScreenState(() => new UnsupportedVersionState(controller));
  const installs = useInstallViews(state.canInstall);
  // An address of mere blanks counts as none: the download button is left out, and without the
  // panel the note names the service's host instead.
  const hasDownload = requiredDownloadUrl.trim() !== '';
  const latest = latestVersion ? `最新版本 ${latestVersion}` : '最新版本';
  // While a step runs, neither plain button takes a tap, but only the one whose step it is looks
  // busy.
  const doing = state.doing.value;
  return (
    <NoticePage
      art={<AppWordmark height={44} />}
      title="请更新 Tavlo App"
      text={`当前版本 ${appVersion} 已不再支持，请更新到${latest}后继续使用。`}
      note={
        hasDownload || installs
          ? undefined
          : `下载地址暂未提供，请稍后点“重新检查”，或到 ${deps.service.primary.host} 下载。`
      }
      details={config && installs && <installs.UpdateNotice config={config} />}
      testId="update-required"
    >
      {config && installs ? (
        <installs.UpdateDownloadPanel
          config={config}
          required
          isChecking={doing === 'check'}
          onCheckAgain={() => void state.checkAgain()}
        />
      ) : (
        <>
          {hasDownload && (
            <FilledButton
              label="下载新版本"
              testId="update-download"
              busy={doing === 'download'}
              onTap={doing ? undefined : () => void state.download()}
            />
          )}
          <OutlinedButton
            label="重新检查"
            testId="update-retry"
            busy={doing === 'check'}
            onTap={doing ? undefined : () => void state.checkAgain()}
          />
        </>
      )}
    </NoticePage>
  );
}

/**
 * Merges both modules into one object, so the page gets the notice and the panel together or
 * neither of them.
 */
const loadInstallViews = async () => ({
  ...(await import('../../update/update-notice.tsx')),
  ...(await import('../../update/update-panel.tsx')),
});

/** `undefined` until their code has loaded, or if that fails: then the page shows its plain buttons. */
function useInstallViews(isWanted: boolean) {
  const [views, setViews] = useState<Awaited<ReturnType<typeof loadInstallViews>>>();
  useEffect(() => {
    // `isWanted` can turn true after the first render, and the effect then runs again. The empty
    // handler keeps a failed import from becoming an unhandled rejection.
    if (isWanted) loadInstallViews().then(setViews, () => {});
  }, [isWanted]);
  return views;
}
