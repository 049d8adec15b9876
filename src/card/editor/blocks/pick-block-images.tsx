import type { AppScope } from '../../../app-scope.ts';
import type { PickedImage } from '../../../platform/dependencies.ts';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { showAppBottomSheet } from '../sheets/editor-sheet.tsx';
import css from './image-source.module.css';
import { WorksPicker } from './works-picker.tsx';

/** Pictures for the card: from the phone, or works of the user by their ids. One of the two lists is empty. */
export interface PickedBlockImages {
  readonly files: readonly PickedImage[];
  readonly imageIds: readonly string[];
  /** How many more were chosen than there was room for. */
  readonly leftOut?: number;
}

interface PickOptions {
  readonly isSingle?: boolean;
  readonly most?: number;
}

/** Asks where the pictures come from, and for the pictures. `undefined` when the user cancels. */
export async function pickBlockImages(
  { deps }: Pick<AppScope, 'deps'>,
  { isSingle = false, most = 9 }: PickOptions = {},
): Promise<PickedBlockImages | undefined> {
  const limit = isSingle ? 1 : most;
  const source = await showAppBottomSheet<'device' | 'works'>((close) => (
    <ImageSourceSheet onChoose={close} />
  ));
  if (source === 'works') {
    const imageIds = await showAppBottomSheet<readonly string[]>((close) => (
      <WorksPicker most={limit} onConfirm={close} />
    ));
    return imageIds && imageIds.length > 0 ? { files: [], imageIds } : undefined;
  }
  if (source !== 'device') return undefined;
  const chosen = await deps.pickImages({ fromCamera: false, multiple: !isSingle });
  if (chosen.length === 0) return undefined;
  const files = chosen.slice(0, limit);
  return { files, imageIds: [], leftOut: chosen.length - files.length };
}

function ImageSourceSheet({ onChoose }: { onChoose: (source: 'device' | 'works') => void }) {
  return (
    <>
      <SheetHeader title="选择图片" />
      <button type="button" class={css.source} data-testid="pick-device" onClick={() => onChoose('device')}>
        <PathIcon commands={icons.image} />
        从设备选择
      </button>
      <button type="button" class={css.source} data-testid="pick-works" onClick={() => onChoose('works')}>
        <PathIcon commands={icons.grid} />
        <span>
          从我的作品选择
          <small class={css.note}>只引用作品，不另存一份</small>
        </span>
      </button>
    </>
  );
}
