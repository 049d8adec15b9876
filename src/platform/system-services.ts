import type { PictureSheetEnd, SaveResult, SystemServices } from './dependencies.ts';
import { isIPhone } from './iphone.ts';

const workbookType = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

/** Chromium drops all but ten downloads a second, without a word. */
const betweenDownloadsMs = 150;
let lastDownload = Promise.resolve();

/** Hands a file to the browser's downloads. A page can't find out whether it arrives there. */
export async function download(
  content: Uint8Array<ArrayBuffer> | Blob,
  name: string,
  type: string,
): Promise<SaveResult> {
  const turn = lastDownload;
  lastDownload = turn.then(() => new Promise((done) => setTimeout(done, betweenDownloadsMs)));
  await turn;
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([content], { type }));
  link.download = name;
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
  return 'saved';
}

async function openPictureSheet(pictures: readonly File[]): Promise<PictureSheetEnd> {
  const files = [...pictures];
  if (!navigator.canShare?.({ files })) return 'unavailable';
  // Too long after a tap, an iPhone gives the same error as when it forbids the sheet altogether.
  if (!navigator.userActivation.isActive) return 'late';
  return navigator.share({ files }).then(
    () => 'done',
    (error: unknown) => (isTurnedDown(error) ? 'closed' : 'unavailable'),
  );
}

/** The user went back, or a second tap found the choices open already: that is no failure. */
const isTurnedDown = (error: unknown) =>
  error instanceof DOMException && ['AbortError', 'InvalidStateError'].includes(error.name);

export const systemServices: SystemServices = {
  saveImage: (bytes, name, mime) => download(bytes, name, mime),
  // Android's share sheet can't save pictures.
  get openPictureSheet() {
    return isIPhone() ? openPictureSheet : undefined;
  },
  saveFile: (bytes, name) => download(bytes, name, workbookType),
  async shareText(text) {
    if (!navigator.share) return false;
    return navigator.share({ text }).then(() => true, isTurnedDown);
  },
};
