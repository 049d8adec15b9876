import { useAppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { formatServerDateYmdSlash } from '../../state/server-time.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { hasMembers, isOwnQueue, queueIdOf, queuePath } from '../queue-items.ts';
import { SharingBadge } from '../sharing-badge.tsx';
import css from './reference-queue-card.module.css';

const mostPreviews = 4;

/** One queue in a list; a tap opens it. */
export function ReferenceQueueCard({ queue }: { queue: JsonObject }) {
  const { openRoute } = useAppScope();
  const id = queueIdOf(queue);
  const date = formatServerDateYmdSlash(textOrEmpty(queue.updated_at));
  return (
    <Pressable class={css.card!} testId={`rq-queue-${id}`} onTap={() => openRoute(queuePath(id))}>
      <Previews links={previewsOf(queue)} />
      <span class={css.text}>
        <span class={css.name}>{textOrEmpty(queue.name)}</span>
        <span class={css.facts}>
          {jsonIntOrNull(queue.item_count) ?? 0} 张{date && ` · ${date}`}
          {(!isOwnQueue(queue) || hasMembers(queue)) && <SharingBadge />}
        </span>
      </span>
    </Pressable>
  );
}

const previewsOf = (queue: JsonObject): string[] =>
  asJsonMapList(queue.previews)
    .map((preview) => textOrEmpty(preview.thumb_url))
    .filter((link) => link !== '')
    .slice(0, mostPreviews);

function Previews({ links }: { links: readonly string[] }) {
  if (links.length === 0) {
    return (
      <span class={`${css.previews} ${css.none}`}>
        <PathIcon commands={icons.add} size={36} />
      </span>
    );
  }
  return (
    <span class={`${css.previews} ${links.length > 2 ? css.halved : ''}`}>
      {links.map((link, index) => (
        <MediaImageView key={index} link={link} width="100%" height="100%" />
      ))}
    </span>
  );
}
