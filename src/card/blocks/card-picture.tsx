import { MediaImageView } from '../../ui/pictures/images.tsx';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import type { JsonObject } from '../../values/json.ts';
import type { CardBlock } from '../model/card-block.ts';
import type { CardView } from '../model/card-view.ts';
import { cardOwnerUsername } from '../model/read-card.ts';
import css from './pictures.module.css';

interface CardPictureProps {
  readonly link: string;
  /** The service no longer shows it. */
  readonly isUnavailable?: boolean;
}

/** A picture in a block. Fills its parent, and loads shortly before it scrolls into sight. */
export function CardPicture({ link, isUnavailable }: CardPictureProps) {
  if (isUnavailable) {
    return <span class={css.unavailable}>这张图已不可用</span>;
  }
  return (
    <NearViewportGate>
      {(isNear) => <MediaImageView link={isNear ? link : ''} width="100%" height="100%" />}
    </NearViewportGate>
  );
}

/** Where the service keeps the one picture of a block. */
export const pictureOfBlock = (card: CardView, block: CardBlock): string =>
  `/u/${cardOwnerUsername(card)}/media/${block.id}`;

/** How round the corners of a block's pictures are. */
export function cornerRadiusOf(block: CardBlock): number {
  const corner = block.configText('corner');
  if (corner === 'none') return 0;
  return corner === 'large' ? 28 : 16;
}

/** A number of columns or rows from a block's settings, at least 1. */
export const countOf = (config: JsonObject, key: string, usual: number): number =>
  Number.isInteger(config[key]) ? Math.max(Number(config[key]), 1) : usual;

export const inRows = (items: readonly JsonObject[], columns: number): JsonObject[][] =>
  Array.from({ length: Math.ceil(items.length / columns) }, (_, row) =>
    items.slice(row * columns, (row + 1) * columns),
  );
