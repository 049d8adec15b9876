import { useComputed } from '@preact/signals';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import type { PickerItem } from '../reference-queue.ts';
import type { PickedPictures } from './picked-pictures.ts';
import css from './picker-tile.module.css';

export const PickerPicture = ({ item }: { item: PickerItem }) => (
  <MediaImageView link={item.thumbUrl} width="100%" height="100%" />
);

interface PickerMarkProps {
  readonly item: PickerItem;
  readonly picks: PickedPictures;
}

/** The picture's number among the picks, or that it is in the queue already. */
export function PickerMark({ item: { id, isInQueue }, picks }: PickerMarkProps) {
  // Passed on as signals, so that a pick which changes hundreds of numbers redraws no tile.
  const number = picks.numberOf(id);
  const look = useComputed(() => `${css.pick} ${number.value ? css.picked : ''}`);
  if (isInQueue)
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
