/*
 * Shows the photos of the open album one at a time on a page above the picker, where they can be
 * chosen as in the grid. It has no selection of its own: the badge toggles the photo in the shared
 * `GalleryPickerState`, and the bar reads its count there. Only the index of the visible photo is
 * local.
 */
import { useComputed, useSignal } from '@preact/signals';
import { useState } from 'preact/hooks';
import { PictureRow } from '../../artwork/viewer/picture-row.ts';
import { PictureStage, Zoomed } from '../../artwork/viewer/picture-stage.tsx';
import { ViewerGround } from '../../artwork/viewer/viewer-frame.tsx';
import { TopIconButton } from '../../ui/inputs/buttons.tsx';
import { pushPage, usePageTitleId } from '../../ui/layers/layers.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { unreadableText } from './gallery-access.ts';
import { GalleryNextBar } from './gallery-next-bar.tsx';
import type { GalleryPickerState } from './gallery-picker-state.ts';
import css from './gallery-preview.module.css';
import { GalleryThumbnail, screenPixels } from './gallery-thumbnail.tsx';
import { SelectionBadge } from './selection-badge.tsx';

/** Shows the album's photos one by one in full size, beginning with this one. */
export async function showGalleryPreview(state: GalleryPickerState, index: number): Promise<void> {
  const goesOn = await pushPage<boolean>(
    (close) => <GalleryPreview state={state} start={index} onClose={close} />,
    { testId: 'gallery-preview' },
  );
  // Going on closes the preview with true, and the picker's own `confirm` then does the rest.
  // Going back gives no value, and the selection stays as it is.
  if (goesOn) await state.confirm();
}

interface GalleryPreviewProps {
  readonly state: GalleryPickerState;
  /**
   * An index into `state.assets`, from 0 on.
   */
  readonly start: number;
  readonly onClose: (goesOn?: boolean) => void;
}

function GalleryPreview({ state, start, onClose }: GalleryPreviewProps) {
  // A signal, since the callbacks of the row are made once and must still read the latest index.
  const index = useSignal(start);
  // The initializer runs on the first render only, so one row with its zoom lives as long as the
  // preview.
  const [row] = useState(
    () =>
      new PictureRow(
        {
          // At index 0 a step of -1 finds nothing, nor does +1 at the last photo listed so far, so
          // the row ends there.
          has: (step) => state.assets.peek()[index.peek() + step] !== undefined,
          turn: (step) => {
            index.value += step;
          },
        },
        4,
      ),
  );
  const assets = state.assets.value;
  const asset = assets[index.value] ?? '';
  // Being computed, a change of the selection renders the preview anew only if it alters this
  // photo's number.
  const number = useComputed(() => state.numberOf(state.assets.value[index.value] ?? '')).value;
  // The stage asks for photos by place, and only the visible one gets the zoom of the row. The
  // width is turned into device pixels and kept within 960 to 2880: 390 at a ratio of 3 gives
  // 1170, while 320 at 2 gives 640 and is raised to 960.
  return (
    <ViewerGround colour="#000000" onKey={(key) => row.press(key)}>
      <div class={css.page}>
        <header class={css.top}>
          <TopIconButton
            icon={icons.back}
            label="返回"
            testId="gallery-preview-back"
            onTap={() => onClose()}
          />
          <h1 class={css.place} id={usePageTitleId()}>
            {index.value + 1} / {assets.length}
          </h1>
          <SelectionBadge
            isLarge
            number={number}
            testId="gallery-preview-check"
            onTap={() => state.toggle(asset)}
          />
        </header>
        <div class={css.stage}>
          <PictureStage row={row} place={index.value}>
            {(place) =>
              assets[place] && (
                <Zoomed zoom={place === index.value ? row.zoom : undefined}>
                  <GalleryThumbnail
                    contain
                    thumbnails={state.thumbnails}
                    path={assets[place]}
                    size={screenPixels(innerWidth, 960, 2880)}
                    fallback={<p class={css.unreadable}>{unreadableText}</p>}
                  >
                    <span class={css.waiting}>
                      <Spinner label="正在读取图片" />
                    </span>
                  </GalleryThumbnail>
                </Zoomed>
              )
            }
          </PictureStage>
        </div>
        <GalleryNextBar state={state} onNext={() => onClose(true)} />
      </div>
    </ViewerGround>
  );
}
