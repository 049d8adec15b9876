import { validateApiPath } from '../../net/in-app-path.ts';
import {
  asJsonMap,
  asStringList,
  isJsonObject,
  type JsonObject,
  jsonIntOr,
  textOrEmpty,
} from '../../values/json.ts';

const countKeys = ['works', 'followers', 'following', 'likes'] as const;

export type ProfileCounts = Readonly<Record<(typeof countKeys)[number], number>>;

/** A user, as others and the user see them. */
export interface ProfileRecord {
  readonly userId: number;
  readonly username: string;
  /** The username where there is no other name. */
  readonly name: string;
  readonly avatarUrl: string;
  readonly isAvatarInReview: boolean;
  readonly isOwn: boolean;
  /** `undefined` when the reply doesn't tell it. */
  readonly isFollowing: boolean | undefined;
  /** Guests may always try: they are asked to sign in. */
  readonly canFollow: boolean;
  readonly counts: ProfileCounts;
  readonly tabs: readonly string[];
  /** The path of each tab's list of works. Tabs without a list are missing. */
  readonly lists: ReadonlyMap<string, string>;
  /** `undefined` when the reply doesn't tell it. */
  readonly membership: 'premium' | 'free' | undefined;
  readonly role: string;
  readonly bio: string;
  readonly activeRegions: string;
}

export function readProfile(reply: JsonObject, isSignedIn: boolean): ProfileRecord {
  const user = asJsonMap(reply.user);
  const isOwn = reply.is_own === true;
  const isKnown = 'is_following' in reply;
  const counts = asJsonMap(reply.counts);
  const lists = Object.entries(asJsonMap(reply.lists)).flatMap(([tab, value]) => {
    const path = typeof value === 'string' && validateApiPath(value);
    return path ? [[tab, path] as const] : [];
  });
  const username = textOrEmpty(user.username);
  return {
    userId: jsonIntOr(user.user_id, 0),
    username,
    name: textOrEmpty(user.display_name) || username,
    avatarUrl: textOrEmpty(user.avatar_url),
    isAvatarInReview: user.avatar_review_pending === true,
    isOwn,
    isFollowing: isKnown ? reply.is_following === true : undefined,
    canFollow: !isOwn && (isKnown || !isSignedIn),
    counts: Object.fromEntries(countKeys.map((key) => [key, jsonIntOr(counts[key], 0)])) as ProfileCounts,
    tabs: Array.isArray(reply.tabs) ? asStringList(reply.tabs) : ['works'],
    lists: new Map(lists),
    membership: isJsonObject(reply.membership) ? tierOf(reply.membership) : undefined,
    role: textOrEmpty(asJsonMap(reply.role_badge).label),
    bio: textOrEmpty(reply.bio),
    activeRegions: textOrEmpty(reply.active_regions),
  };
}

const tierOf = ({ tier_code }: JsonObject) => (textOrEmpty(tier_code) === '1' ? 'premium' : 'free');
