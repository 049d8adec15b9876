import type { AccountSummary } from '../../app-scope.ts';
import { UserAvatar } from '../../ui/pictures/images.tsx';

/** The signed-in user's picture, or the first letter of the name; before there is one, of the handle. */
export const AccountAvatar = ({ account, size }: { account: AccountSummary | undefined; size: number }) => (
  <UserAvatar
    size={size}
    name={account?.displayName.trim() || account?.handle || ''}
    url={account?.avatarUrl}
  />
);
