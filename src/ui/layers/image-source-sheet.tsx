import { icons } from '../look/icons.tsx';
import { SheetRow } from './sheet-row.tsx';
import { showStyledBottomSheet } from './sheets.tsx';

/** Asks where a picture comes from: true for the camera, false for the gallery, `undefined` when dismissed. */
export function showImageSourceSheet(): Promise<boolean | undefined> {
  return showStyledBottomSheet<boolean>((close) => <ImageSourceSheet onChoose={close} />, {
    label: '选择图片',
  });
}

export function ImageSourceSheet({ onChoose }: { onChoose: (fromCamera: boolean) => void }) {
  return (
    <>
      <SheetRow icon={icons.image} label="从相册选择" testId="source-gallery" onTap={() => onChoose(false)} />
      <SheetRow icon={icons.camera} label="拍照" testId="source-camera" onTap={() => onChoose(true)} />
    </>
  );
}
