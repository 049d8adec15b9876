/*
 * Builds the forms for blocks that have one picture: a plain image, and an image split into cells
 * with their own links. Both start with the same preview, whose button asks for a picture and
 * passes it to the form state to replace the present one. The settings below it read from and
 * write to that same state. In the split form the chosen columns and rows also decide how many
 * cell inputs are drawn.
 */
import { useAppScope } from '../../../app-scope.ts';
import { ActionPillButton } from '../../../ui/inputs/buttons.tsx';
import { FieldSection } from '../../../ui/inputs/form-rows.tsx';
import { Slider } from '../../../ui/inputs/slider.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { asJsonMap, jsonDoubleOrNull, jsonIntOrNull, textOrEmpty } from '../../../values/json.ts';
import css from './block-forms.module.css';
import { type BlockFormProps, NumberChoice, SwitchField, TextChoice, TextField } from './fields.tsx';
import { Columns, Corners } from './image-choices.tsx';
import { pickBlockImages } from './pick-block-images.tsx';

/** The one picture of a block, with the button that takes another one. */
function PicturePreview({ form, path }: BlockFormProps & { path: string }) {
  // The scope is taken during rendering, as hooks require, and used later by the tap handler.
  const app = useAppScope();
  const replace = async () => {
    const picked = await pickBlockImages(app, { isSingle: true });
    // Picking can take long, and the form may have been left meanwhile. `isShown` is therefore
    // read after the wait, and a cancelled pick changes nothing.
    if (picked && form.isShown) await form.replaceImage(picked);
  };
  // An empty path means there is no picture yet; a path with the unavailable flag means there is
  // one that can't be displayed. The two cases get different words and button labels.
  const isSeen = path !== '' && !form.block.value.isImageUnavailable;
  return (
    <div class={css.preview}>
      <div class={css.picture}>
        {isSeen ? (
          <MediaImageView link={path} width={96} height={96} />
        ) : (
          <span>{path ? '图片不可用' : '未上传'}</span>
        )}
      </div>
      <ActionPillButton
        label={path ? '换一张' : '上传图片'}
        compact
        testId="image-replace"
        busy={form.isSending.value}
        onTap={() => void replace()}
      />
    </div>
  );
}

/** One picture that is divided into cells, each with its own link. */
export function SplitImageForm({ form }: BlockFormProps) {
  // The fallbacks must equal those of the two choices below, or the number of cells would not
  // match the highlighted options.
  const sideOf = (key: string, fallback: number) => jsonIntOrNull(form.config.value[key]) ?? fallback;
  // With nothing saved this is 3 × 1 = 3 cells; 2 columns and 3 rows give 6.
  const count = sideOf('cols', 3) * sideOf('rows', 1);
  const cells = form.rows('cells');
  // Whether there is a picture is read from the block as shown, not from the config being edited
  // here.
  const hasImage = asJsonMap(form.block.value.shown?.config).has_image === true;
  // `cells` may be shorter than the grid, so a missing entry reads as empty text. The full count
  // goes along with each change, since the edited cell can lie beyond the end of the list.
  const input = (cell: number, key: string, name: string, hint: string, limit: number) => (
    <FormTextInput
      value={textOrEmpty(cells[cell]?.[key])}
      onInput={(text) => form.setInRow('cells', cell, key, text, count)}
      hint={hint}
      label={hint}
      maxLength={limit}
      testId={`cell-${cell}-${name}`}
    />
  );
  return (
    <>
      <PicturePreview form={form} path={hasImage ? form.mediaPath : ''} />
      <Columns form={form} name="cols" />
      <NumberChoice
        form={form}
        label="行数"
        name="rows"
        fallback={1}
        options={[
          [1, '1 行'],
          [2, '2 行'],
          [3, '3 行'],
        ]}
      />
      <TextChoice
        form={form}
        label="切线"
        name="seam"
        fallback="none"
        options={[
          ['none', '无缝'],
          ['white', '4px 白缝'],
        ]}
      />
      <Corners form={form} />
      {Array.from({ length: count }, (_, cell) => (
        <FieldSection key={cell} label={`第 ${cell + 1} 格`}>
          <div class={css.cells}>
            {input(cell, 'link_url', 'link', '链接（选填）', 1200)}
            {input(cell, 'label', 'label', '名称（选填）', 20)}
          </div>
        </FieldSection>
      ))}
    </>
  );
}

export function ImageForm({ form }: BlockFormProps) {
  // An image without a saved scale has its full size, 1.
  const scale = jsonDoubleOrNull(form.config.value.scale) ?? 1;
  // Rounding gives the label a whole number, and the clamp keeps the value within the slider's
  // ends: 0.85 shows as 85%, 0.25 as 40%. The saved scale stays as it is until the slider moves,
  // which stores the percentage divided by 100.
  const percent = Math.min(100, Math.max(40, Math.round(scale * 100)));
  return (
    <>
      <PicturePreview form={form} path={form.mediaPath} />
      <FieldSection label={`大小（等比例缩放） ${percent}%`}>
        <Slider
          label="大小"
          min={40}
          max={100}
          step={5}
          value={percent}
          valueText={`${percent}%`}
          testId="field-scale"
          onInput={(moved) => form.setConfigValue('scale', moved / 100)}
        />
      </FieldSection>
      <TextField form={form} label="点击图片跳转（选填）" name="link_url" limit={1200} hint="粘贴链接" />
      <TextField form={form} label="图片说明（选填）" name="caption" limit={180} hint="如：最近一组 白底棚" />
      <Corners form={form} />
      <TextChoice
        form={form}
        label="比例"
        name="ratio"
        fallback="original"
        options={[
          ['original', '原图'],
          ['1:1', '1:1'],
          ['4:5', '4:5'],
          ['3:4', '3:4'],
          ['16:9', '16:9'],
        ]}
      />
      <TextField form={form} label="图上标题（选填）" name="overlay_title" limit={40} />
      <TextField form={form} label="图上说明（选填）" name="overlay_text" limit={120} />
      <TextChoice
        form={form}
        label="文字位置"
        name="overlay_pos"
        fallback="bottom"
        options={[
          ['top', '上'],
          ['middle', '中'],
          ['bottom', '下'],
        ]}
      />
      <SwitchField form={form} label="底部渐变压暗" name="overlay_shade" isOnAtFirst />
    </>
  );
}
