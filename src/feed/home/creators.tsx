/*
 * Draws the card of a recommended creator, and the invitation to become one. A card leads to the
 * profile, follows or unfollows in place, and opens the creator's works. The follow state and the
 * works that are gone are signals read in small components of their own, so a change there redraws
 * that part and not the whole card.
 */
import { useAppScope } from '../../app-scope.ts';
import { openArtworkFromList } from '../../artwork/open-artwork.ts';
import { WorkImageView } from '../../artwork/pictures/work-image.tsx';
import { toggleFollow } from '../../artwork/reactions.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { AvatarCircle } from '../../ui/pictures/images.tsx';
import css from './creators.module.css';
import type { HomeCreator } from './home-sections.ts';

/** The works that a card shows; a creator with fewer leaves places empty. */
const places = [0, 1, 2, 3];

/** A recommended creator with some of their works. */
export function CreatorCard({ creator, isLarge }: { creator: HomeCreator; isLarge: boolean }) {
  const { openRoute } = useAppScope();
  const { avatarUrl, follow, imageCount, name, works } = creator;
  // Ids are filled up with zeros to ten digits: 42 gives `/profile/0000000042`.
  const profile = `/profile/${String(follow.userId).padStart(10, '0')}`;
  return (
    <article class={css.card} data-testid={`home-creator-${follow.userId}`}>
      <div class={css.head}>
        <button type="button" class={css.person} onClick={() => openRoute(profile)}>
          <AvatarCircle link={avatarUrl} name={name} size={isLarge ? 56 : 44} textSize={isLarge ? 18 : 15} />
          <span class={css.about}>
            <span class={css.name}>{name}</span>
            <span class={css.count}>{imageCount} 张例图</span>
          </span>
        </button>
        {!follow.isSelf.value && <FollowButton creator={creator} />}
      </div>
      {works.length > 0 && <CreatorWorks creator={creator} />}
    </article>
  );
}

function FollowButton({ creator: { follow } }: { creator: HomeCreator }) {
  const app = useAppScope();
  // Anything but `true` counts as not followed, so an undefined state offers to follow.
  const isFollowing = follow.isFollowing.value === true;
  return (
    <Pressable
      class={`${css.follow} ${isFollowing ? css.following : ''}`}
      testId={`home-follow-${follow.userId}`}
      onTap={() => void toggleFollow(app, follow, '/')}
    >
      {isFollowing ? '已关注' : '关注'}
    </Pressable>
  );
}

function CreatorWorks({ creator }: { creator: HomeCreator }) {
  const app = useAppScope();
  // Works that are gone drop out before the places are filled, so later ones move up: with the
  // second of five gone, the four places show the first, third, fourth and fifth. Places are
  // indexes into this shorter list, so it is also the one to open from.
  const works = creator.works.filter((work) => !work.gone.value);
  return (
    <div class={css.works}>
      {places.map((place) => {
        // The key is the place and not the work, so a button stays and takes over the next work
        // when one before it goes.
        const work = works[place];
        if (!work) return <span key={place} />;
        return (
          <button
            key={place}
            type="button"
            class={css.work}
            aria-label={`查看${creator.name}的例图`}
            onClick={() => openArtworkFromList(app, works, place)}
          >
            <WorkImageView work={work} purpose="card" width={90} height={90} deferred />
          </button>
        );
      })}
    </div>
  );
}

/**
 * Takes no props: when it is shown is up to the caller.
 */
export function CreatorInvitation() {
  const { openRoute } = useAppScope();
  return (
    <div class={css.invitation}>
      <p>你也在拍 cos 吗？</p>
      <Pressable class={css.join!} testId="home-join" onTap={() => openRoute('/upload')}>
        成为创作者
      </Pressable>
    </div>
  );
}
