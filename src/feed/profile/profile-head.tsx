/*
 * Draws the top of a profile page in the form that others see: a strip of covers, the avatar with
 * its buttons, name, badges, texts and counts. The user may still be looking at themselves here,
 * when they open their page by its id, so isOwn decides between the buttons to edit and manage and
 * those meant for visitors. The follow button and the number of followers both read what followOf
 * gives for the same user id, which keeps them in step.
 */
import { useAppScope } from '../../app-scope.ts';
import { followOf } from '../../artwork/follows.ts';
import { WorkImageView } from '../../artwork/pictures/work-image.tsx';
import { toggleFollow } from '../../artwork/reactions.ts';
import { openReportDialog } from '../../artwork/report/report-dialog.tsx';
import type { Work } from '../../artwork/work.ts';
import { ActionPillButton, Pressable } from '../../ui/inputs/buttons.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { UnderDevelopmentBadge } from '../../ui/pages/cards.tsx';
import { CreatorCardEntry } from './creator-card-entry.tsx';
import css from './profile-head.module.css';
import { Bio, ProfileAvatar, ProfileChips, RegionsLine } from './profile-parts.tsx';
import type { ProfileRecord } from './profile-record.ts';
import { shareProfileLink } from './share-profile-link.ts';

interface ProfileHeadProps {
  readonly profile: ProfileRecord;
  /**
   * Displayable works only, as the page has filtered them. The strip takes the first six; with
   * fewer it is just shorter.
   */
  readonly covers: readonly Work[];
  /** The path of the page on which the head stands. */
  readonly path: string;
  /**
   * Called by the button "管理", which appears only if the profile is the user's own.
   */
  readonly onManage: () => void;
}

/** The head of a page as others see it. */
export function ProfileHead({ profile, covers, path, onManage }: ProfileHeadProps) {
  const { activeRegions, bio, isOwn, name, username } = profile;
  return (
    <header class={css.head} data-testid="profile-head">
      <div class={css.strip}>
        {covers.slice(0, 6).map((work) => (
          <span key={work.imageId} class={css.cover}>
            <WorkImageView work={work} purpose="card" width={200} height={132} />
          </span>
        ))}
        {isOwn && (
          <span class={css.change} data-testid="profile-cover-change">
            <PathIcon commands={icons.image} size={16} />
            更换封面
            <UnderDevelopmentBadge />
          </span>
        )}
      </div>
      <div class={css.top}>
        <ProfileAvatar profile={profile} size={88} textSize={34} />
        <ProfileActions profile={profile} path={path} onManage={onManage} />
      </div>
      <h1 class={css.name} data-testid="profile-name" id={usePageTitleId()}>
        {name}
      </h1>
      <ProfileChips profile={profile} isOwnView={false} />
      <p class={css.handle} data-testid="profile-handle">
        @{username}
      </p>
      {activeRegions && <RegionsLine regions={activeRegions} />}
      {bio && <Bio text={bio} />}
      <Counts profile={profile} />
      {!isOwn && <CreatorCardEntry profile={profile} />}
    </header>
  );
}

function ProfileActions({ profile, path, onManage }: Omit<ProfileHeadProps, 'covers'>) {
  const app = useAppScope();
  // canFollow is false on the user's own profile, so the follow button never stands beside the
  // buttons to edit and manage. Reporting needs both another user's profile and a signed-in user.
  const { canFollow, isOwn, userId } = profile;
  const follow = followOf(app.api, userId);
  // Only a plain true counts as following. A value that isn't known leaves the button as "关注" in
  // its primary look.
  const isFollowing = follow.isFollowing.value === true;
  return (
    <div class={css.actions}>
      {canFollow && (
        <ActionPillButton
          label={isFollowing ? '已关注' : '关注'}
          primary={!isFollowing}
          compact
          testId="profile-follow"
          onTap={() => void toggleFollow(app, follow, path)}
        />
      )}
      {isOwn && (
        <>
          <ActionPillButton
            label="编辑资料"
            compact
            testId="profile-edit"
            onTap={() => app.openRoute('/settings')}
          />
          <ActionPillButton label="管理" compact testId="profile-manage" onTap={onManage} />
        </>
      )}
      {!isOwn && !app.isGuest.value && (
        <ActionPillButton
          label="举报"
          compact
          testId="profile-report"
          onTap={() => void openReportDialog(app, 'user', String(userId))}
        />
      )}
      <Pressable
        class={css.share!}
        label="分享主页"
        testId="profile-share"
        onTap={() => void shareProfileLink(app, userId)}
      >
        <PathIcon commands={icons.share} size={20} />
      </Pressable>
    </div>
  );
}

/**
 * The order here is the order on the screen. The first of each pair must be a key of
 * ProfileCounts, and "as const" keeps these keys as literal types, so that a wrong one fails the
 * type check.
 */
const countLabels = [
  ['works', '作品'],
  ['followers', '粉丝'],
  ['following', '关注'],
  ['likes', '获赞'],
] as const;

function Counts({ profile: { counts, userId } }: { profile: ProfileRecord }) {
  // The number held for following wins over the one in the profile: with 5 in counts and 6 in
  // followerCount the page shows 6. The fallback uses ??, so a followerCount of 0 is shown as 0
  // and not replaced by the older number.
  const { followerCount } = followOf(useAppScope().api, userId);
  // A tap on "关注" changes the number at once.
  const shown = { ...counts, followers: followerCount.value ?? counts.followers };
  return (
    <dl class={css.counts}>
      {countLabels.map(([kind, label]) => (
        <div key={kind} class={css.count} data-testid={`profile-stat-${kind}`}>
          <dd>{shown[kind]}</dd>
          <dt>{label}</dt>
        </div>
      ))}
    </dl>
  );
}
