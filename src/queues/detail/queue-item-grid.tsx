import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonToDouble, textOrEmpty } from '../../net/json.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { parseHexColorOrInk } from '../../ui/look/colours.ts';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { assignMasonryColumns, tileRatio } from '../../ui/pictures/masonry-columns.ts';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import { HiddenPicture } from '../hidden-picture.tsx';
import { imageIdOf, isHiddenItem } from '../queue-items.ts';
import css from './queue-item-grid.module.css';

const mostTags = 6;

interface QueueItemGridProps {
  readonly items: readonly JsonObject[];
  /** Given the item's place in the list. */
  readonly onTap: (index: number) => void;
}

const ratioOf = ({ aspect_ratio }: JsonObject) => tileRatio(jsonToDouble(aspect_ratio));

/** The pictures of a queue in two columns, numbered, with their tags below them. */
export function QueueItemGrid({ items, onTap }: QueueItemGridProps) {
  return (
    <div class={css.columns}>
      {assignMasonryColumns(items.map(ratioOf), 2).map((indexes, column) => (
        <div key={column} class={css.column}>
          {indexes.map((index) => (
            <QueueItemTile key={index} item={items[index]!} number={index + 1} onTap={() => onTap(index)} />
          ))}
        </div>
      ))}
    </div>
  );
}

function QueueItemTile({ item, number, onTap }: { item: JsonObject; number: number; onTap: () => void }) {
  const link = textOrEmpty(item.thumb_url);
  const tags = asJsonMapList(item.tags).slice(0, mostTags);
  return (
    <Pressable class={css.tile!} testId={`rq-item-${imageIdOf(item)}`} onTap={onTap}>
      <span class={css.picture} style={{ aspectRatio: ratioOf(item) }}>
        {isHiddenItem(item) ? (
          <HiddenPicture />
        ) : (
          <NearViewportGate>
            {(isNear) => isNear && <MediaImageView link={link} width="100%" height="100%" />}
          </NearViewportGate>
        )}
        <span class={css.number}>{number}</span>
        {item.has_lighting === true && <span class={css.lighting}>灯位图</span>}
      </span>
      {tags.length > 0 && (
        <span class={css.tags}>
          {tags.map((tag, index) => (
            <span
              key={index}
              class={css.tag}
              style={{ background: parseHexColorOrInk(textOrEmpty(tag.color)) }}
            >
              {textOrEmpty(tag.name)}
            </span>
          ))}
        </span>
      )}
    </Pressable>
  );
}
