/*
 * Shows a collage with its controls and resolves to the pictures cut from it. The page makes one
 * CollageSplitState, which loads the division and holds everything that changes; the components
 * only read its signals and call its methods. Until the collage is there, a placeholder or the
 * error text stands in for the controls. The panel below them draws either the whole picture or
 * one tile per piece, all from the address of a single preview file.
 */
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap, FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { pushPage } from '../../ui/layers/layers.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { useBlobAddress } from '../pictures/use-blob-address.ts';
import type { IncomingImage } from '../queue/upload-item.ts';
import { countsOf } from './collage-layout.ts';
import css from './collage-split-page.module.css';
import { type CollageSplit, CollageSplitState } from './collage-split-state.ts';
import { ImageRegionBox } from './image-region-box.tsx';
import { PieceTile } from './piece-tile.tsx';

/** Lets the user cut a collage into its pictures; `undefined` when they go back. */
export const showCollageSplitPage = (split: CollageSplit): Promise<readonly IncomingImage[] | undefined> =>
  pushPage<readonly IncomingImage[]>((close) => <CollageSplitPage split={split} onClose={close} />);

interface CollageSplitPageProps {
  readonly split: CollageSplit;
  /**
   * Called without pictures when the user goes back, which makes the promise of the page resolve
   * to `undefined`.
   */
  readonly onClose: (pictures?: readonly IncomingImage[]) => void;
}

function CollageSplitPage({ split, onClose }: CollageSplitPageProps) {
  // The state gets onClose as its own callback for finished pictures, so a successful cut closes
  // the page and delivers the result in one step.
  const state = useLoadedState(() => new CollageSplitState(split, onClose));
  // SplitControls and CollagePanel read the collage without checking it. They rely on being
  // rendered only when this is true.
  const isReady = state.collage.value !== undefined;
  // A missing onTap is how a button is switched off here. The back action of the page stays
  // available all the time; the state checks that it is still shown before it hands pictures over.
  const isFree = !state.busy.value;
  const buttons = (
    <div class={css.buttons}>
      <OutlinedButton label="取消" testId="split-cancel" onTap={isFree ? () => onClose() : undefined} />
      <FilledButton
        label={state.isCutting.value ? '正在分解图片…' : '确认分解'}
        testId="split-confirm"
        onTap={isReady && isFree ? () => void state.confirm() : undefined}
      />
    </div>
  );
  return (
    <FeaturePage title="分解组图" onBack={() => onClose()} testId="split-collage-page">
      <MiniAppPageBody bottom={buttons}>
        {isReady ? <SplitControls state={state} /> : <Analysing failure={state.errorText.value} />}
      </MiniAppPageBody>
    </FeaturePage>
  );
}

const Analysing = ({ failure }: { readonly failure: string }) =>
  failure ? <InlineMessageBox message={failure} /> : <LoadErrorView />;

interface SplitProps {
  readonly state: CollageSplitState;
}

function SplitControls({ state }: SplitProps) {
  // These are the counts that were detected, not the ones typed since. They come from the rows
  // even when the layout also has cells, so the total can differ from the number of pieces shown
  // further down.
  const counts = countsOf(state.collage.value!.layout.rows);
  const total = counts.reduce((sum, count) => sum + count, 0);
  const showsWhole = state.showsWhole.value;
  // Wraps an action so that it is missing while another one runs. The value is read during
  // rendering, so the buttons come back when busy ends.
  const tap = (action: () => void) => (state.busy.value ? undefined : action);
  return (
    <div class={css.column}>
      <p class={css.strong} data-testid="split-detected">
        检测到每行张数：{counts.join(' + ')}，共 {total} 张。
      </p>
      <FieldGroup label="每行张数">
        <AppTextInput
          value={state.countsText}
          onInput={(text) => state.typeCounts(text)}
          autocomplete="off"
          testId="split-layout"
        />
      </FieldGroup>
      <NoticeBanner message="例如“2,3”表示第一行 2 张、第二行 3 张；自动识别后也可以手动修改。" />
      <ChipWrap>
        <ActionPillButton
          compact
          label="预览分解"
          testId="split-preview"
          onTap={tap(() => void state.preview())}
        />
        <ActionPillButton
          compact
          label="查看原图"
          testId="split-original"
          onTap={tap(() => state.showWhole())}
        />
        <ActionPillButton
          compact
          label="还原自动识别"
          testId="split-restore-detected"
          onTap={tap(() => void state.restoreDetected())}
        />
      </ChipWrap>
      <NoticeBanner message="可选：如果分割结果里同时有例图和灯位图，请在对应图片下分别点击“设为例图”和“设为灯位图”。" />
      <p class={css.strong} data-testid="split-count">
        {showsWhole ? '当前显示原图' : `将分解为 ${state.pieces.value.length} 张图片`}
      </p>
      <CollagePanel state={state} />
      {!showsWhole && (
        <p class={css.status} role="status" data-testid="split-status">
          {state.statusText.value}
        </p>
      )}
    </div>
  );
}

function CollagePanel({ state }: SplitProps) {
  const { layout, preview } = state.collage.value!;
  // The hook must stay above the early returns, because hooks have to run in the same order on
  // every render.
  const address = useBlobAddress(preview);
  // The whole picture as a region, so the box that shows a part can show the original too.
  const whole = { x: 0, y: 0, w: layout.width, h: layout.height };
  if (!address) return <div class={css.panel} />;
  if (state.showsWhole.value)
    return (
      <div class={css.panel}>
        <ImageRegionBox address={address} size={layout} region={whole} />
      </div>
    );
  // The same piece objects as in the rows, laid out flat. This is what lets indexOf below find
  // them by identity.
  const pieces = state.pieces.value;
  return (
    <div class={css.panel}>
      <div class={css.rows}>
        {state.rows.value.map((row, place) => (
          <div key={place} class={css.row}>
            {row.map((piece) => {
              // The index runs on across rows: with 2 + 3 pictures, the second row begins at 2. As
              // the key it also keeps a tile in place when a crop or a role replaces its piece by
              // a new object.
              const index = pieces.indexOf(piece);
              return <PieceTile key={index} state={state} piece={piece} index={index} address={address} />;
            })}
          </div>
        ))}
      </div>
    </div>
  );
}
