/*
 * Reads the selected frames one after another, the lighting diagram first, because the examples
 * carry it along. If one can't be read, the whole call fails and no pictures are returned.
 */
import { fileStem } from '../collage/cut-pieces.ts';
import type { IncomingImage } from '../queue/upload-item.ts';
import type { FrameCandidate } from './video-analysis.ts';

/**
 * Turns the chosen frames into pictures for the batch, and attaches the lighting diagram to every example.
 */
export async function loadFrames(
  frames: readonly FrameCandidate[],
  videoName: string,
  read: (frame: FrameCandidate) => Promise<Blob>,
): Promise<readonly IncomingImage[]> {
  const stem = fileStem(videoName);
  const load = async (frame: FrameCandidate, ending: string) => {
    const picture = await read(frame);
    const { edited } = frame.now;
    // The name of the cut counts only if the cut is the blob that was read: "cut.png" gives "png",
    // an unedited frame "jpg".
    const suffix = edited?.blob === picture ? edited.name.split('.').pop() : 'jpg';
    return { name: `${stem}_${ending}.${suffix}`, picture };
  };
  const chosen = frames.filter(({ now }) => now.isSelected);
  const diagram = chosen.find(({ now }) => now.role === 'lighting');
  const loaded = diagram && (await load(diagram, 'lighting'));
  const lighting = loaded && { picture: loaded.picture, fileName: loaded.name };
  const pictures: IncomingImage[] = [];
  for (const frame of chosen) {
    if (frame === diagram) continue;
    const { role } = frame.now;
    // Numbers what is handed over, so frames left out make no gap.
    const picture = await load(frame, `frame_${String(pictures.length + 1).padStart(3, '0')}`);
    pictures.push(role === 'example' && lighting ? { ...picture, lighting } : picture);
  }
  return pictures;
}
