/*
 * Draws the content of the open sheet for the work it is given. How much appears depends on what
 * the loader knows: a work with nothing to display gets the load error view alone, any other gets
 * what is there, with a failure in between. Values are read from signals while drawing, so details
 * that arrive later fill in by themselves. Taps on the reactions and on follow go to the work's
 * actions object, and the buttons change once the signals do.
 */
import { useEffect, useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { firstCharacters } from '../../ui/inputs/characters.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { AvatarCircle } from '../../ui/pictures/images.tsx';
import { ignoreTapsOnGrowth } from '../../ui/touch/ignore-taps.ts';
import type { UploaderSummary } from '../artwork-api.ts';
import { followOf } from '../follows.ts';
import type { Work } from '../work.ts';
import type { ArtworkDetailState } from './artwork-detail-state.ts';
import css from './info-panel.module.css';
import { WorkNotes } from './work-notes.tsx';
import { WorkTools } from './work-tools.tsx';

interface PanelProps {
  readonly state: ArtworkDetailState;
  /**
   * The components here draw this work and do not read `state.currentImage` themselves.
   */
  readonly work: Work;
}

/** The work's maker, the buttons for likes and favourites, and its notes. */
export function InfoPanel({ state, work }: PanelProps) {
  // The tools are drawn a frame later, so that the panel follows a finger at once.
  const [isDrawn, setDrawn] = useState(false);
  // Runs once for each mount. If the panel gets another work while it is open, the tools stay
  // drawn; after the panel has been hidden they come a frame late again.
  useEffect(() => setDrawn(true), []);
  const { loader } = state;
  const failure = loader.failureOf(work);
  // Used in two places: alone when there is nothing else to show, or below the reactions when a
  // failure leaves the rest usable.
  const loadState = <LoadErrorView message={failure} onRetry={loader.retryOf(work)} />;
  // A work that was opened by a link has nothing to show before its details come.
  if (!work.isDisplayable && !work.takenDown.value && !loader.isLoaded(work)) return loadState;
  // The ref is one fixed function, so Preact calls it when the element comes and goes, not on each
  // drawing.
  return (
    <div ref={ignoreTapsOnGrowth} class={css.panel} data-testid={`detail-info-${work.imageId}`}>
      <UploaderRow state={state} work={work} />
      <Reactions state={state} work={work} />
      {failure && loadState}
      <WorkNotes work={work} />
      {isDrawn && <WorkTools state={state} work={work} />}
    </div>
  );
}

function UploaderRow({ state, work }: PanelProps) {
  const app = useAppScope();
  const userId = work.uploaderId.value;
  const uploader = state.loader.uploaderOf(work);
  // Without an uploader id there is nothing to follow, and both the button and the follower count
  // stay away.
  const follow = userId === undefined ? undefined : followOf(app.api, userId);
  // Three cases: `undefined` is not known yet and hides the button, while `false` shows it as not
  // followed. A plain truth test would hide it from just those who could still follow.
  const isFollowing = follow?.isFollowing.value;
  // Uploader and follow button appear independently, each as soon as its own data is there. On the
  // user's own works the button is left out.
  return (
    <div class={css.uploader}>
      {uploader && <Uploader uploader={uploader} followerCount={follow?.followerCount.value} />}
      {follow && isFollowing !== undefined && !follow.isSelf.value && (
        <Pressable
          class={`${css.follow} ${isFollowing ? css.following : ''}`}
          isOn={isFollowing}
          testId="detail-follow"
          onTap={() => void state.actionsOf(work).toggleFollow(follow.userId)}
        >
          {isFollowing ? '已关注' : '关注'}
        </Pressable>
      )}
    </div>
  );
}

/**
 * The count is compared with `undefined`, so 0 followers are still shown as a number.
 */
function Uploader({ uploader, followerCount }: { uploader: UploaderSummary; followerCount?: number }) {
  const app = useAppScope();
  // The name is trimmed before its first character is taken, so a leading space cannot fill the
  // circle. The full name labels the button, which has no text of its own.
  const { userId, displayName, username, avatarUrl } = uploader;
  return (
    <>
      <Pressable
        class={css.avatar!}
        label={displayName}
        testId="detail-uploader"
        onTap={() => app.openRoute(`/profile/${userId}`)}
      >
        <AvatarCircle
          link={avatarUrl}
          name={firstCharacters(displayName.trim(), 1)}
          size={44}
          textSize={17}
        />
      </Pressable>
      <div class={css.names}>
        <p class={css.name}>{displayName}</p>
        {username && <p class={css.handle}>@{username}</p>}
        {followerCount !== undefined && <p class={css.handle}>{followerCount} 位粉丝</p>}
      </div>
    </>
  );
}

function Reactions({ state, work }: PanelProps) {
  const { loader } = state;
  // `actionsOf` returns the same object for the same work each time, so asking for it on every
  // drawing is cheap, and the like button in the bar works with that object too.
  const actions = state.actionsOf(work);
  const isLiked = work.liked.value;
  const isFavorite = work.favorite.value;
  // Each button is drawn only if the loader offers its action for this work. Like and favourite
  // carry an on state; the queue button has none, as it opens a sheet and toggles nothing.
  return (
    <div class={css.reactions}>
      {loader.offers(work, 'can_like') && (
        <Pressable
          class={`${css.reaction} ${isLiked ? css.liked : ''}`}
          isOn={isLiked}
          testId="detail-like"
          onTap={() => void actions.toggleLike()}
        >
          <PathIcon commands={icons.heart} size={18} filled={isLiked} />
          {isLiked ? '已赞' : '点赞'}
          <span class={css.count}>{work.likeCount.value}</span>
        </Pressable>
      )}
      {loader.offers(work, 'can_favorite') && (
        <Pressable
          class={`${css.reaction} ${isFavorite ? css.favorite : ''}`}
          isOn={isFavorite}
          testId="detail-favorite"
          onTap={() => void actions.toggleFavorite()}
        >
          {isFavorite ? '★ 已收藏' : '☆ 收藏'}
        </Pressable>
      )}
      {loader.offers(work, 'can_add_to_queue') && (
        <Pressable
          class={`${css.reaction} ${css.queue}`}
          testId="detail-queue"
          onTap={() => void actions.openQueueSheet()}
        >
          <PathIcon commands={icons.grid} size={18} />
          加入例图队列
        </Pressable>
      )}
    </div>
  );
}
