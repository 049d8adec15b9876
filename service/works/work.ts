import type { Picture } from './picture.ts';

/** When a user has liked, kept or viewed a work, in milliseconds. */
export interface Deed {
  readonly userId: number;
  readonly at: number;
}

/** What users do with works: each user counts once. */
export type DeedKind = 'likes' | 'favorites' | 'views';

/** Everybody sees public works, and their owners those of every state. */
export type WorkState = 'in_review' | 'public' | 'private' | 'taken_down';

/** How the photographer has posed people, as advice for others. */
export interface Pose {
  readonly summary: string;
  readonly steps: readonly string[];
  readonly start: string;
  readonly note: string;
  readonly warning: string;
  /** The address of its skeleton; empty without one. */
  readonly sketchUrl: string;
}

export interface ShootingParams {
  readonly lines: readonly string[];
  readonly camera: string;
  readonly lens: string;
}

/** A work as the service stores it. */
export interface Work extends Readonly<Record<DeedKind, Deed[]>> {
  readonly id: string;
  readonly ownerId: number;
  /** When it was uploaded. What was in its owner's library is new to all others when it is released. */
  createdAt: number;
  title: string;
  state: WorkState;
  picture: Picture;
  /** An old work: nobody has measured its picture, and lists name only two of its sizes. */
  readonly isUnmeasured?: boolean;
  tags: number[];
  placeId: number | null;
  /** The address of its lighting diagram; empty without one. */
  lightingUrl: string;
  params: ShootingParams | null;
  areParamsPublic: boolean;
  pose: Pose | null;
  /** The maker says that the work was made with AI. */
  isAi?: boolean;
  /** The file itself has an AI label too. */
  hasAiLabel?: boolean;
  /** The maker doesn't allow the work to be used for training AI. */
  readonly isKeptFromTraining?: boolean;
}

/** Whether somebody may see the original. It has no watermark: where the picture has one, it is for the owner alone. */
export const isOriginalOpen = ({ picture, state, ownerId }: Work, userId: number): boolean =>
  picture.hasOriginal === true &&
  state !== 'taken_down' &&
  (!picture.mark || (userId !== 0 && ownerId === userId));
