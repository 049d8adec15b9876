/*
 * Draws the storage view, which shows the size of the picture cache and clears it, and the about
 * view, which shows the version, checks for updates and links to legal and help pages. Each view
 * keeps a small state object of its own beside the shared page state: one for the cache, one for
 * the update check. Their signals drive the size text and the busy mark. Links to in-app paths go
 * through the page state, which closes the settings with that route.
 */
import { useEffect } from 'preact/hooks';
import { useAppScope } from '../../../app-scope.ts';
import { appVersion } from '../../../net/app-version.ts';
import { useScreenState } from '../../../state/use-screen-state.ts';
import { showConfirmDialog } from '../../../ui/layers/dialogs.tsx';
import { AppWordmark } from '../../../ui/look/wordmark.tsx';
import { AppRecordNumberRow } from '../../../ui/pages/app-record-row.tsx';
import { SettingsActionButton, SettingsRow } from '../../../ui/pages/settings-rows.tsx';
import { type AppUpdates, formatByteSize, PictureCacheState, UpdateCheckState } from '../app-upkeep-state.ts';
import { RowNotice, type SettingsViewProps } from './view-parts.tsx';
import css from './views.module.css';

export function StorageView({ page }: SettingsViewProps) {
  const { images } = useAppScope();
  const cache = useScreenState(() => new PictureCacheState(images));
  // Reads the size after the first draw, and again only if the state object is replaced. The void
  // matters: an effect's return value is taken as its cleanup function, and a promise is not one.
  useEffect(() => void cache.refreshCacheSize(), [cache]);
  const clear = async () => {
    const isMeant = await showConfirmDialog({
      title: '清理缓存',
      message: '清理本机缓存的图片？不会影响账号里的作品、收藏等数据，之后看图时会重新下载。',
      confirmLabel: '清理',
      confirmTestId: 'set-cache-clear-confirm',
    });
    // Nothing is cleared when the user cancels or when the settings page has closed while the
    // dialog was open.
    if (!isMeant || !page.isShown) return;
    // The message must follow the wait: if clearing rejects, neither the change mark nor the
    // message is reached.
    await cache.clearImageCache();
    page.noteChange();
    page.showMessage('缓存已清理');
  };
  return (
    <>
      <SettingsRow
        title="图片缓存"
        value={formatByteSize(cache.bytes.value)}
        trailing={<SettingsActionButton label="清理" testId="set-cache-clear" onTap={() => void clear()} />}
        noDivider
        testId="set-cache"
      />
      <RowNotice text="缓存是看过的图片，存在本机；清理后再看会重新下载。" />
    </>
  );
}

/**
 * Each entry is an id, a title and a route. The id is the row's key and ends its test id, so
 * 'appeal' gives about-appeal; ids must therefore stay unique.
 */
const settingsLinkRows = [
  ['membership', '高级会员与积分服务规则', '/user-agreement/membership'],
  ['complaints', '侵权投诉与申诉规则', '/user-agreement/complaints'],
  ['appeal', '申诉', '/appeal'],
  ['legal', '经营者与法律信息', '/about'],
  ['manual', '使用手册', '/manual'],
] as const;

interface AboutViewProps extends SettingsViewProps {
  /**
   * Handed to the update check when its state is created.
   */
  readonly updates: AppUpdates;
  /**
   * The caller decides how a document is shown; this view only says which of the two was tapped.
   */
  readonly openLegalDocument: (document: 'terms' | 'privacy') => void;
}

export function AboutView({ page, updates, openLegalDocument }: AboutViewProps) {
  const { openExternalUri } = useAppScope();
  // The update row takes its busy mark from this object, so a running check shows without
  // involving the page state's own running saves.
  const check = useScreenState(() => new UpdateCheckState(updates));
  return (
    <>
      <div class={css.head} data-testid="about-head">
        <span data-testid="about-logo">
          <AppWordmark height={36} />
        </span>
        <p class={css.version} data-testid="about-version">
          v{appVersion}
        </p>
      </div>
      <SettingsRow
        title="检查更新"
        value={`当前版本 ${appVersion}`}
        chevron
        busy={check.busy.value}
        testId="set-app-update"
        onTap={() => void check.checkForUpdate()}
      />
      <SettingsRow title="用户协议" chevron testId="about-terms" onTap={() => openLegalDocument('terms')} />
      <SettingsRow
        title="隐私政策"
        chevron
        testId="about-privacy"
        onTap={() => openLegalDocument('privacy')}
      />
      {settingsLinkRows.map(([id, title, route]) => (
        <SettingsRow
          key={id}
          title={title}
          chevron
          testId={`about-${id}`}
          onTap={() => page.closeWithRoute(route)}
        />
      ))}
      <div class={css.record}>
        <AppRecordNumberRow onOpenUrl={(url) => void openExternalUri(url)} testId="set-app-record" />
      </div>
    </>
  );
}
