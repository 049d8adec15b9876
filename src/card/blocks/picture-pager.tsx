import { useState } from 'preact/hooks';
import { PictureStage } from '../../artwork/viewer/picture-stage.tsx';
import { rowOfPictures } from '../../artwork/viewer/row-of-pictures.ts';
import { ViewerGround } from '../../artwork/viewer/viewer-frame.tsx';
import { ViewerPicture } from '../../artwork/viewer/viewer-picture.tsx';
import { TopIconButton } from '../../ui/inputs/buttons.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { icons } from '../../ui/look/icons.tsx';
import css from './picture-pager.module.css';

interface PicturePagerProps {
  /** For each picture the addresses of its files, the sharpest last. */
  readonly pictures: readonly (readonly string[])[];
  /** The index of the first picture shown. */
  readonly start: number;
  readonly onClose: () => void;
}

/** A row of pictures on black, each to be swiped to the next and zoomed into. */
export function FullscreenImagePager({ pictures, start, onClose }: PicturePagerProps) {
  const [{ place, row }] = useState(() => rowOfPictures(pictures.length, start, 2.5, 0.8));
  return (
    <ViewerGround colour="#000000" onKey={(key) => row.press(key)}>
      <div class={css.bar}>
        <h1 class="for-readers" id={usePageTitleId()}>
          大图
        </h1>
        <TopIconButton icon={icons.back} label="返回" testId="card-pager-back" onTap={onClose} />
      </div>
      <div class={css.pictures}>
        <PictureStage row={row} place={place.value}>
          {(one) => {
            const links = pictures[one];
            if (links === undefined) return null;
            const zoom = one === place.value ? row.zoom : undefined;
            return <ViewerPicture links={links} isWhole zoom={zoom} />;
          }}
        </PictureStage>
      </div>
    </ViewerGround>
  );
}
