import type { PictureSheetEnd, SaveResult, SystemServices } from '../platform/dependencies.ts';
import { TextButton } from '../ui/inputs/buttons.tsx';
import { DialogFrame, showDialog } from '../ui/layers/dialogs.tsx';

interface SavedPicture {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly name: string;
  readonly type: string;
}

/** For messages: "已保存到相册" tells of one picture, "已保存 3 张到相册" of several. */
export interface SavingWords {
  readonly done: string;
  readonly place: string;
}

export const savedToAlbum: SavingWords = { done: '已保存', place: '到相册' };
/** No page learns what the user has chosen in the phone's sheet: they may have copied the pictures, or sent them. */
const tookFromSheet: SavingWords = { done: '已完成', place: '' };
const savedToDownloads: SavingWords = { done: '已保存', place: '到“文件”里的“下载”' };

type Album = Pick<SystemServices, 'saveImage' | 'openPictureSheet'>;

/**
 * Saves pictures to the phone's album: each as it comes, or, on an iPhone, all of them at the end in a sheet of the
 * phone's own.
 */
export class PictureSaving {
  readonly #album: Album;
  readonly #kept: File[] = [];

  constructor(album: Album) {
    this.#album = album;
  }

  /** Pictures that wait for the sheet count as saved until then. */
  async add({ bytes, name, type }: SavedPicture): Promise<SaveResult> {
    if (!this.#album.openPictureSheet) return this.#album.saveImage(bytes, name, type);
    this.#kept.push(new File([bytes], name, { type }));
    return 'saved';
  }

  /** What became of the pictures; `undefined` when the user has cancelled, or `stop` was aborted. */
  async finish(stop?: AbortSignal): Promise<SavingWords | undefined> {
    const { openPictureSheet } = this.#album;
    if (!openPictureSheet || this.#kept.length === 0) return savedToAlbum;
    if (stop?.aborted) return undefined;
    const open = () => openPictureSheet(this.#kept);
    let end: PictureSheetEnd | undefined = await open();
    if (end === 'late') end = await askForTap(open, stop);
    if (end === 'done') return tookFromSheet;
    if (end === 'closed' || end === undefined) return undefined;
    for (const file of this.#kept) {
      await this.#album.saveImage(new Uint8Array(await file.arrayBuffer()), file.name, file.type);
    }
    return savedToDownloads;
  }
}

/** The browser opens the sheet only shortly after a tap, and making the pictures took longer. */
const askForTap = (open: () => Promise<PictureSheetEnd>, until?: AbortSignal) =>
  showDialog<PictureSheetEnd>(
    (close) => (
      <DialogFrame
        title="图片准备好了"
        actions={
          <>
            <TextButton label="取消" testId="picture-sheet-cancel" onTap={() => close()} />
            <TextButton
              label="去保存"
              tone="ink"
              testId="picture-sheet-open"
              onTap={() => void open().then(close)}
            />
          </>
        }
      >
        在接下来的菜单里选“存储图像”。
      </DialogFrame>
    ),
    { label: '图片准备好了', until },
  );
