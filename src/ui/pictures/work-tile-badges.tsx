import { showSnackMessage } from '../layers/messages.tsx';
import { icons, PathIcon } from '../look/icons.tsx';
import css from './work-tile-badges.module.css';

interface WorkTileBadgesProps {
  readonly imageId: string;
  readonly hasLighting: boolean;
  readonly isReviewPending: boolean;
  readonly isLiked: boolean;
  /** Without it there is no heart. */
  readonly onLike?: () => void;
  readonly compact?: boolean;
}

const pendingHint = '管理员审核通过后其他人才能看到';

/** The marks over a work's picture. Put it beside the tile's button in a positioned box, not into it. */
export function WorkTileBadges(props: WorkTileBadgesProps) {
  const { imageId, hasLighting, isReviewPending, isLiked, onLike, compact } = props;
  const explain = (event: Event) => {
    event.preventDefault();
    showSnackMessage(pendingHint);
  };
  return (
    <div class={css.marks}>
      {hasLighting && (
        <span class={css.lighting}>
          <PathIcon commands={icons.lightBulb} size={15} />
        </span>
      )}
      {isReviewPending && (
        // A long press tells what a mouse learns from the title.
        // biome-ignore lint/a11y/noStaticElementInteractions: a hint, not a control.
        <span
          class={css.pending}
          title={pendingHint}
          data-testid={`tile-review-pending-${imageId}`}
          onContextMenu={explain}
        >
          审核中
        </span>
      )}
      {onLike && (
        <button
          type="button"
          class={`${css.like} ${compact ? css.compact : ''} ${isLiked ? css.liked : ''}`}
          aria-label={isLiked ? '取消点赞' : '点赞'}
          data-testid={`tile-like-${imageId}`}
          onClick={onLike}
        >
          <PathIcon commands={icons.heart} size={compact ? 17 : 22} filled />
        </button>
      )}
    </div>
  );
}
