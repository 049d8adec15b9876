import { randomBytes } from 'node:crypto';
import type { Account, Watermark } from '../accounts/account.ts';

/** The stored files of an uploaded picture, upright: its sizes, and the file as it came when that is kept. */
export interface PictureFiles {
  readonly thumb: string;
  readonly standard: string;
  readonly high: string;
  readonly original?: string;
}

/** The part of a drawn sample that a picture shows, in shares of its sides: several works are made from each sample. */
export interface SampleView {
  readonly left: number;
  readonly top: number;
  readonly share: number;
  readonly isMirrored: boolean;
}

/**
 * A picture as it is shown. Any change of its bytes gives it a new id, as clients cache pictures for weeks.
 */
export interface Picture {
  readonly id: string;
  /** Its ids before each change of its maker's name: lists that were loaded then still ask for these. */
  readonly formerIds?: readonly string[];
  /** The last of them, in data of an older version. */
  readonly formerId?: string;
  /** The source of the picture's bytes: a drawn sample, or an uploaded file. */
  readonly sample?: string;
  /** Without one, the whole sample is shown. */
  readonly view?: SampleView;
  readonly files?: PictureFiles;
  /** The picture's size as it is shown, after it was turned. */
  readonly width: number;
  readonly height: number;
  /** How often it was turned by 90° to the right. */
  readonly turns?: number;
  /** The watermark's text. The original has no watermark. */
  readonly mark?: string;
  /** What the watermark shows of its maker; data of older versions don't say. */
  readonly markKind?: Watermark;
  /** The file as it was uploaded is kept too, at full size. */
  readonly hasOriginal?: boolean;
}

export const hasHadId = ({ id, formerIds = [], formerId }: Picture, wanted: string): boolean =>
  [id, ...formerIds, formerId].includes(wanted);

/** Names what the picture shows of which sample, before any turn. */
export const sampleKey = ({ sample, view }: Picture): string =>
  [sample, ...(view ? [view.left, view.top, view.share, view.isMirrored] : [])].join('-');

/** Random, so that nobody guesses the address of a picture that isn't public. */
export const newPictureId = (): string => randomBytes(12).toString('base64url');

export function turned(picture: Picture, degrees: 90 | -90): Picture {
  const { width, height, turns = 0 } = picture;
  const now = (turns + (degrees === 90 ? 1 : 3)) % 4;
  return { ...picture, id: newPictureId(), width: height, height: width, turns: now };
}

/** The watermark with the maker's present name or id. */
export const markFor = (maker: Account, markKind: Watermark) => ({
  mark: markKind === 'none' ? '' : `Tavlo · ${markKind === 'id' ? `@${maker.handle}` : maker.displayName}`,
  markKind,
});

export const marked = (picture: Picture, maker: Account, kind: Watermark): Picture => ({
  ...picture,
  id: newPictureId(),
  ...markFor(maker, kind),
});

/** The picture with the present name or id of its maker in the watermark. */
export function withPresentMark(picture: Picture, maker: Account): Picture {
  const { mark, markKind = guessKind(mark, maker), id, formerIds = [] } = picture;
  if (!mark || mark === markFor(maker, markKind).mark) return picture;
  return { ...marked(picture, maker, markKind), formerIds: [...formerIds, id] };
}

/** A nickname may look like an id: one that the maker still has is none. */
const guessKind = (mark = '', maker: Account): Watermark =>
  mark !== markFor(maker, 'nickname').mark && /^Tavlo · @[A-Za-z0-9]+$/.test(mark) ? 'id' : 'nickname';
