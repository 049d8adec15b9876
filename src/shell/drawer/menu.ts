/*
 * Lists the drawer's entries as plain data, one menu for guests and one for members, each divided
 * into sections. The order here is the order on the screen, and a tap opens the entry's `route`.
 */
import { type IconCommands, icons } from '../../ui/look/icons.tsx';

export interface DrawerEntry {
  /**
   * Serves as the row's key, and the first id of a section also as the section's key: no two
   * sections of a menu may begin with the same one.
   */
  readonly id: string;
  readonly label: string;
  readonly route: string;
  readonly icon: IconCommands;
}

/**
 * Shared by both menus, so a change reaches guests and members.
 */
const more: DrawerEntry = { id: 'more', label: '更多', route: '/mini-apps', icon: icons.grid };

const help: DrawerEntry = {
  id: 'help',
  label: '使用手册',
  route: '/manual',
  icon: ['p:M4 5a2 2 0 0 1 2-2h13v16H6a2 2 0 0 0-2 2V5Z', 'p:M4 19a2 2 0 0 1 2-2h13'],
};

/**
 * Not just a shorter member menu: the agreement and the privacy policy are listed only here.
 */
export const guestMenu: readonly (readonly DrawerEntry[])[] = [
  [more],
  [
    help,
    { id: 'terms', label: '用户协议', route: '/user-agreement', icon: icons.document },
    { id: 'privacy', label: '隐私政策', route: '/user-agreement/privacy', icon: icons.document },
  ],
];

export const memberMenu: readonly (readonly DrawerEntry[])[] = [
  [
    { id: 'profile', label: '个人主页', route: '/profile', icon: icons.person },
    { id: 'history', label: '浏览记录', route: '/history', icon: icons.clock },
    { id: 'favorites', label: '收藏', route: '/favorites', icon: icons.star },
    { id: 'drafts', label: '上传草稿', route: '/upload', icon: icons.add },
    {
      id: 'library',
      label: '私人图库',
      route: '/library',
      icon: ['r:4,5,7,7,1.5', 'r:13,5,7,7,1.5', 'r:4,14,7,6,1.5', 'r:13,14,7,6,1.5'],
    },
    { id: 'creator', label: '我的创作者卡片', route: '/creator/home', icon: icons.creatorCard },
    more,
  ],
  [{ id: 'moderation', label: '我的举报与申诉', route: '/account/moderation', icon: icons.document }, help],
];
