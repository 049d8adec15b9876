/*
 * Builds the form for blocks with several pictures: a row, a grid, a slider or products. The
 * block's type selects a table entry with the layout settings to draw and the wording and limit of
 * the captions. The pictures come from `images` in the form state and are drawn twice, as slots
 * for adding and deleting and as groups of text inputs. Both go by the place in that list, so they
 * have to use the same order.
 */
import { useAppScope } from '../../../app-scope.ts';
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import type { Options } from '../../../ui/inputs/choices.tsx';
import { FieldSection } from '../../../ui/inputs/form-rows.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { Spinner } from '../../../ui/look/spinner.tsx';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { type JsonObject, textOrEmpty } from '../../../values/json.ts';
import { PlatformIconTile } from '../pickers/platform-picker.tsx';
import css from './block-forms.module.css';
import { type BlockFormProps, NumberChoice, SwitchField, TextChoice } from './fields.tsx';
import { Columns, Corners } from './image-choices.tsx';
import { pickBlockImages } from './pick-block-images.tsx';

const gaps: Options<number> = [
  [0, '0'],
  [4, '4px'],
  [8, '8px'],
];
/**
 * A gap of 0 is a choice of its own and differs from an unset one, which shows as 4px.
 */
const Gaps = ({ form }: BlockFormProps) => (
  <NumberChoice form={form} label="间距" name="gap" fallback={4} options={gaps} />
);

/**
 * This layout has no `original` ratio. Whatever is saved, other than 3:4, is therefore shown as
 * 1:1; otherwise a block with `original` would have no option marked. The saved text changes when
 * the user chooses.
 */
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

/**
 * Autoplay is stored as a number, with 0 for off. The dots count as on until they are switched
 * off, the peek as off until it is switched on.
 */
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

/**
 * Stores under the same `columns` key as the shared choice, but offers 1 to 3 and starts from 2.
 */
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

/**
 * The keys are block types. A new type that uses this form needs an entry here.
 */
const kinds = {
  image_row3: { Layout: RowLayout, caption: '名称', limit: 20, unit: '格' },
  image_grid: { Layout: GridLayout, caption: '说明', limit: 180, unit: '张' },
  image_slider: { Layout: SliderLayout, caption: '标题', limit: 180, unit: '张' },
  product: { Layout: ProductLayout, caption: '商品名', limit: 180, unit: '张' },
};

/** Several pictures, each with its own words. */
export function PicturesForm({ form }: BlockFormProps) {
  // The cast hides the case of a type without an entry, where this line would throw. The form must
  // be used for the four types above alone.
  const { Layout, caption, limit, unit } = kinds[form.type as keyof typeof kinds];
  const pictures = form.rows('images');
  // `key` is the name in the config and `name` the ending of the test id; they differ for links,
  // `link_url` and `link`. The inner `limit` hides the outer one, so prices and links can have
  // their own.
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
        <FieldSection key={textOrEmpty(row.id) || place} label={`第 ${place + 1} ${unit}`}>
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

/**
 * The pictures themselves, with a button on each to delete it and one at the end to add more. The
 * end button is there while the form has free slots.
 */
function Slots({ form, pictures }: BlockFormProps & { pictures: readonly JsonObject[] }) {
  const app = useAppScope();
  // While something is being sent, deleting is off and the add button shows a spinner. Places
  // could otherwise shift under a running request.
  const isBusy = form.isSending.value;
  const add = async () => {
    // The room is read at the moment of the tap and caps the pick: with 2 free slots, five chosen
    // files become two, and the other three are counted as left out.
    const picked = await pickBlockImages(app, { most: form.freeSlots });
    // The form may have been closed during the pick, in which case the pictures are dropped.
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
        <Pressable class={css.addSlot!} testId="slot-add" busy={isBusy} onTap={() => void add()}>
          {isBusy ? <Spinner size={24} stroke={2} /> : <PathIcon commands={icons.add} />}
          添加图片
        </Pressable>
      )}
    </div>
  );
}
