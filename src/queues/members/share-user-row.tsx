import type { ComponentChildren } from 'preact';
import type { JsonObject } from '../../net/api-error.ts';
import { textOrEmpty } from '../../net/json.ts';
import { firstCharacters } from '../../ui/inputs/characters.ts';
import { AvatarCircle } from '../../ui/pictures/images.tsx';
import { nameOf } from './queue-share-sheet-state.ts';
import css from './share-user-row.module.css';

interface ShareUserRowProps {
  readonly user: JsonObject;
  /** Right behind the name. */
  readonly suffix?: string;
  readonly tag?: string;
  readonly trailing?: ComponentChildren;
}

/** Somebody who uses a queue, or could. */
export function ShareUserRow({ user, suffix, tag, trailing }: ShareUserRowProps) {
  const name = nameOf(user);
  return (
    <div class={css.row}>
      <AvatarCircle
        link={textOrEmpty(user.avatar_url)}
        name={firstCharacters(name, 1) || '?'}
        size={36}
        textSize={14}
      />
      <div class={css.about}>
        <p class={css.name}>
          {name}
          {suffix}
        </p>
        <p class={css.handle}>{textOrEmpty(user.username)}</p>
      </div>
      {tag && <span class={css.tag}>{tag}</span>}
      {trailing}
    </div>
  );
}
