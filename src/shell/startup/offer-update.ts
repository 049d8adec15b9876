import type { StartupConfig } from '../../net/startup-config.ts';
import type { AppController } from '../app-controller.ts';

/** Tells of a newer version, which the user may fetch now or later. */
export async function offerUpdate(controller: AppController, config: StartupConfig): Promise<void> {
  const { showUpdateSheet } = await import('../../update/update-sheet.tsx');
  await showUpdateSheet(config, () => controller.openUpdateDownloadUrl(config.downloadUrl));
}
