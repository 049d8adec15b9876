/** 'busy': another app has it. 'unsupported': there is none, or the page may not have one. */
export type CameraFault = 'denied' | 'unsupported' | 'busy' | 'other';

export interface LiveCamera {
  readonly picture: MediaStream;
  stop(): void;
  /** The system may take the camera away. */
  onEnded(listener: () => void): void;
  /** Remembers this camera, because its picture was sharp enough: the next time the same one opens. */
  keep(): void;
}

export type OpenCamera = () => Promise<LiveCamera | CameraFault>;

const keptCamera = 'tavlo_camera';
// Without a size the picture is too small for codes that are not held close.
const size = { width: { ideal: 1280 }, height: { ideal: 720 } };

const faults: Readonly<Record<string, CameraFault>> = {
  NotAllowedError: 'denied',
  NotFoundError: 'unsupported',
  NotReadableError: 'busy',
  AbortError: 'busy',
};

const request = (video: MediaTrackConstraints) =>
  navigator.mediaDevices.getUserMedia({ video: { ...size, ...video } });

export const openCamera: OpenCamera = async () => {
  // Browsers give plain http no camera.
  if (!navigator.mediaDevices) return 'unsupported';
  try {
    const picture = await openRearCamera();
    const [track] = picture.getVideoTracks();
    return {
      picture,
      stop: () => track?.stop(),
      onEnded: (listener) => track?.addEventListener('ended', listener),
      keep: () => localStorage.setItem(keptCamera, track?.getSettings().deviceId ?? ''),
    };
  } catch (error) {
    return faults[(error as Error).name] ?? 'other';
  }
};

async function openRearCamera(): Promise<MediaStream> {
  const kept = localStorage.getItem(keptCamera);
  if (kept) {
    const picture = await request({ deviceId: { exact: kept } }).catch((error: Error) => {
      // The remembered camera is gone, or has another id now.
      if (!/Overconstrained|NotFound/.test(error.name)) throw error;
    });
    if (picture) return picture;
  }
  // Not "exact": without a camera at its back, the phone opens another one.
  const picture = await request({ facingMode: 'environment' });
  const [track] = picture.getVideoTracks();
  const { focusMode } = (track?.getCapabilities() ?? {}) as { focusMode?: readonly string[] };
  if (!focusMode || focusMode.includes('continuous')) return picture;
  // Some phones open a lens without autofocus, for which near codes are never sharp. Their main camera is listed first.
  const main = await findMainCamera();
  if (!main || main === track?.getSettings().deviceId) return picture;
  track?.stop();
  return request({ deviceId: { exact: main } }).catch(() => request({ facingMode: 'environment' }));
}

/** Labels read like "camera2 0, facing back". */
async function findMainCamera(): Promise<string | undefined> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  const numberOf = ({ label }: MediaDeviceInfo) =>
    Number(/(\d+), facing back/.exec(label)?.[1] ?? Number.NaN);
  return devices
    .filter((device) => device.kind === 'videoinput' && !Number.isNaN(numberOf(device)))
    .sort((one, other) => numberOf(one) - numberOf(other))[0]?.deviceId;
}
