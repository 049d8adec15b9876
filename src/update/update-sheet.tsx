/*
 * Opens a bottom sheet that joins the facts about a newer version with the panel for fetching it.
 * Closing it doesn't cancel a download, since the downloader outlives the sheet.
 */
import type { StartupConfig } from '../net/startup-config.ts';
import { useLayerTitleId } from '../ui/layers/layers.tsx';
import { showStyledBottomSheet } from '../ui/layers/sheets.tsx';
import { UpdateNotice } from './update-notice.tsx';
import { UpdateDownloadPanel } from './update-panel.tsx';
import css from './update-sheet.module.css';

/** Tells of a newer version that the user may fetch now or later. */
export async function showUpdateSheet(config: StartupConfig): Promise<void> {
  await showStyledBottomSheet((close) => <UpdateSheet config={config} onClose={close} />, {
    testId: 'update-sheet',
  });
}

/**
 * `required` is left out, so the panel offers the button for later, which closes the sheet. The
 * title falls back to `latestVersion` when no package is announced.
 */
function UpdateSheet({ config, onClose }: { config: StartupConfig; onClose: () => void }) {
  return (
    <div class={css.sheet}>
      <h2 class={css.title} id={useLayerTitleId()}>
        发现新版本 {config.updatePackage?.version ?? config.latestVersion}
      </h2>
      <UpdateNotice config={config} />
      <div class={css.panel}>
        <UpdateDownloadPanel config={config} onLater={onClose} />
      </div>
    </div>
  );
}
