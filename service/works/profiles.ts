/*
 * Describes a user's profile and serves the lists behind its tabs. `tabsOf` decides which lists a
 * viewer may see, and both the description and the list routes ask it, so a hidden tab and its
 * address are closed together. Every route with an id first resolves the account through
 * `accountOf`, which treats a banned one as not found. The lists themselves are built elsewhere
 * and cut into pages by the desk.
 */
import { identityCatalog } from '../../src/account/editors/profile-choices.ts';
import type { Account } from '../accounts/account.ts';
import { Members } from '../billing/members.ts';
import { regionByCode } from '../catalog/regions.ts';
import { type Call, get, type Handler, type Json, notFound, openGet, type Route } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import type { WorkDesk } from './desk.ts';
import { worksBy, worksDone } from './work-lists.ts';
import type { WorkList } from './work-pages.ts';

/** The lists of a profile that this user may see. */
function tabsOf(account: Account, userId: number): string[] {
  // The history is offered to the owner alone, whatever the preferences say.
  if (account.id === userId) return ['works', 'favorites', 'history'];
  return account.preferences.favoritesPrivate ? ['works'] : ['works', 'favorites'];
}

export const profileRoutes = (desk: WorkDesk): Route[] => {
  const { works, follows, accounts } = desk;
  const members = new Members(desk.context);

  const accountOf = (call: Call): Account => {
    const account = accounts.get(idOf(call));
    if (account.banned) throw notFound('用户不存在。');
    return account;
  };

  // Two counts use different viewers on purpose: works are counted as this viewer may see them,
  // while likes are summed over what user 0, a guest, would see. The sum of likes is therefore the
  // same for everybody, and the owner's own view doesn't add likes of works that guests can't see.
  const describe = (account: Account, userId: number): Json => {
    const { id, regions, regionsPublic, identities } = account;
    const isOwn = id === userId;
    // These names also become the last part of the list addresses, so each needs a route of the
    // same name below.
    const tabs = tabsOf(account, userId);
    // Hidden regions turn into an empty text in the reply, not into an error or a missing field.
    const cities = isOwn || regionsPublic ? regions : [];
    // Only the first identity can give a badge, and only when the catalog knows it; further ones
    // are ignored.
    const [role = ''] = identities;
    return {
      user: {
        user_id: id,
        username: account.handle,
        display_name: account.displayName,
        avatar_url: account.avatarUrl,
        avatar_review_pending: false,
      },
      is_own: isOwn,
      // Guests and the user himself have nothing to follow.
      ...(userId !== 0 && !isOwn && { is_following: follows.isFollowing(userId, id) }),
      counts: {
        works: works.madeBy(id, userId).length,
        followers: follows.followersOf(id).length,
        following: follows.followedBy(id).length,
        likes: works.madeBy(id, 0).reduce((sum, { likes }) => sum + likes.length, 0),
      },
      tabs,
      lists: Object.fromEntries(tabs.map((tab) => [tab, `/api/app/v1/profile/${id}/${tab}`])),
      membership: { tier_code: members.isMember(id) ? '1' : '0' },
      ...(identityCatalog.has(role) && { role_badge: { label: identityCatalog.get(role) } }),
      bio: account.bio,
      active_regions: cities.map((code) => regionByCode(code)?.short).join('、'),
    };
  };

  /** A list behind a tab; whoever doesn't see the tab doesn't get the list either. */
  const list =
    (tab: string, of: (ownerId: number, userId: number) => WorkList): Handler =>
    (call) => {
      const account = accountOf(call);
      // Checked on each request, as the address can be called without loading the profile first.
      // Once the owner makes favourites private, others get a 404 here.
      if (!tabsOf(account, call.userId).includes(tab)) throw notFound('这个列表没有公开。');
      return desk.page(call.query, call.userId, of(account.id, call.userId));
    };

  const path = '/api/app/v1/profile/:id';
  // The first route takes no id: the signed-in user is both owner and viewer, so it passes neither
  // `accountOf` nor the check of tabs.
  return [
    get('/api/profile/works', ({ query, userId }) => desk.page(query, userId, worksBy(desk, userId, userId))),
    openGet(path, (call) => describe(accountOf(call), call.userId)),
    openGet(
      `${path}/works`,
      list('works', (ownerId, userId) => worksBy(desk, ownerId, userId)),
    ),
    openGet(
      `${path}/favorites`,
      list('favorites', (ownerId) => worksDone(desk, ownerId, 'favorites')),
    ),
    openGet(
      `${path}/history`,
      list('history', (ownerId) => worksDone(desk, ownerId, 'views')),
    ),
  ];
};
