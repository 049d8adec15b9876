/*
 * Draws the form for a text: what to write, for which platform and in which style, the user's own
 * words, and the button that generates it. Choices and typed words go straight into the signals of
 * `CaptionSettings`, from which `captionRequest` later builds the request. The drawing is split
 * into steps so that the sections further down are added after the first ones.
 */
import { useAppScope } from '../../../app-scope.ts';
import { FilledButton } from '../../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../../ui/inputs/choices.tsx';
import { FieldGroup } from '../../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { ErrorSlot, NoticeBanner } from '../../../ui/layers/messages.tsx';
import { CardBox } from '../../../ui/pages/cards.tsx';
import { useDrawingSteps } from '../../../ui/pages/use-drawing-steps.ts';
import { asJsonMapList, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import type { CaptionChoices, CaptionKind } from './caption-settings.ts';
import css from './caption-settings-card.module.css';
import type { Captions } from './captions.ts';
import { FocusSection } from './focus-section.tsx';
import type { PostTexts } from './post-texts.ts';
import { askAboutTags } from './tag-check-dialog.tsx';
import { WorkTags } from './work-tags.tsx';

/**
 * `captions` holds settings that apply across posts, `texts` the pictures, results and progress of
 * the present one.
 */
export interface TextsProps {
  readonly captions: Captions;
  readonly texts: PostTexts;
}

interface CardProps extends TextsProps {
  /** The publishing configuration. */
  readonly config: JsonObject;
  /**
   * Limits the length of the note; the credit fields have a fixed limit of 30.
   */
  readonly noteMax: number;
}

/**
 * Turns the configuration's `key` and `name` entries into the pairs that the chips take: `{ key:
 * 'a', name: 'B' }` becomes `['a', 'B']`.
 */
const optionsOf = (list: unknown) =>
  asJsonMapList(list).map(({ key, name }) => [textOrEmpty(key), textOrEmpty(name)] as const);

/** The settings for the text, with the button that has it written. */
export function CaptionSettingsCard({ captions, texts, config, noteMax }: CardProps) {
  const { settings, focus } = captions;
  // Each section below compares itself with this number, so the order of the thresholds is the
  // order in which sections appear.
  const step = useDrawingSteps(3);
  return (
    <CardBox testId="pc-settings">
      <div class={css.head}>
        <h2 class={css.title}>设置</h2>
        <span class={css.count}>{countText(texts, settings.choices.value.kind)}</span>
      </div>
      <Choices captions={captions} texts={texts} config={config} />
      {step > 0 && (
        <>
          {captions.engine.value === 'ai' && focus.config.value && (
            <FocusSection focus={focus} config={focus.config.value} />
          )}
          <DeviceNotice texts={texts} />
        </>
      )}
      {step > 1 && <OwnWords captions={captions} texts={texts} noteMax={noteMax} />}
      {step > 2 && (
        <>
          {texts.tagsCheck.value && <WorkTags check={texts.tagsCheck.value} />}
          <Generate captions={captions} texts={texts} />
        </>
      )}
    </CardBox>
  );
}

function OwnWords({ captions, texts, noteMax }: Omit<CardProps, 'config'>) {
  // The inputs get the signals themselves, not their values, and write into them. The keys of
  // `credits` serve as labels here and as role names in the request, so renaming one changes both.
  const { note, credits } = captions.settings;
  return (
    <>
      <FieldGroup label="补充一句">
        <AppTextInput
          value={note}
          hint="选填，例如：第一次出这个角色"
          maxLength={noteMax}
          faulty={texts.isFaulty(note)}
          testId="pc-note"
        />
      </FieldGroup>
      <fieldset class={css.credits}>
        <legend class={css.legend}>署名</legend>
        {Object.entries(credits).map(([role, name]) => (
          <AppTextInput
            key={role}
            value={name}
            label={role}
            hint={`${role}（选填）`}
            maxLength={30}
            testId={`pc-credit-${role}`}
          />
        ))}
      </fieldset>
    </>
  );
}

function Generate({ captions, texts }: TextsProps) {
  // Taken while drawing, because a hook can't be called in the tap handler that needs it for the
  // tag dialog.
  const app = useAppScope();
  // While a text is being made the button has no action, so a second tap can't start another
  // request.
  const isBusy = texts.busy.value;
  return (
    <>
      <p class={css.cost} data-testid="pc-cost">
        {costText(captions, texts)}
      </p>
      <ErrorSlot message={texts.errorText.value} busy={isBusy} testId="pc-error" />
      <FilledButton
        label={isBusy ? '生成中…' : '生成'}
        testId="pc-go"
        onTap={isBusy ? undefined : () => void texts.generate((check) => askAboutTags(app, check))}
      />
    </>
  );
}

function Choices({ captions, texts, config }: Omit<CardProps, 'noteMax'>) {
  const { settings } = captions;
  const { kind, platform, titleStyle, bodyStyle } = settings.choices.value;
  const styles = optionsOf(config.styles);
  // Video instructions are offered only with at least one work: photos from the phone alone leave
  // just the caption.
  const kinds: (readonly [CaptionKind, string])[] = [['caption', '标题配文']];
  if (texts.pictures.works.length > 0) kinds.push(['video', '剪辑指令']);
  // Makes a handler that changes one setting and keeps the others: `set('platform')('x')` calls
  // `choose({ platform: 'x' })`. The engine chips show `captions.engine`, since the engine in the
  // choices is `undefined` until the user picks one.
  const set = (key: keyof CaptionChoices) => (value: string) => settings.choose({ [key]: value });
  return (
    <>
      <FieldGroup label="生成">
        <ChoiceChipGroup options={kinds} value={kind} keyPrefix="pc-kind" onSelect={set('kind')} />
      </FieldGroup>
      {captions.canUseAi.value && (
        <FieldGroup label="方式">
          <ChoiceChipGroup
            options={[
              ['ai', 'AI 生成'],
              ['template', '免费拼装'],
            ]}
            value={captions.engine.value}
            keyPrefix="pc-engine"
            onSelect={set('engine')}
          />
        </FieldGroup>
      )}
      <FieldGroup label="平台">
        <ChoiceChipGroup
          options={optionsOf(config.platforms)}
          value={platform}
          keyPrefix="pc-platform"
          onSelect={set('platform')}
        />
      </FieldGroup>
      {kind !== 'video' && (
        <FieldGroup label="标题风格">
          <ChoiceChipGroup
            options={styles}
            value={titleStyle}
            keyPrefix="pc-title-style"
            onSelect={set('titleStyle')}
          />
        </FieldGroup>
      )}
      <FieldGroup label={kind === 'video' ? '风格' : '正文风格'}>
        <ChoiceChipGroup
          options={styles}
          value={bodyStyle}
          keyPrefix="pc-style"
          onSelect={set('bodyStyle')}
        />
      </FieldGroup>
    </>
  );
}

function DeviceNotice({ texts }: Pick<TextsProps, 'texts'>) {
  // With photos only, the message asks for a sentence of the user's own; with works as well, it
  // says that their tags are used too.
  const { works, deviceKeys } = texts.pictures;
  if (deviceKeys.length === 0) return null;
  const message =
    works.length === 0
      ? '设备图没有 Tag，文案只按你填的内容生成。先在“补充一句”里写一句话。'
      : '设备图没有 Tag，文案只按所选作品的 Tag 和你填的内容生成。';
  return (
    <div class={css.notice}>
      <NoticeBanner message={message} />
    </div>
  );
}

/**
 * Says how many pictures go into one text, and stays empty for a single one. Photos don't count
 * for videos: 3 works and 2 photos give 5 pictures for a caption, but 3 works for a video.
 */
function countText({ pictures }: PostTexts, kind: CaptionKind): string {
  const [works, photos] = [pictures.works.length, pictures.deviceKeys.length];
  if (kind === 'video') return works > 1 ? `${works} 张作品剪成一条` : '';
  const all = works + photos;
  return all > 1 ? `${all} ${photos > 0 ? '张图' : '张作品'}合成一篇` : '';
}

/**
 * The first case that applies wins: the AI's notice, then the free video text, then the free
 * caption. While `isPriceOpen` is set and there are works, the line stays empty instead of calling
 * the caption free. Without works it names the user's sentence as the basis, otherwise the tags.
 */
function costText(captions: Captions, { pictures }: PostTexts): string {
  const { engine, aiNotice, isPriceOpen, settings } = captions;
  if (engine.value === 'ai') return aiNotice.value;
  if (settings.choices.value.kind === 'video') return '按 Tag 生成剪辑建议和图生视频提示词，免费，不扣积分。';
  if (isPriceOpen.value && pictures.works.length > 0) return '';
  const basis = pictures.works.length === 0 ? '按你填的一句话' : '按 Tag ';
  return `${basis}套用句式拼出标题和配文，免费，不扣积分。`;
}
