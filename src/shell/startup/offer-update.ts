import type { StartupConfig } from '../../net/startup-config.ts';

/** Tells of a newer version, which the user may fetch now or later. */
export async function offerUpdate(config: StartupConfig): Promise<void> {
  const { showUpdateSheet } = await import('../../update/update-sheet.tsx');
  await showUpdateSheet(config);
}
