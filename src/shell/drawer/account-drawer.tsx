/*
 * Draws what is inside the side drawer: a header, the membership card, the menu in sections, and a
 * row of buttons at the bottom. `isGuest` chooses between two versions: guests get a sign-in
 * header and their own menu, and no card. No state is kept here. The member's header, the card,
 * the menu entries and the help button lead through `onOpenPath`, while signing in, scanning and
 * settings have callbacks of their own.
 */
import { AccountAvatar } from '../../account/avatar/account-avatar.tsx';
import type { AccountSummary } from '../../app-scope.ts';
import { unknownMembership, type VipBarInfo } from '../../billing/vip-bar.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { UserAvatar } from '../../ui/pictures/images.tsx';
import css from './account-drawer.module.css';
import { type DrawerEntry, guestMenu, memberMenu } from './menu.ts';

interface AccountDrawerProps {
  readonly isGuest: boolean;
  /**
   * May be `undefined` for a member too: the header then shows a general name and no handle, and
   * still opens the profile.
   */
  readonly account: AccountSummary | undefined;
  /** `undefined` until it has loaded. */
  readonly vipBar: VipBarInfo | undefined;
  /**
   * Gets the `route` of a menu entry, or one of the fixed paths `/profile`, `/billing` and
   * `/about`.
   */
  readonly onOpenPath: (path: string) => void;
  readonly onSignIn: () => void;
  readonly onScan: () => void;
  readonly onSettings: () => void;
}

/** Who is signed in, and the ways to what is theirs. */
export function AccountDrawer(props: AccountDrawerProps) {
  const { isGuest, account, vipBar, onOpenPath } = props;
  return (
    <div class={css.drawer}>
      <div class={css.list}>
        {isGuest ? (
          <GuestHeader onSignIn={props.onSignIn} />
        ) : (
          <Header account={account} onOpenPath={onOpenPath} />
        )}
        {!isGuest && <MembershipCard info={vipBar} onTap={() => onOpenPath('/billing')} />}
        {(isGuest ? guestMenu : memberMenu).map((entries) => (
          <div key={entries[0]?.id} class={css.section}>
            {entries.map((entry) => (
              <EntryRow key={entry.id} entry={entry} onTap={() => onOpenPath(entry.route)} />
            ))}
          </div>
        ))}
      </div>
      <div class={css.bottom}>
        <BottomButton icon={icons.scan} label="扫一扫" testId="drawer-scan" onTap={props.onScan} />
        <BottomButton
          icon={icons.help}
          label="帮助与客服"
          testId="drawer-support"
          onTap={() => onOpenPath('/about')}
        />
        <BottomButton icon={icons.gear} label="设置" testId="drawer-settings" onTap={props.onSettings} />
      </div>
    </div>
  );
}

/**
 * The avatar and both lines of text lie in one button, so a tap on any of them starts the sign-in.
 */
function GuestHeader({ onSignIn }: { onSignIn: () => void }) {
  return (
    <Pressable class={css.header!} testId="drawer-guest-login" onTap={onSignIn}>
      <UserAvatar size={60} name="" />
      <span class={css.who}>
        <span class={css.name}>游客</span>
        <span class={css.signIn}>登录 / 注册 ›</span>
      </span>
    </Pressable>
  );
}

interface HeaderProps {
  readonly account: AccountSummary | undefined;
  readonly onOpenPath: (path: string) => void;
}

function Header({ account, onOpenPath }: HeaderProps) {
  // Trimmed before the fallback is chosen: a name of nothing but spaces counts as missing and
  // shows "我的".
  const name = account?.displayName.trim() ?? '';
  const handle = account?.handle.trim() ?? '';
  return (
    <Pressable class={css.header!} testId="drawer-who" onTap={() => onOpenPath('/profile')}>
      <span class="for-readers">我的主页：</span>
      <AccountAvatar size={60} account={account} />
      <span class={css.who}>
        <span class={css.name}>{name || '我的'}</span>
        {handle && <span class={css.handle}>@{handle}</span>}
      </span>
    </Pressable>
  );
}

/**
 * The drawer passes `undefined` while the membership loads. That triggers the default, so the card
 * keeps its place and can already be tapped.
 */
function MembershipCard({ info = unknownMembership, onTap }: { info?: VipBarInfo; onTap: () => void }) {
  // `isVip` changes only the style; the texts come ready from `info`.
  const { isVip, title, detail, action } = info;
  return (
    <Pressable class={`${css.membership} ${isVip ? css.vip : ''}`} testId="drawer-vip" onTap={onTap}>
      <span class={css.watermark} aria-hidden="true">
        Tavlo
      </span>
      <span class={css.vipTitle}>{title}</span>
      <span class={css.vipDetail}>{detail}</span>
      <span class={css.vipAction} data-testid="drawer-vip-action">
        {action}
      </span>
      <PathIcon commands={icons.chevronRight} size={14} strokeWidth={2.2} />
    </Pressable>
  );
}

/**
 * `entry.id` becomes part of the test id, so renaming an entry's id also changes what tests look
 * for.
 */
function EntryRow({ entry, onTap }: { entry: DrawerEntry; onTap: () => void }) {
  return (
    <Pressable class={css.entry!} testId={`drawer-${entry.id}`} onTap={onTap}>
      <PathIcon commands={entry.icon} size={19} colour="var(--text-faint)" />
      <span class={css.entryLabel}>{entry.label}</span>
      <PathIcon commands={icons.chevronRight} size={14} strokeWidth={2} colour="var(--text-faint)" />
    </Pressable>
  );
}

interface BottomButtonProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly testId: string;
  readonly onTap: () => void;
}

/**
 * The button is given no separate label: its visible text is what screen readers announce.
 */
function BottomButton({ icon, label, testId, onTap }: BottomButtonProps) {
  return (
    <Pressable class={css.action!} testId={testId} onTap={onTap}>
      <span class={css.actionIcon}>
        <PathIcon commands={icon} />
      </span>
      {label}
    </Pressable>
  );
}
