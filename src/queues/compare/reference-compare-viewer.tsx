/*
 * Shows a queue's pictures one at a time on a black ground, with a row of toggles below.
 * ReferenceCompareState holds the place, the mirroring and whether the lighting diagram shows. The
 * components read its signals while rendering and change it through its methods. Key presses go to
 * the state's row, and the stage asks for a picture by its index in the list.
 */
import { useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { PictureStage } from '../../artwork/viewer/picture-stage.tsx';
import { ViewerGround } from '../../artwork/viewer/viewer-frame.tsx';
import { ViewerPicture } from '../../artwork/viewer/viewer-picture.tsx';
import { useScreenState } from '../../state/use-screen-state.ts';
import { Pressable, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { isAtHand } from '../../ui/pictures/images.tsx';
import type { QueueItem } from '../reference-queue.ts';
import { showPoseSheet } from './pose-sheet.tsx';
import { ReferenceCompareState } from './reference-compare-state.ts';
import css from './reference-compare-viewer.module.css';

interface CompareViewerProps {
  /**
   * The order is the order of paging. The state looks up the diagram and the work by the same
   * index.
   */
  readonly items: readonly QueueItem[];
  /** The place of the picture that is seen first. */
  readonly start: number;
  readonly onClose: () => void;
}

/** Holds the pictures of a queue up against the scene. */
export function ReferenceCompareViewer({ items, start, onClose }: CompareViewerProps) {
  const app = useAppScope();
  const state = useScreenState(() => new ReferenceCompareState(app, items, start));
  // Reading the signal here renders the viewer again when the place changes. It counts from 0, so
  // place 2 of 5 pictures reads "3 / 5".
  const place = state.place.value;
  return (
    <ViewerGround colour="#000000" onKey={(key) => state.row.press(key)}>
      <div class={css.column}>
        <div class={css.bar}>
          <TopIconButton icon={icons.close} label="关闭" testId="rq-compare-close" onTap={onClose} />
          <h1 class="for-readers" id={usePageTitleId()}>
            对照例图
          </h1>
          <p class={css.position} data-testid="rq-compare-position">
            {place + 1} / {items.length}
          </p>
        </div>
        <div class={css.pictures} data-testid="rq-compare-pages">
          <PictureStage row={state.row} place={place}>
            {(one) => items[one] && <Picture item={items[one]} state={state} isInView={one === place} />}
          </PictureStage>
        </div>
        <Toggles state={state} />
      </div>
    </ViewerGround>
  );
}

interface PictureProps {
  readonly item: QueueItem;
  readonly state: ReferenceCompareState;
  /**
   * A picture at any other place gets no zoom, no mirroring and no diagram.
   */
  readonly isInView: boolean;
}

function Picture({ item, state, isInView }: PictureProps) {
  // Settled once when the picture mounts: isAtHand may answer differently later, and a new list
  // would then replace the links in the middle of showing.
  const [links] = useState(() => linksOf(item));
  const zoom = isInView ? state.row.zoom : undefined;
  // The two branches have different keys, so Preact mounts a new ViewerPicture on a switch instead
  // of carrying the old one's state over. The diagram is not given the mirroring.
  if (isInView && state.showsLighting.value)
    return <ViewerPicture key="lighting" links={[state.diagram.value]} isWhole zoom={zoom} />;
  return (
    <ViewerPicture
      key="picture"
      links={links}
      isWhole
      loadError={item.isHidden ? '这张图不可见。' : ''}
      loadsAhead
      isMirrored={isInView && state.isMirrored.value}
      zoom={zoom}
    />
  );
}

/** The small one from the queue's page stands until the large one has come. */
function linksOf({ imageUrl, thumbUrl }: QueueItem): readonly string[] {
  // Without a large link the small one takes its place, and the list then holds it once, not
  // twice.
  const large = imageUrl || thumbUrl;
  const links = thumbUrl !== large && isAtHand(thumbUrl) ? [thumbUrl, large] : [large];
  return links.filter((link) => link !== '');
}

function Toggles({ state }: { state: ReferenceCompareState }) {
  // The getter puts the queue's record into the work store at each read, so it is read once per
  // tap. Without pose guidance, offerAnalysis decides between a message and the question.
  const analyse = () => {
    const { work } = state;
    if (work.poseGuidance) void showPoseSheet(work.poseGuidance);
    else void state.offerAnalysis(work);
  };
  return (
    <div class={css.toggles}>
      <Pressable
        class={css.toggle!}
        isOn={state.isMirrored.value}
        testId="rq-mirror"
        onTap={() => state.toggleMirror()}
      >
        镜像翻转
      </Pressable>
      {state.diagram.value && (
        <Pressable
          class={css.toggle!}
          isOn={state.showsLighting.value}
          testId="rq-lighting"
          onTap={() => state.toggleLighting()}
        >
          灯位图
        </Pressable>
      )}
      <Pressable class={css.toggle!} testId="rq-pose" onTap={analyse}>
        动作分析
      </Pressable>
    </div>
  );
}
