/*
 * Draws the picture choice: a line of guidance, a switch between two sources, and below it either
 * tiles of works or the device photos. The components keep no selection of their own. They read
 * the signals of the PictureChoice they are given and hand taps back to its methods, so a choice
 * survives a change of source. The tiles are drawn in batches, and the number on a tile is looked
 * up in the list of chosen works.
 */
import { useComputed } from '@preact/signals';
import type { Work } from '../../../artwork/work.ts';
import { ActionPillButton } from '../../../ui/inputs/buttons.tsx';
import { SegmentedChoice } from '../../../ui/inputs/choices.tsx';
import { SelectableImageTile } from '../../../ui/inputs/switches.tsx';
import { InlineMessageBox } from '../../../ui/layers/messages.tsx';
import { buildLoadStateBody } from '../../../ui/pages/load-failures.tsx';
import { useDrawingSteps } from '../../../ui/pages/use-drawing-steps.ts';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { NearViewportGate } from '../../../ui/pictures/near-viewport-gate.tsx';
import { DevicePicks } from './device-picks.tsx';
import type { ChoiceSource, PictureChoice } from './picture-choice.ts';
import css from './picture-choice-view.module.css';
import { ResponsiveTileWrap } from './responsive-tile-wrap.tsx';

const sources: readonly (readonly [ChoiceSource, string])[] = [
  ['works', '我的作品'],
  ['device', '从设备选'],
];

const aims = '小红书、B 站、抖音的标题配文，或者视频剪辑指令和图生视频提示词';

/** The first step of the publishing assistant: choosing the pictures. */
export function PictureChoiceView({ choice, canEdit }: { choice: PictureChoice; canEdit: boolean }) {
  const source = choice.source.value;
  const next = canEdit
    ? `下一步可以拼图、切图、打码（可跳过），最后生成${aims}。`
    : `修图（拼图、切图、打码）App 里暂未开放，可以在网页里做；这里直接生成${aims}。`;
  return (
    <>
      <p class={css.aim}>{`选 1–${choice.maxImages.value} 张图，按点选顺序编号。${next}`}</p>
      <div class={css.source}>
        <SegmentedChoice
          options={sources}
          value={source}
          label="图片来源"
          keyPrefix="pa-source"
          fillWidth
          onSelect={(next) => choice.select(next)}
        />
      </div>
      {source === 'works' ? <WorkTiles choice={choice} /> : <DevicePicks choice={choice} />}
    </>
  );
}

/** As many tiles as fit on the screen are drawn in one frame. */
const tilesAtOnce = 8;

function WorkTiles({ choice }: { choice: PictureChoice }) {
  const { list } = choice;
  const works = choice.works.value;
  // One step stands for one batch. With 20 works there are 3 steps: at step 0 the slice below ends
  // at 8, at step 1 at 16, and at step 2 at 24, which covers all 20.
  const step = useDrawingSteps(Math.ceil(works.length / tilesAtOnce));
  // Works that were taken down are filtered out, so a loaded page can leave no tile while more
  // pages follow. The empty text therefore also needs hasMore to be false; otherwise it would hide
  // the button that loads the next page.
  return buildLoadStateBody({
    isEmpty: works.length === 0 && !list.hasMore.value,
    emptyView: <p class={css.empty}>还没有公开的作品。</p>,
    errorText: list.loadError.value,
    loading: list.isLoading.value,
    onRetry: () => void list.load(undefined),
    content: (
      <>
        <ResponsiveTileWrap>
          {works.slice(0, (step + 1) * tilesAtOnce).map((work, index) => (
            <WorkTile key={work.imageId} choice={choice} work={work} index={index} />
          ))}
        </ResponsiveTileWrap>
        {list.hasMore.value && (
          <div class={css.more}>
            <InlineMessageBox message={list.loadError.value} />
            <ActionPillButton
              label="加载更多"
              busy={list.loading.value !== ''}
              testId="pa-more"
              onTap={() => void list.loadMore(true)}
            />
          </div>
        )}
      </>
    ),
  });
}

/** A view of its own, so that a tap redraws only the tiles whose number changes. */
function WorkTile({ choice, work, index }: { choice: PictureChoice; work: Work; index: number }) {
  // The work is found by object identity, and -1 means that it is not chosen. If works X and Y are
  // at 0 and 1 and X is deselected, Y moves to 0, while a tile at -1 keeps its value.
  const place = useComputed(() => choice.chosenWorks.value.indexOf(work)).value;
  return (
    <SelectableImageTile
      image={
        <NearViewportGate>
          {(isNear) => isNear && <MediaImageView link={work.thumbUrl.value} width="100%" height="100%" />}
        </NearViewportGate>
      }
      label={`作品 ${index + 1}`}
      index={place}
      testId={`pa-item-${work.imageId}`}
      onTap={() => choice.toggleWork(work)}
    />
  );
}
