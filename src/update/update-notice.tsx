/*
 * Shows the running version with the size, release date and notes of the announced package, as far
 * as they are known.
 */
import { appVersion } from '../net/app-version.ts';
import type { StartupConfig } from '../net/startup-config.ts';
import { formatPackageSize } from './package-size.ts';
import css from './update-notice.module.css';

/** What there is to know about the newer version. */
export function UpdateNotice({ config: { updatePackage } }: { config: StartupConfig }) {
  // Missing facts are filtered out before joining, so no stray separator appears: without a
  // package, only the current version remains.
  const facts = [
    `当前 ${appVersion}`,
    updatePackage && `大小 ${formatPackageSize(updatePackage.size)}`,
    updatePackage?.releasedAt && `${updatePackage.releasedAt} 发布`,
  ];
  return (
    <>
      <p class={css.meta} data-testid="update-meta">
        {facts.filter(Boolean).join(' · ')}
      </p>
      {updatePackage?.notes && (
        <p class={css.notes} data-testid="update-notes">
          {updatePackage.notes}
        </p>
      )}
    </>
  );
}
