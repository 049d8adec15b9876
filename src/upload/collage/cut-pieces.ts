import { encodeForUpload } from '../pictures/cut-picture.ts';
import type { IncomingImage } from '../queue/upload-item.ts';
import type { UploadConfig } from '../upload-config.ts';
import type { SplitPiece } from './split-piece.ts';

export interface PieceFiles {
  /** The collage's file name. */
  readonly name: string;
  /** The kinds and sizes of files that the service accepts. */
  readonly limits: UploadConfig;
}

/** A picture is too large for the service in every format. */
export class TooLarge extends Error {}

/** "trip.jpg" gives "trip". */
export function fileStem(name: string): string {
  const dot = name.lastIndexOf('.');
  return (dot > 0 ? name.slice(0, dot) : name) || 'image';
}

/** Makes a file of each picture, numbered by its place. The lighting diagram is attached to its example. */
export async function cutPieces(
  pieces: readonly SplitPiece[],
  { name, limits }: PieceFiles,
  cut: (piece: SplitPiece, type: string) => Promise<Blob>,
): Promise<IncomingImage[]> {
  const stem = fileStem(name);
  const write = async (piece: SplitPiece, ending: string) => {
    const file = await encodeForUpload(limits, (type) => cut(piece, type));
    if (!file) throw new TooLarge(limits.tooLargeText);
    return { name: `${stem}_${ending}.${file.suffix}`, picture: file.blob };
  };
  const diagram = pieces.find(({ role }) => role === 'lighting');
  const written = diagram && (await write(diagram, 'lighting'));
  const lighting = written && { picture: written.picture, fileName: written.name };
  const pictures: IncomingImage[] = [];
  // One by one, as each needs the memory of a whole picture while it is encoded.
  for (const [index, piece] of pieces.entries()) {
    if (piece === diagram) continue;
    const picture = await write(piece, String(index + 1).padStart(2, '0'));
    pictures.push(piece.role === 'example' && lighting ? { ...picture, lighting } : picture);
  }
  return pictures;
}
