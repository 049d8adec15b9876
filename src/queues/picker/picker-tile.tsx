import { useComputed } from '@preact/signals';
import type { JsonObject } from '../../net/api-error.ts';
import { textOrEmpty } from '../../net/json.ts';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { imageIdOf } from '../queue-items.ts';
import type { PickedPictures } from './picked-pictures.ts';
import css from './picker-tile.module.css';
import { isInQueue } from './reference-picker-state.ts';

export const PickerPicture = ({ item: { thumb_url, image_url } }: { item: JsonObject }) => (
  <MediaImageView link={textOrEmpty(thumb_url) || textOrEmpty(image_url)} width="100%" height="100%" />
);

interface PickerMarkProps {
  readonly item: JsonObject;
  readonly picks: PickedPictures;
}

/** The picture's number among the picks, or that it needs none. */
export function PickerMark({ item, picks }: PickerMarkProps) {
  const id = imageIdOf(item);
  // Handed on as signals: a pick that changes the numbers of hundreds draws no tile again.
  const number = picks.numberOf(id);
  const look = useComputed(() => `${css.pick} ${number.value ? css.picked : ''}`);
  if (isInQueue(item))
    return (
      <span class={css.veil}>
        <span class={css.held}>已在队列</span>
      </span>
    );
  return (
    <span class={look} data-testid={`rq-pick-${id}`} aria-hidden="true">
      {number}
    </span>
  );
}
