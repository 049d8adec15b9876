/*
 * Holds the small pieces that both profile heads share: the avatar, the badges, the regions and
 * the bio. They keep no state and draw what they are given; the heads leave out the regions and
 * the bio when their texts are empty.
 */
import { PillTag } from '../../ui/pages/cards.tsx';
import { AvatarCircle } from '../../ui/pictures/images.tsx';
import css from './profile-parts.module.css';
import type { ProfileRecord } from './profile-record.ts';

interface AvatarProps {
  readonly profile: ProfileRecord;
  readonly size: number;
  readonly textSize: number;
}

/**
 * The rest object holds size and textSize, which go on to AvatarCircle unchanged.
 */
export function ProfileAvatar({ profile, ...sizes }: AvatarProps) {
  return (
    <span class={css.avatar}>
      <AvatarCircle link={profile.avatarUrl} name={profile.name} {...sizes} />
    </span>
  );
}

/** The user's badges. On the user's own page the membership comes first. */
export function ProfileChips({ profile, isOwnView }: { profile: ProfileRecord; isOwnView: boolean }) {
  const { isAvatarInReview, membership, role } = profile;
  const isMember = membership === 'premium';
  // A membership that the reply doesn't tell stays undefined and draws no badge, so a user isn't
  // called a free member without knowing. The tag is built once and placed before or after the
  // role.
  const ofMembership = membership && (
    <PillTag
      text={isMember ? '高级会员' : '免费会员'}
      fill={isMember ? 'var(--soft-pink)' : 'var(--fill-selected)'}
      colour={isMember ? 'var(--soft-pink-text)' : 'var(--text-secondary)'}
      testId="profile-vip"
    />
  );
  return (
    <div class={css.chips}>
      {isOwnView && ofMembership}
      {role && <PillTag text={role} fill="var(--violet-fill)" colour="var(--violet)" />}
      {!isOwnView && ofMembership}
      {isAvatarInReview && <PillTag text="审核中" fill="var(--amber-fill)" colour="var(--amber-text)" />}
    </div>
  );
}

export const RegionsLine = ({ regions }: { regions: string }) => (
  <p class={css.regions} data-testid="profile-regions">
    活动城市：{regions}
  </p>
);

export const Bio = ({ text }: { text: string }) => (
  <p class={css.bio} data-testid="profile-bio">
    {text}
  </p>
);
