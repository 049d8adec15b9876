/*
 * Gives the text for a place's name, marked while its review is pending.
 */
import type { ImagePlace } from './image-place.ts';

export const placeLabel = ({ name, isPending }: Pick<ImagePlace, 'name' | 'isPending'>): string =>
  isPending ? `${name}（审核中）` : name;
