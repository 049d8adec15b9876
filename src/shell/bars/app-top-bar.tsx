/*
 * Draws the bar from left to right: the way back or the menu, an optional search field, the scan
 * button, and then either sign-in or the bell. It keeps no state of its own. The caller hands in
 * the values, and taps go back out through callbacks; the search field instead talks straight to
 * the `SearchBarState` it was given.
 */
import type { SearchBarState } from '../../state/search-bar-state.ts';
import { Pressable, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { TextControl } from '../../ui/inputs/text-control.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { TopBarFrame } from '../../ui/pages/page-frames.tsx';
import css from './app-top-bar.module.css';

export interface AppTopBarProps {
  readonly isGuest: boolean;
  /**
   * Not used for guests, who get the sign-in button in place of the bell.
   */
  readonly unreadCount: number;
  readonly onMenu: () => void;
  readonly onScan: () => void;
  readonly onSignIn: () => void;
  readonly onNotifications: () => void;
  /** With it, a back button replaces the logo and the search field. */
  readonly onBack?: () => void;
  /**
   * Without it the middle element is still rendered, but empty.
   */
  readonly search?: SearchBarState;
}

/** The bar over the main pages of the app. */
export function AppTopBar(props: AppTopBarProps) {
  const { isGuest, onBack, search } = props;
  return (
    <TopBarFrame testId="top-bar" lineTestId="top-bar-line">
      {onBack ? (
        <TopIconButton icon={icons.back} label="返回" testId="top-back" onTap={onBack} />
      ) : (
        <div class={css.menu} data-testid="top-avatar">
          <Pressable class={css.logo!} label="打开菜单" testId="top-menu" onTap={props.onMenu}>
            <span class={css.tint} data-testid="top-logo" />
          </Pressable>
        </div>
      )}
      <div class={css.middle}>{!onBack && search && <TopSearchField search={search} />}</div>
      <TopIconButton icon={icons.scan} label="扫一扫" testId="top-scan" onTap={props.onScan} />
      {isGuest ? (
        <Pressable class={css.signIn!} testId="top-login" onTap={props.onSignIn}>
          登录
        </Pressable>
      ) : (
        <TopBellButton count={props.unreadCount} onTap={props.onNotifications} />
      )}
    </TopBarFrame>
  );
}

/** The bell, with how many notifications are unread. */
function TopBellButton({ count, onTap }: { count: number; onTap: () => void }) {
  // The spoken label and the badge cut the number at the same point: 99 reads "99" in both, 100
  // reads "99+" in both. At zero the label loses its number and the badge is not drawn.
  return (
    <Pressable
      class={css.bell!}
      label={count > 0 ? `通知，${count > 99 ? '99+' : count} 条未读` : '通知'}
      testId="top-bell"
      onTap={onTap}
    >
      <PathIcon commands={icons.bell} />
      {count > 0 && (
        <span class={css.dot} data-testid="top-bell-dot">
          <span class={css.badge} data-testid="top-bell-count">
            {count > 99 ? '99+' : count}
          </span>
        </span>
      )}
    </Pressable>
  );
}

/**
 * The text lives in `search`, not here: input goes to `search.type`, and the field shows what
 * `search.text` then holds.
 */
function TopSearchField({ search }: { search: SearchBarState }) {
  return (
    <search class={css.search} data-testid="top-search">
      <PathIcon commands={icons.search} size={16} />
      <TextControl
        class={css.query}
        value={search.text}
        onInput={(text) => search.type(text)}
        onSubmit={(text) => search.submit(text)}
        keyboard="search"
        label="搜索"
        hint="搜索角色、作品、动作"
        testId="search-query"
      />
    </search>
  );
}
