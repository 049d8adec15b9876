/*
 * Switches between the text generated for this post and the history. The history's own `isOpen`
 * signal decides which one is drawn, so the choice outlives this component, and opening the
 * history through `show` also loads it when needed.
 */
import { SegmentedChoice } from '../../../ui/inputs/choices.tsx';
import type { JsonObject } from '../../../values/json.ts';
import { CaptionPanel } from './caption-panel.tsx';
import css from './caption-results.module.css';
import type { TextsProps } from './caption-settings-card.tsx';
import { HistoryList } from './history-list.tsx';
import { VideoPanel } from './video-panel.tsx';

const tabs = [
  ['result', '本次'],
  ['history', '历史'],
] as const;

/** The newest text, or those that the service keeps. */
export function CaptionResults({ captions, texts }: TextsProps) {
  const { history } = captions;
  return (
    <section class={css.results}>
      <div class={css.head}>
        <h2 class={css.title}>生成结果</h2>
        <SegmentedChoice
          options={tabs}
          value={history.isOpen.value ? 'history' : 'result'}
          label="生成结果"
          look="raised"
          keyPrefix="pc-results"
          onSelect={(tab) => history.show(tab === 'history')}
        />
      </div>
      {history.isOpen.value ? (
        <HistoryList history={history} />
      ) : (
        <Newest captions={captions} texts={texts} />
      )}
    </section>
  );
}

/**
 * The `kind` in the settings picks the result, not the order in which texts were made. Caption and
 * video are held in separate signals, so switching the kind brings back the other result, or the
 * hint if there is none yet.
 */
function Newest({ captions, texts }: TextsProps) {
  const isVideo = captions.settings.choices.value.kind === 'video';
  const result: JsonObject | undefined = isVideo ? texts.video.value : texts.caption.value;
  if (!result) {
    return <p class={css.empty}>还没有生成。设置好后点“生成”，标题、正文、署名和话题会显示在这里。</p>;
  }
  return isVideo ? <VideoPanel video={result} /> : <CaptionPanel caption={result} texts={texts} />;
}
