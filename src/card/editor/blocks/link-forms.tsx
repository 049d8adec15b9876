/*
 * Builds the form for a link to a platform account and the form for a wall of works. Both combine
 * settings of the block with data loaded for the whole editor: the platforms for the first, the
 * tags and collections for the second. Picking an entry stores its code or id in the block's
 * config, not the entry itself. On the wall, the chosen filter decides which list of entries is
 * offered below it.
 */
import { DropDownField, FieldSection } from '../../../ui/inputs/form-rows.tsx';
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../../values/json.ts';
import { PlatformPicker } from '../pickers/platform-picker.tsx';
import css from './block-forms.module.css';
import { type BlockFormProps, NumberChoice, TextChoice, TextField } from './fields.tsx';

/** The form for a link to the owner's account on another platform. */
export function LinkForm({ form }: BlockFormProps) {
  // The editor's data must be loaded before this form is drawn; the `!` doesn't check that.
  const data = form.editor.data.value!;
  // A block without a platform counts as `custom`, both in the picker and for the hint of the
  // title field.
  const code = form.text('platform') || 'custom';
  return (
    <>
      <FieldSection label="平台">
        <PlatformPicker
          platforms={data.platforms}
          value={code}
          onSelect={(chosen) => form.setConfigValue('platform', chosen, true)}
        />
      </FieldSection>
      <TextChoice
        form={form}
        label="显示方式"
        name="display_mode"
        fallback="card"
        options={[
          ['card', '卡片'],
          ['icon', '顶部图标'],
          ['compact', '紧凑行'],
          ['tile', '方块'],
        ]}
      />
      <TextField form={form} label="链接" name="url" limit={1200} hint="https://…" />
      <TextField
        form={form}
        label="账号 / UID（选填）"
        name="account"
        limit={160}
        hint="用于识别主页与 App 直达"
      />
      <TextField
        form={form}
        label="标题"
        name="label"
        limit={60}
        hint={textOrEmpty(data.platformByCode(code).label)}
      />
      <TextField form={form} label="说明（选填）" name="description" limit={140} />
      <TextChoice
        form={form}
        label="形状"
        name="border_shape"
        fallback="pill"
        options={[
          ['pill', '胶囊'],
          ['rounded', '圆角'],
          ['square', '方角'],
        ]}
      />
    </>
  );
}

interface WorksChoiceProps extends BlockFormProps {
  readonly label: string;
  /**
   * Used twice: as the key of the id within each entry, and as the setting that stores the chosen
   * id.
   */
  readonly name: 'tag_id' | 'queue_id';
  readonly entries: readonly JsonObject[];
  readonly textOf: (entry: JsonObject) => string;
}

function WorksChoice({ form, label, name, entries, textOf }: WorksChoiceProps) {
  // With no tags or collections to choose from, the label is left out as well.
  if (entries.length === 0) return null;
  // An entry whose id isn't an integer gets the id 0.
  const options = entries.map((entry) => [jsonIntOrNull(entry[name]) ?? 0, textOf(entry)] as const);
  const chosen = jsonIntOrNull(form.config.value[name]);
  // The saved id may be unset or no longer in the list. A blank option is then put in front and
  // selected, so that no entry looks chosen: with 7 saved and 3 and 5 on offer, the field shows
  // the blank. Selecting the blank saves nothing, and it disappears once a listed id is saved.
  const isKnown = options.some(([id]) => id === chosen);
  return (
    <FieldSection label={label}>
      <DropDownField
        options={isKnown ? options : [[undefined, ''] as const, ...options]}
        value={isKnown ? chosen : undefined}
        onSelect={(id) => id !== undefined && form.setConfigValue(name, id, true)}
        testId={`field-${name}`}
      />
    </FieldSection>
  );
}

/** Which of the owner's public works the card shows. */
export function WorksWallForm({ form }: BlockFormProps) {
  // Unlike LinkForm, this form copes with data that isn't loaded: the filters are then simply
  // missing.
  const { tags, queues } = asJsonMap(form.editor.data.value?.json.works_filters);
  const asked = form.text('filter');
  // An unfamiliar filter counts as `all`. The same value marks the option and decides on the list
  // below, so the two can't disagree. Changing the filter leaves a saved tag or collection id in
  // place.
  const filter = asked === 'tag' || asked === 'queue' ? asked : 'all';
  return (
    <>
      <NumberChoice
        form={form}
        label="行数（每行 4 张）"
        name="rows"
        fallback={2}
        options={[
          [1, '1 行'],
          [2, '2 行'],
          [3, '3 行'],
        ]}
      />
      <TextChoice
        form={form}
        label="显示"
        name="filter"
        fallback="all"
        value={filter}
        options={[
          ['all', '最近作品'],
          ['tag', '按 Tag'],
          ['queue', '按作品集'],
        ]}
      />
      {filter === 'tag' && (
        <WorksChoice
          form={form}
          label="Tag"
          name="tag_id"
          entries={asJsonMapList(tags)}
          textOf={({ name, count }) => `${textOrEmpty(name)}（${textOrEmpty(count)}）`}
        />
      )}
      {filter === 'queue' && (
        <WorksChoice
          form={form}
          label="作品集"
          name="queue_id"
          entries={asJsonMapList(queues)}
          textOf={({ name }) => textOrEmpty(name)}
        />
      )}
      <p class={css.status}>只显示公开的作品；私有、审核中、已下架的作品不显示。</p>
    </>
  );
}
