/*
 * Shows one generated text: a notice on where it came from, then titles, body, credits and
 * hashtags, with buttons that copy single parts or everything. The fields come from untyped JSON,
 * so they are turned into strings or lists before drawing. From here the user can also go on to
 * the video instructions, which `PostTexts` requests.
 */
import { ActionPillButton, ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { CardBox } from '../../../ui/pages/cards.tsx';
import { asStringList, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import css from './caption-panel.module.css';
import { captionCopyText, hashtagLine } from './caption-text.ts';
import type { PostTexts } from './post-texts.ts';
import { CopyButton, SelectableText, TextSection } from './text-section.tsx';

function OriginNotice({ caption }: { caption: JsonObject }) {
  // The template engine wins over both AI flags. The bold notice needs `_ai` and `ai_generated` to
  // be exactly `true`; a text with neither flag and no engine still gets the milder AI wording.
  const isTemplate = caption.engine === 'template';
  if (caption._ai === true && !isTemplate && caption.ai_generated === true) {
    return <b class={css.notice}>以下内容由 AI 生成，发布前请核对</b>;
  }
  const text = isTemplate
    ? '按 Tag 拼装的文案，发布前可以按自己的口吻改一改。'
    : '文案由 AI 生成，发布前请核对角色、作品和署名。';
  return <p class={css.notice}>{text}</p>;
}

export function CaptionPanel({ caption, texts }: { caption: JsonObject; texts: PostTexts }) {
  // An empty body or credits line leaves out its whole section, while titles and hashtags keep
  // theirs. The number before a title is only shown, not copied: the title at index 1 reads "2.
  // …", but its button copies the bare title.
  const [body, creditsLine] = [textOrEmpty(caption.body), textOrEmpty(caption.credits_line)];
  return (
    <CardBox testId="pc-result">
      <OriginNotice caption={caption} />
      {caption.filtered === true && <p class={css.notice}>部分内容未通过检查，已隐藏</p>}
      <TextSection title="标题">
        {asStringList(caption.titles).map((title, index) => (
          <div key={index} class={css.title}>
            <SelectableText text={`${index + 1}. ${title}`} />
            <CopyButton label="复制" text={title} testId={`pc-title-copy-${index}`} />
          </div>
        ))}
      </TextSection>
      {body && (
        <TextSection title="正文" text={body}>
          <CopyButton label="复制正文" text={body} testId="pc-copy-body" />
        </TextSection>
      )}
      {creditsLine && <TextSection title="署名" text={creditsLine} />}
      <TextSection title="话题" text={hashtagLine(caption)}>
        <CopyButton label="复制话题" text={hashtagLine(caption)} testId="pc-copy-tags" />
      </TextSection>
      <div class={css.actions}>
        <ChipWrap>
          <CopyButton label="全部复制" text={captionCopyText(caption)} primary testId="pc-copy-all" />
          {texts.pictures.works.length > 0 && (
            <ActionPillButton
              label="继续生成剪辑与图生视频指令"
              compact
              testId="pc-chain"
              onTap={texts.busy.value ? undefined : () => void texts.continueWithVideo()}
            />
          )}
        </ChipWrap>
      </div>
    </CardBox>
  );
}
