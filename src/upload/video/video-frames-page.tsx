/*
 * Leads the user through one video on one page: first its upload and analysis, then the choice
 * among its frames. The page ends in one of three ways: with the loaded pictures, with an empty
 * list when another video is wanted, or with `undefined` on going back. `pickVideoFrames` opens
 * the picker again for the empty list, so that must not stand for anything else.
 */
import type { AppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { pushPage } from '../../ui/layers/layers.tsx';
import { ProgressBar } from '../../ui/look/progress-bar.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import type { IncomingImage } from '../queue/upload-item.ts';
import type { UploadConfig } from '../upload-config.ts';
import { FrameChoiceButtons, FrameGrid } from './frame-grid.tsx';
import { VideoApi } from './video-api.ts';
import css from './video-frames-page.module.css';
import { type PickedVideo, VideoFramesState } from './video-frames-state.ts';

/** Returns the chosen pictures; none when the user wants another video, `undefined` when they go back. */
export const showVideoFramesPage = (
  { api, deps }: Pick<AppScope, 'api' | 'deps'>,
  video: PickedVideo,
  limits: UploadConfig,
): Promise<readonly IncomingImage[] | undefined> =>
  pushPage<readonly IncomingImage[]>((close) => (
    <VideoFramesPage
      create={() => new VideoFramesState(new VideoApi(api, deps), video, limits, close)}
      onClose={close}
    />
  ));

interface VideoFramesPageProps {
  readonly create: () => VideoFramesState;
  readonly onClose: (pictures?: readonly IncomingImage[]) => void;
}

/**
 * `choice` switches the title, the body and the bottom bar together. The `key` changes along with
 * it, so Preact builds the body anew instead of reusing the one from the upload.
 */
function VideoFramesPage({ create, onClose }: VideoFramesPageProps) {
  const state = useLoadedState(create);
  const choice = state.choice.value;
  return (
    <FeaturePage
      title={choice ? '挑出要上传的画面' : '通过视频上传'}
      onBack={() => onClose()}
      testId="video-frames-page"
    >
      <MiniAppPageBody
        key={choice ? 'frames' : 'video'}
        bottom={choice && <FrameChoiceButtons choice={choice} onOther={() => onClose([])} />}
      >
        {choice ? <FrameGrid choice={choice} /> : <VideoUpload state={state} />}
      </MiniAppPageBody>
    </FeaturePage>
  );
}

/**
 * 1024 × 1024, so a file of 5,242,880 bytes is shown as "5.0 MB".
 */
const bytesPerMegabyte = 1_048_576;

/**
 * Only the analysis has a button here. It gets its action once the upload is complete, and gets it
 * back after a failed analysis, so the same upload can be used again.
 */
function VideoUpload({ state }: { readonly state: VideoFramesState }) {
  // `undefined` removes the bar. At exactly 0 or 1 the bar stays but is given no share; 0.4 is
  // passed on as it is.
  const share = state.uploadShare.value;
  const isAnalyzing = state.busy.value;
  const { size } = state.video.blob;
  return (
    <div class={css.column}>
      <h2 class={css.title}>上传并分析视频</h2>
      <p class={css.note}>{(size / bytesPerMegabyte).toFixed(1)} MB</p>
      {share !== undefined && (
        <ProgressBar label="视频上传进度" share={share > 0 && share < 1 ? share : undefined} />
      )}
      <p role="status" data-testid="video-upload-status">
        {state.uploadText.value}
      </p>
      <div>
        <ActionPillButton
          primary
          label={isAnalyzing ? '分析中…' : '分析视频'}
          testId="video-analyze"
          onTap={state.isUploaded.value && !isAnalyzing ? () => void state.analyze() : undefined}
        />
      </div>
      <p class={css.note} role="status" data-testid="video-analyze-status">
        {state.analysisText.value}
      </p>
    </div>
  );
}
