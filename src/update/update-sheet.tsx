import { appVersion } from '../net/app-version.ts';
import type { StartupConfig } from '../net/startup-config.ts';
import { FilledButton, OutlinedButton } from '../ui/inputs/buttons.tsx';
import { useLayerTitleId } from '../ui/layers/layers.tsx';
import { InlineMessageBox } from '../ui/layers/messages.tsx';
import { showStyledBottomSheet } from '../ui/layers/sheets.tsx';
import css from './update-sheet.module.css';

/** Tells of a newer version that the user may fetch now or later. */
export async function showUpdateSheet(config: StartupConfig, onDownload: () => void): Promise<void> {
  await showStyledBottomSheet(
    (close) => <UpdateSheet config={config} onDownload={onDownload} onClose={close} />,
    {
      testId: 'update-sheet',
    },
  );
}

interface UpdateSheetProps {
  readonly config: StartupConfig;
  readonly onDownload: () => void;
  readonly onClose: () => void;
}

function UpdateSheet({ config, onDownload, onClose }: UpdateSheetProps) {
  const { updatePackage, latestVersion, downloadUrl } = config;
  const canDownload = downloadUrl.trim() !== '';
  const facts = [
    `当前 ${appVersion}`,
    updatePackage && `大小 ${formatPackageSize(updatePackage.size)}`,
    updatePackage?.releasedAt && `${updatePackage.releasedAt} 发布`,
  ];
  return (
    <div class={css.sheet}>
      <h2 class={css.title} id={useLayerTitleId()}>
        发现新版本 {updatePackage?.version ?? latestVersion}
      </h2>
      <p class={css.meta} data-testid="update-meta">
        {facts.filter(Boolean).join(' · ')}
      </p>
      {updatePackage?.notes && (
        <p class={css.notes} data-testid="update-notes">
          {updatePackage.notes}
        </p>
      )}
      <div class={css.buttons}>
        {!canDownload && <InlineMessageBox neutral message="下载地址暂未提供，请稍后再试，或到网站下载。" />}
        <FilledButton label="立即更新" testId="update-now" onTap={canDownload ? onDownload : undefined} />
        <OutlinedButton label="稍后" testId="update-later" onTap={onClose} />
      </div>
    </div>
  );
}

function formatPackageSize(bytes: number): string {
  if (bytes >= 1024 * 1024) return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
  return bytes < 1024 ? `${bytes} B` : `${Math.round(bytes / 1024)} KB`;
}
