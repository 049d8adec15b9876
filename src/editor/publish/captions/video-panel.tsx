/*
 * Draws the video instructions section by section, with buttons for copying. The sections are
 * built here from the single fields, whereas the button for everything copies the `text` of the
 * reply as it is, so the two may differ in wording.
 */
import { ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { CardBox } from '../../../ui/pages/cards.tsx';
import { asJsonMap, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import css from './caption-panel.module.css';
import { videoSections } from './caption-text.ts';
import { CopyButton, TextSection } from './text-section.tsx';

/** The instructions for cutting a video from the works. */
export function VideoPanel({ video }: { video: JsonObject }) {
  const prompts = asJsonMap(video.ai_prompt);
  // Read apart from the sections, so that each language gets its own button, and none if its
  // prompt is empty.
  const [zh, en] = [textOrEmpty(prompts.zh), textOrEmpty(prompts.en)];
  return (
    <CardBox testId="pc-video">
      <p class={css.notice}>
        按 Tag 推出的剪辑建议，Tavlo 不剪视频；拿去剪映、必剪等软件或 AI 视频工具里自己做。
      </p>
      {videoSections(video).map(([title, text]) => (
        <TextSection key={title} title={title} text={text} />
      ))}
      <div class={css.actions}>
        <ChipWrap>
          <CopyButton label="全部复制" text={textOrEmpty(video.text)} primary testId="pc-video-copy" />
          {zh && <CopyButton label="复制中文" text={zh} />}
          {en && <CopyButton label="复制英文" text={en} />}
        </ChipWrap>
      </div>
    </CardBox>
  );
}
