/*
 * Builds the menu of actions for the picture on show, opens it as a layer and runs what the user
 * picks. The layer gets a function instead of a finished list, so that the entries are worked out
 * anew at each rendering from the work, the guest state and the work's rights. A tap does not run
 * an entry directly: it closes the layer with that entry, and the function that opened the layer
 * then calls the action.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { AppScope } from '../../app-scope.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { menuItems, moveInMenu } from '../../ui/layers/menus.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { openImageViewer } from '../viewer/open-image-viewer.tsx';
import type { WorkOrigin } from '../work-origin.ts';
import css from './action-menu.module.css';
import type { ArtworkDetailState } from './artwork-detail-state.ts';

interface DetailMenuItem {
  readonly key: string;
  readonly icon?: IconCommands;
  readonly label: string;
  readonly action: () => void;
}

/** The menu for the picture shown. Entries appear once the work's details have loaded. */
function actionMenuItems(
  app: AppScope,
  state: ArtworkDetailState,
  origin: WorkOrigin,
): readonly DetailMenuItem[] {
  const work = state.currentImage.value;
  const actions = state.actionsOf(work);
  const isGuest = app.isGuest.value;
  // Two steps: the quality is fixed while the list is built, and the viewer opens at the tap. The
  // origin goes along, so the viewer knows from which list the work was opened.
  const view = (quality: 'high' | 'original') => () => openImageViewer(app, { work, quality, ...origin });
  const items: (DetailMenuItem | false)[] = [
    { key: 'menu-hd', icon: icons.eye, label: '查看高清', action: view('high') },
    work.originalViewable && {
      key: 'menu-original',
      icon: icons.image,
      label: '查看原图',
      action: view('original'),
    },
    work.can('is_own') && {
      key: 'menu-download',
      icon: icons.download,
      label: work.can('can_retrieve_original') ? '下载 / 取回无损原图' : '下载',
      action: () => app.openPath(`/original-archive/${work.imageId}`),
    },
    !isGuest && {
      key: 'menu-share-link',
      icon: icons.link,
      label: '分享链接',
      action: () => void actions.shareLink(),
    },
    !isGuest && {
      key: 'menu-poster',
      icon: icons.share,
      label: '生成分享图 / 海报',
      action: () => app.openPath(work.path),
    },
    { key: 'menu-mirror', icon: mirrorIcon, label: '镜像', action: () => state.mirror() },
    { key: 'menu-rotate', icon: icons.refresh, label: '旋转', action: () => state.turn() },
    work.can('can_report') && {
      key: 'menu-report',
      label: '举报',
      action: () => void actions.reportImage(),
    },
  ];
  // A condition that fails leaves `false` in its place, which keeps the order of the other entries
  // fixed. Here these gaps go.
  return items.filter((item) => item !== false);
}

export async function showActionMenu(
  app: AppScope,
  state: ArtworkDetailState,
  origin: WorkOrigin,
): Promise<void> {
  const chosen = await layers.open<DetailMenuItem>('menu', (close) => (
    <ActionMenu itemsNow={() => actionMenuItems(app, state, origin)} onChoose={close} />
  ));
  // Runs after the menu has closed, so a page or viewer that the action opens does not come to lie
  // under it. Without a choice there is no entry and nothing runs.
  chosen?.action();
}

interface ActionMenuProps {
  /** The work's details may come while the menu is open. */
  readonly itemsNow: () => readonly DetailMenuItem[];
  readonly onChoose: (item: DetailMenuItem) => void;
}

function ActionMenu({ itemsNow, onChoose }: ActionMenuProps) {
  // Called while rendering: the signals read in there make the open menu render again when they
  // change.
  const items = itemsNow();
  const menu = useRef<HTMLDivElement>(null);
  // The empty list of dependencies gives the focus once. Entries that arrive later leave it where
  // the user has moved it.
  useLayoutEffect(() => menuItems(menu.current!)[0]?.focus({ preventScroll: true }), []);
  // The joined keys change when entries come or go, not when a label alone changes:
  // "menu-hd,menu-mirror" becomes "menu-hd,menu-original,menu-mirror" once the original may be
  // seen.
  useChangeUnderFinger(items.map(({ key }) => key).join());
  return (
    <div
      ref={menu}
      class={css.menu}
      role="menu"
      aria-label="更多"
      data-testid="detail-menu"
      onKeyDown={moveInMenu}
    >
      {items.map((item) => (
        <button
          key={item.key}
          type="button"
          role="menuitem"
          class={css.item}
          data-testid={item.key}
          onClick={() => onChoose(item)}
        >
          {item.icon && <PathIcon commands={item.icon} size={18} colour="var(--text-secondary)" />}
          {item.label}
        </button>
      ))}
    </div>
  );
}

/**
 * May stand below its use, because the entries are first built when a menu opens, long after the
 * module has run.
 */
const mirrorIcon = ['p:M12 3v18', 'p:M9 7 3.5 17H9ZM15 7l5.5 10H15Z'];
