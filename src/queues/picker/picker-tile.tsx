import { useComputed } from '@preact/signals';
import type { JsonObject } from '../../net/api-error.ts';
import { textOrEmpty } from '../../net/json.ts';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import { imageIdOf } from '../queue-items.ts';
import css from './picker-tile.module.css';
import { isInQueue, type ReferencePickerState } from './reference-picker-state.ts';

export function PickerPicture({ item: { thumb_url, image_url } }: { item: JsonObject }) {
  const link = textOrEmpty(thumb_url) || textOrEmpty(image_url);
  return (
    <NearViewportGate>
      {(isNear) => isNear && <MediaImageView link={link} width="100%" height="100%" />}
    </NearViewportGate>
  );
}

interface PickerMarkProps {
  readonly item: JsonObject;
  readonly picks: ReferencePickerState['picks'];
}

/** The picture's number among the picks, or that it needs none. */
export function PickerMark({ item, picks }: PickerMarkProps) {
  const id = imageIdOf(item);
  // Of its own: a pick draws no other tile again than those with a new number.
  const number = useComputed(() => picks.value.get(id)).value;
  if (isInQueue(item))
    return (
      <span class={css.veil}>
        <span class={css.held}>已在队列</span>
      </span>
    );
  return (
    <span class={`${css.pick} ${number ? css.picked : ''}`} data-testid={`rq-pick-${id}`} aria-hidden="true">
      {number}
    </span>
  );
}
