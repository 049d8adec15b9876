/*
 * Builds the forms for blocks that need just a few settings: text to copy, headings, spacing,
 * dividers, media links and availability. They are thin lists of the shared fields, which do the
 * reading and saving, so a form mostly fixes keys, limits and fallbacks. The media form also
 * reports whether the link was recognised, and the availability form leads to the page where its
 * content is set.
 */
import { useAppScope } from '../../../app-scope.ts';
import { ActionPillButton, ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { FieldPair } from '../../../ui/inputs/form-rows.tsx';
import css from './block-forms.module.css';
import { type BlockFormProps, NumberChoice, SwitchField, TextChoice, TextField } from './fields.tsx';

export function CopyTextForm({ form }: BlockFormProps) {
  return (
    <>
      <TextField form={form} label="名称" name="label" limit={20} hint="如：微信" />
      <TextField form={form} label="要复制的内容" name="text" limit={120} />
    </>
  );
}

/**
 * The alignment shows as centred until one is chosen. The two decorations are short texts of up to
 * 6 characters, drawn as a pair.
 */
export function SectionForm({ form }: BlockFormProps) {
  return (
    <>
      <TextField form={form} label="标题" name="title" limit={80} />
      <TextField form={form} label="副标题（选填）" name="subtitle" limit={180} />
      <TextChoice
        form={form}
        label="对齐"
        name="align"
        fallback="center"
        options={[
          ['center', '居中'],
          ['left', '左对齐'],
        ]}
      />
      <FieldPair>
        <TextField form={form} label="左侧装饰" name="deco_left" limit={6} />
        <TextField form={form} label="右侧装饰" name="deco_right" limit={6} />
      </FieldPair>
    </>
  );
}

/**
 * The letters are labels; the config stores the number, so M is saved as 32. That is also what an
 * unset height shows.
 */
export function SpacerForm({ form }: BlockFormProps) {
  return (
    <>
      <NumberChoice
        form={form}
        label="高度"
        name="height"
        fallback={32}
        options={[
          [16, 'S'],
          [32, 'M'],
          [56, 'L'],
        ]}
      />
      <SwitchField form={form} label="显示分隔线" name="divider" />
    </>
  );
}

/**
 * The widths are texts, `60` rather than the number 60, because `full` is among them and one
 * setting keeps one type. The field for symbols is shown with every line style, so its text can be
 * entered before or after `symbols` is chosen.
 */
export function DividerForm({ form }: BlockFormProps) {
  return (
    <>
      <TextChoice
        form={form}
        label="样式"
        name="line"
        fallback="solid"
        options={[
          ['solid', '实线'],
          ['dashed', '虚线'],
          ['dotted', '点线'],
          ['wave', '波浪'],
          ['symbols', '符号'],
        ]}
      />
      <TextField form={form} label="符号" name="symbols" limit={12} hint="如：✦ ✦ ✦" />
      <TextChoice
        form={form}
        label="宽度"
        name="width"
        fallback="full"
        options={[
          ['full', '整行'],
          ['60', '60%'],
          ['30', '30%'],
        ]}
      />
    </>
  );
}

/**
 * Has no settings and takes no form state; it just explains what the block does in the different
 * layouts.
 */
export const PageBreakNote = () => (
  <p class={css.note}>
    翻页版式（票根 / 手帐 / 杂志 / 拍立得）从这里开始新的一页；经典 / 作品集版式里是一段留白。
  </p>
);

/**
 * `known` is the config key whose id tells that the link was recognised, and `rule` is the text
 * shown until then.
 */
const mediaWords = {
  video: {
    label: '视频链接',
    hint: '粘贴 B站 / 抖音 / YouTube 视频页链接',
    known: 'video_id',
    rule: '只支持 B站 / 抖音 / YouTube 的视频页完整链接，不支持短链。',
  },
  music: {
    label: '音乐链接',
    hint: '粘贴单曲 / 歌单 / 专辑的页面链接',
    known: 'music_id',
    rule: '支持网易云音乐、QQ 音乐、Spotify、Apple Music。',
  },
};

export function MediaLinkForm({ form }: BlockFormProps) {
  // A type other than `music` gets the words for video.
  const { label, hint, known, rule } = mediaWords[form.type === 'music' ? 'music' : 'video'];
  // This form reads the id but doesn't write it; the text field below changes `url` alone. A
  // non-empty text counts as recognised, while a missing id, an empty one or a number brings up
  // the rule.
  const id = form.config.value[known];
  return (
    <>
      <TextField form={form} label={label} name="url" limit={500} hint={hint} />
      <p class={css.status}>{typeof id === 'string' && id !== '' ? '已识别' : rule}</p>
      <TextField form={form} label="标题（选填）" name="title" limit={60} />
    </>
  );
}

/**
 * The number of months is the one setting stored in the block. The availability itself is edited
 * on a page of its own, which the button opens.
 */
export function AvailabilityForm({ form }: BlockFormProps) {
  const app = useAppScope();
  return (
    <>
      <NumberChoice
        form={form}
        label="显示几个月"
        name="months"
        fallback={2}
        options={[
          [1, '1 个月'],
          [2, '2 个月'],
          [3, '3 个月'],
        ]}
      />
      <p class={css.note}>档期在“更多 / 排单表 / 档期”里设置，卡片上只读显示。</p>
      <ChipWrap>
        <ActionPillButton
          label="去设置档期"
          compact
          testId="open-availability"
          onTap={() => app.openRoute('/mini-apps/bookings/availability', { over: true })}
        />
      </ChipWrap>
    </>
  );
}
