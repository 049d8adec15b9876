/*
 * Draws a queue as a card with preview pictures, its name and a line of facts; a tap opens the
 * queue's route. The sharing badge appears for queues of others and for the user's own that have
 * members.
 */
import { useAppScope } from '../../app-scope.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { formatServerDateYmdSlash } from '../../values/server-time.ts';
import { queuePath, type ReferenceQueue } from '../reference-queue.ts';
import { SharingBadge } from '../sharing-badge.tsx';
import css from './reference-queue-card.module.css';

const mostPreviews = 4;

/** One queue in a list; a tap opens it. */
export function ReferenceQueueCard({ queue }: { queue: ReferenceQueue }) {
  const { openRoute } = useAppScope();
  const { id } = queue;
  // An empty date also leaves out the dot in front of it.
  const date = formatServerDateYmdSlash(queue.updatedAt);
  return (
    <Pressable class={css.card!} testId={`rq-queue-${id}`} onTap={() => openRoute(queuePath(id))}>
      <Previews links={queue.previews.slice(0, mostPreviews)} />
      <span class={css.text}>
        <span class={css.name}>{queue.name}</span>
        <span class={css.facts}>
          {queue.itemCount} 张{date && ` · ${date}`}
          {(!queue.isOwn || queue.hasMembers) && <SharingBadge />}
        </span>
      </span>
    </Pressable>
  );
}

/**
 * Without pictures a plus icon fills the space.
 */
function Previews({ links }: { links: readonly string[] }) {
  if (links.length === 0) {
    return (
      <span class={`${css.previews} ${css.none}`}>
        <PathIcon commands={icons.add} size={36} />
      </span>
    );
  }
  // Three or four links get the `halved` class, one or two do not. The index serves as key, so
  // equal links cannot clash.
  return (
    <span class={`${css.previews} ${links.length > 2 ? css.halved : ''}`}>
      {links.map((link, index) => (
        <MediaImageView key={index} link={link} width="100%" height="100%" />
      ))}
    </span>
  );
}
