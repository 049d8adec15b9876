import { type IconCommands, icons, PathIcon } from '../look/icons.tsx';
import css from './image-source-sheet.module.css';
import { showStyledBottomSheet } from './sheets.tsx';

/** Asks where a picture comes from: true for the camera, false for the gallery, nothing when dismissed. */
export function showImageSourceSheet(): Promise<boolean | undefined> {
  return showStyledBottomSheet<boolean>((close) => <ImageSourceSheet onChoose={close} />, {
    label: '选择图片',
  });
}

export function ImageSourceSheet({ onChoose }: { onChoose: (fromCamera: boolean) => void }) {
  return (
    <>
      <Row icon={icons.image} label="从相册选择" testId="source-gallery" onTap={() => onChoose(false)} />
      <Row icon={icons.camera} label="拍照" testId="source-camera" onTap={() => onChoose(true)} />
    </>
  );
}

interface RowProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly testId: string;
  readonly onTap: () => void;
}

function Row({ icon, label, testId, onTap }: RowProps) {
  return (
    <button type="button" class={css.row} data-testid={testId} onClick={() => onTap()}>
      <PathIcon commands={icon} />
      {label}
    </button>
  );
}
