/*
 * Draws one user as a row: the avatar, the name above the handle, then a tag and whatever the
 * caller puts at the end. It keeps no state; texts and buttons are the caller's choice.
 */
import type { ComponentChildren } from 'preact';
import { firstCharacters } from '../../ui/inputs/characters.ts';
import { AvatarCircle } from '../../ui/pictures/images.tsx';
import type { QueueUser } from './queue-members.ts';
import css from './share-user-row.module.css';

interface ShareUserRowProps {
  readonly user: QueueUser;
  /** Text right behind the name. */
  readonly suffix?: string;
  /**
   * An empty text draws no tag, so callers may pass '' instead of leaving it out.
   */
  readonly tag?: string;
  readonly trailing?: ComponentChildren;
}

/** A member of a queue, or a user who could become one. */
export function ShareUserRow({ user, suffix, tag, trailing }: ShareUserRowProps) {
  // If `firstCharacters` gets nothing out of the name, the avatar shows a question mark.
  const { name, handle, avatarUrl } = user;
  return (
    <div class={css.row}>
      <AvatarCircle link={avatarUrl} name={firstCharacters(name, 1) || '?'} size={36} textSize={14} />
      <div class={css.about}>
        <p class={css.name}>
          {name}
          {suffix}
        </p>
        <p class={css.handle}>{handle}</p>
      </div>
      {tag && <span class={css.tag}>{tag}</span>}
      {trailing}
    </div>
  );
}
