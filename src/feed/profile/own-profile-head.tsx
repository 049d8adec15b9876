/*
 * Draws the top of the user's own page: a header with picture, buttons, name and three counts, and
 * below it the bio and regions where there are any. Everything about the user comes in through the
 * props, and the head keeps no state of its own. Its buttons open a route, share the link or push
 * the page with the user's code, whose result can lead on to the scanner.
 */
import { useAppScope } from '../../app-scope.ts';
import { WorkImageView } from '../../artwork/pictures/work-image.tsx';
import type { Work } from '../../artwork/work.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { pushPage, usePageTitleId } from '../../ui/layers/layers.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { lazyView } from '../../ui/pages/lazy-view.tsx';
import css from './own-profile-head.module.css';
import { Bio, ProfileAvatar, ProfileChips, RegionsLine } from './profile-parts.tsx';
import type { ProfileCounts, ProfileRecord } from './profile-record.ts';
import { shareProfileLink } from './share-profile-link.ts';

/**
 * The dynamic import keeps the code page out of this module's static imports. It resolves to a
 * whole module, so the named export has to be picked for lazyView.
 */
const CardQrPage = lazyView(() =>
  import('../../card/view/card-qr-page.tsx').then((module) => module.CardQrPage),
);

interface OwnProfileHeadProps {
  readonly profile: ProfileRecord;
  /**
   * The first displayable work of the works tab. It is undefined while there is none, and the
   * header then stands without a picture.
   */
  readonly cover: Work | undefined;
  /** The user wants to scan a code. */
  readonly onScan: () => void;
}

/** The head of the user's own page, over their latest work. */
export function OwnProfileHead({ profile, cover, onScan }: OwnProfileHeadProps) {
  const app = useAppScope();
  const { activeRegions, bio, counts, name, userId, username } = profile;
  // Shows the user's own code first: users who scan a code often want to show theirs too.
  const showCode = async () => {
    // The promise settles with what the code page hands to close. Only 'scan' leads on to the
    // scanner; with any other result the user is simply back on the profile. The scanner is
    // therefore asked for after the code page has closed, not on top of it.
    const wish = await pushPage<'scan'>((close) => (
      <CardQrPage username={username} userId={userId} onClose={close} />
    ));
    if (wish === 'scan') onScan();
  };
  return (
    <>
      <header class={css.cover} data-testid="profile-cover">
        {cover && (
          <div class={css.picture} data-testid="profile-cover-image">
            <WorkImageView work={cover} purpose="card" width={400} height={260} placeholder={<i />} />
          </div>
        )}
        <div class={css.actions}>
          <RoundIconButton
            icon={icons.creatorCard}
            label="我的创作者卡片"
            testId="profile-card"
            onTap={() => app.openRoute(`/u/${encodeURIComponent(username)}`)}
          />
          <RoundIconButton
            icon={icons.scan}
            label="扫一扫"
            testId="profile-scan"
            onTap={() => void showCode()}
          />
          <RoundIconButton
            icon={icons.share}
            label="分享主页"
            testId="profile-share"
            onTap={() => void shareProfileLink(app, userId)}
          />
        </div>
        <div class={css.person}>
          <ProfileAvatar profile={profile} size={72} textSize={26} />
          <div class={css.about}>
            <div class={css.nameRow}>
              <h1 class={css.name} data-testid="profile-name" id={usePageTitleId()}>
                {name}
              </h1>
              <Pressable
                class={css.edit!}
                label="编辑资料"
                testId="profile-edit"
                onTap={() => app.openRoute('/settings')}
              >
                <PathIcon commands={icons.edit} size={18} />
              </Pressable>
            </div>
            <ProfileChips profile={profile} isOwnView />
            <p class={css.handle} data-testid="profile-handle">
              @{username}
            </p>
          </div>
        </div>
        <dl class={css.counts}>
          <OwnCount kind="works" label="动态" counts={counts} />
          <OwnCount kind="following" label="关注" counts={counts} />
          <OwnCount kind="followers" label="粉丝" counts={counts} />
        </dl>
      </header>
      {(bio || activeRegions) && (
        <section class={css.info}>
          {bio && <Bio text={bio} />}
          {activeRegions && <RegionsLine regions={activeRegions} />}
        </section>
      )}
    </>
  );
}

interface RoundIconProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly testId: string;
  readonly onTap: () => void;
}

/**
 * The rest object carries label, testId and onTap on to Pressable as they are. The class follows
 * the spread, so nothing in it could replace the round style.
 */
function RoundIconButton({ icon, ...press }: RoundIconProps) {
  return (
    <Pressable {...press} class={css.round!}>
      <PathIcon commands={icon} size={20} />
    </Pressable>
  );
}

interface OwnCountProps {
  /**
   * Picks the number out of counts and also ends the test id: "works" gives "profile-stat-works".
   */
  readonly kind: keyof ProfileCounts;
  readonly label: string;
  readonly counts: ProfileCounts;
}

function OwnCount({ kind, label, counts }: OwnCountProps) {
  // The number becomes text so that its length can go to the stylesheet as --length: 12345 gives
  // 5, and 0 gives 1.
  const text = String(counts[kind]);
  return (
    <div class={css.count} data-testid={`profile-stat-${kind}`}>
      <dd style={{ '--length': text.length }}>{text}</dd>
      <dt>{label}</dt>
    </div>
  );
}
