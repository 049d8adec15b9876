import { useAppScope } from '../../../app-scope.ts';
import type { JsonObject } from '../../../net/api-error.ts';
import { asJsonMap, jsonDoubleOrNull, jsonIntOrNull, textOrEmpty } from '../../../net/json.ts';
import { ActionPillButton, Pressable } from '../../../ui/inputs/buttons.tsx';
import type { Options } from '../../../ui/inputs/choices.tsx';
import { FieldSection } from '../../../ui/inputs/form-rows.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { PlatformIconTile } from '../pickers/platform-picker.tsx';
import css from './block-forms.module.css';
import { type BlockFormProps, NumberChoice, SwitchField, TextChoice, TextField } from './fields.tsx';
import { pickBlockImages } from './pick-block-images.tsx';

const corners: Options<string> = [
  ['none', '无'],
  ['small', '小'],
  ['large', '大'],
];
const gaps: Options<number> = [
  [0, '0'],
  [4, '4px'],
  [8, '8px'],
];
const columns: Options<number> = [
  [2, '2 列'],
  [3, '3 列'],
  [4, '4 列'],
];

const Corners = ({ form }: BlockFormProps) => (
  <TextChoice form={form} label="圆角" name="corner" fallback="small" options={corners} />
);
const Columns = ({ form, name = 'columns' }: BlockFormProps & { name?: string }) => (
  <NumberChoice form={form} label="列数" name={name} fallback={3} options={columns} />
);
const Gaps = ({ form }: BlockFormProps) => (
  <NumberChoice form={form} label="间距" name="gap" fallback={4} options={gaps} />
);

function RowLayout({ form }: BlockFormProps) {
  return (
    <>
      <Columns form={form} />
      <TextChoice
        form={form}
        label="比例"
        name="ratio"
        fallback="1:1"
        value={form.text('ratio') === '3:4' ? '3:4' : '1:1'}
        options={[
          ['1:1', '1:1'],
          ['3:4', '3:4'],
        ]}
      />
      <Gaps form={form} />
      <TextChoice
        form={form}
        label="名称位置"
        name="caption_pos"
        fallback="below"
        options={[
          ['below', '图下方'],
          ['top', '图上·上'],
          ['middle', '图上·中'],
          ['bottom', '图上·下'],
        ]}
      />
    </>
  );
}

function GridLayout({ form }: BlockFormProps) {
  return (
    <>
      <Columns form={form} />
      <TextChoice
        form={form}
        label="比例"
        name="ratio"
        fallback="1:1"
        options={[
          ['1:1', '1:1'],
          ['3:4', '3:4'],
          ['original', '原图'],
        ]}
      />
      <Gaps form={form} />
    </>
  );
}

function SliderLayout({ form }: BlockFormProps) {
  return (
    <>
      <NumberChoice
        form={form}
        label="自动播放"
        name="autoplay"
        fallback={0}
        options={[
          [0, '关'],
          [3, '3 秒'],
          [5, '5 秒'],
        ]}
      />
      <SwitchField form={form} label="露出下一张" name="peek" />
      <SwitchField form={form} label="显示页码圆点" name="show_dots" isOnAtFirst />
    </>
  );
}

const ProductLayout = ({ form }: BlockFormProps) => (
  <NumberChoice
    form={form}
    label="每行几个"
    name="columns"
    fallback={2}
    options={[
      [1, '1 个'],
      [2, '2 个'],
      [3, '3 个'],
    ]}
  />
);

const kinds = {
  image_row3: { Layout: RowLayout, caption: '名称', limit: 20, unit: '格' },
  image_grid: { Layout: GridLayout, caption: '说明', limit: 180, unit: '张' },
  image_slider: { Layout: SliderLayout, caption: '标题', limit: 180, unit: '张' },
  product: { Layout: ProductLayout, caption: '商品名', limit: 180, unit: '张' },
};

/** Several pictures, each with its own words. */
export function PicturesForm({ form }: BlockFormProps) {
  const { Layout, caption, limit, unit } = kinds[form.type as keyof typeof kinds];
  const pictures = form.rows('images');
  const input = (place: number, row: JsonObject, key: string, name: string, hint: string, limit: number) => (
    <FormTextInput
      value={textOrEmpty(row[key])}
      onInput={(text) => form.setInRow('images', place, key, text)}
      hint={hint}
      label={hint}
      maxLength={limit}
      testId={`img-${place}-${name}`}
    />
  );
  return (
    <>
      <Slots form={form} pictures={pictures} />
      <Layout form={form} />
      <Corners form={form} />
      {pictures.map((row, place) => (
        <FieldSection key={place} label={`第 ${place + 1} ${unit}`}>
          <div class={css.cells}>
            {input(place, row, 'caption', 'caption', `${caption}（选填）`, limit)}
            {form.type === 'product' && input(place, row, 'price', 'price', '价格（选填）', 20)}
            {input(place, row, 'link_url', 'link', '链接（选填）', 1200)}
          </div>
        </FieldSection>
      ))}
    </>
  );
}

function Slots({ form, pictures }: BlockFormProps & { pictures: readonly JsonObject[] }) {
  const app = useAppScope();
  const isBusy = form.isSending.value;
  const add = async () => {
    const picked = await pickBlockImages(app, { most: form.freeSlots });
    if (picked && form.isShown) await form.addImages(picked);
  };
  return (
    <div class={css.slots}>
      {pictures.map((picture, place) => (
        <div key={place} class={css.slot} data-testid={`slot-${place}`}>
          {picture.kind === 'icon' ? (
            <PlatformIconTile
              platform={form.editor.data.value!.platformByCode(textOrEmpty(picture.platform))}
              size={40}
            />
          ) : (
            <MediaImageView link={form.picturePath(place)} width="100%" height="100%" />
          )}
          <Pressable
            class={css.remove!}
            label={`删除第 ${place + 1} 张`}
            testId={`slot-${place}-delete`}
            onTap={isBusy ? undefined : () => void form.deleteImage(place)}
          >
            <PathIcon commands={icons.close} size={14} />
          </Pressable>
        </div>
      ))}
      {form.freeSlots > 0 && (
        <Pressable class={css.addSlot!} testId="slot-add" onTap={isBusy ? undefined : () => void add()}>
          <PathIcon commands={icons.add} />
          添加图片
        </Pressable>
      )}
    </div>
  );
}

/** The one picture of a block, with the button that takes another one. */
function PicturePreview({ form, path }: BlockFormProps & { path: string }) {
  const app = useAppScope();
  const replace = async () => {
    const picked = await pickBlockImages(app, { isSingle: true });
    if (picked && form.isShown) await form.replaceImage(picked);
  };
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
        onTap={form.isSending.value ? undefined : () => void replace()}
      />
    </div>
  );
}

/** One picture, cut into parts that each lead somewhere. */
export function SplitImageForm({ form }: BlockFormProps) {
  const sideOf = (key: string, fallback: number) => jsonIntOrNull(form.config.value[key]) ?? fallback;
  const count = sideOf('cols', 3) * sideOf('rows', 1);
  const cells = form.rows('cells');
  const hasImage = asJsonMap(form.block.value.shown?.config).has_image === true;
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
  const scale = jsonDoubleOrNull(form.config.value.scale) ?? 1;
  const percent = Math.min(100, Math.max(40, Math.round(scale * 100)));
  return (
    <>
      <PicturePreview form={form} path={form.mediaPath} />
      <FieldSection label={`大小（等比例缩放） ${percent}%`}>
        <input
          type="range"
          class={css.slider}
          min={40}
          max={100}
          step={5}
          value={percent}
          aria-label="大小"
          data-testid="field-scale"
          onInput={(event) => form.setConfigValue('scale', event.currentTarget.valueAsNumber / 100)}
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
