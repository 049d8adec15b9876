import { ApiError } from '../../net/api-error.ts';

/** As much as a phone shows over its whole screen. */
const largest = 1280;
/** In seconds: seeking so far leads to the end of a film that doesn't tell its length. */
const beyondEnd = 1e7;
const patienceMs = 10_000;

const unreadable = () => new ApiError(422, 'video_unreadable', '这个视频读不出画面，请换一个视频。');

/**
 * A picture from the middle of a film; `undefined` when this phone is too slow to take one. Fails with what the
 * user is told when the film can't be played.
 */
export const takeFilmFrame = (film: Blob): Promise<Blob | undefined> =>
  takeFrame(film).catch((error: unknown) => {
    if (error instanceof ApiError) throw error;
    return undefined;
  });

async function takeFrame(film: Blob): Promise<Blob> {
  const video = document.createElement('video');
  const address = URL.createObjectURL(film);
  const patience = AbortSignal.timeout(patienceMs);
  const until = (name: string) =>
    new Promise<void>((resolve, reject) => {
      video.addEventListener(name, () => resolve(), { once: true });
      video.addEventListener('error', () => reject(unreadable()), { once: true });
      patience.addEventListener('abort', () => reject(patience.reason), { once: true });
    });
  const goTo = async (seconds: number) => {
    const arrived = until('seeked');
    video.currentTime = seconds;
    await arrived;
  };
  try {
    const opened = until('loadeddata');
    Object.assign(video, { muted: true, playsInline: true, preload: 'auto', src: address });
    await opened;
    // Of a film whose pictures it can't decode, a browser plays the sound.
    if (video.videoWidth === 0) throw unreadable();
    if (!Number.isFinite(video.duration)) await goTo(beyondEnd);
    await goTo((Number.isFinite(video.duration) ? video.duration : video.currentTime) / 2);
    const { videoWidth: width, videoHeight: height } = video;
    const scale = Math.min(1, largest / Math.max(width, height));
    const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale));
    canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height);
    return await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.85 });
  } finally {
    // Otherwise the browser would keep the player in memory.
    video.removeAttribute('src');
    video.load();
    URL.revokeObjectURL(address);
  }
}
