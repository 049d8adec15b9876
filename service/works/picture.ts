import { randomBytes } from 'node:crypto';

/** A file that is shown. Other bytes are another picture with another id: clients keep them for weeks. */
export interface Picture {
  readonly id: string;
  /** The drawn picture that has its bytes. */
  readonly sample: string;
  /** As it is shown, turns included. */
  readonly width: number;
  readonly height: number;
  /** How often it was turned by 90° to the right. */
  readonly turns?: number;
  /** What is written into its corner; the original stays as it is. */
  readonly mark?: string;
  /** The file as it was uploaded is kept too, at full size. */
  readonly hasOriginal?: boolean;
}

/** Nobody guesses the address of a picture that isn't public. */
export const newPictureId = (): string => randomBytes(12).toString('base64url');

export function turned(picture: Picture, degrees: 90 | -90): Picture {
  const { width, height, turns = 0 } = picture;
  const now = (turns + (degrees === 90 ? 1 : 3)) % 4;
  return { ...picture, id: newPictureId(), width: height, height: width, turns: now };
}

export const marked = (picture: Picture, mark: string): Picture => ({
  ...picture,
  id: newPictureId(),
  mark,
});
