/*
 * Draws the page on which price presets are listed, imported, edited and deleted. One
 * `PresetEditorState` serves the whole page: the list shows its reply, the cards and the import
 * button call it, and the form card works on the form it holds. Editing opens a preset from the
 * list in that form and scrolls there; saving goes back through the state.
 */
import { Fragment } from 'preact';
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { FieldGroup, FieldPair } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput, type TextInputProps } from '../../ui/inputs/text-inputs.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow, SectionHeading } from '../../ui/pages/page-frames.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { peopleLabels } from '../common/ledger-codes.ts';
import { BookingsNoticeStrip } from '../common/notice-strip.tsx';
import { PresetEditorState } from './preset-editor-state.ts';
import type { PresetForm } from './preset-form.ts';
import css from './presets-page.module.css';
import { describePreset, type PresetFields, type PricePreset } from './price-preset.ts';

/** The photographer's packages with their prices. */
export function PricePresetsPage() {
  const app = useAppScope();
  const state = useFollowingState(() => new PresetEditorState(app));
  const form = useRef<HTMLDivElement>(null);
  // Undefined until a reply has come. An empty list is a reply too, so the two look different
  // below: the load view with its retry, or the line that there are no presets yet.
  const presets = state.reply.value;
  // The scroll waits for `loadPreset`, so that it aims at the form as filled. `?.` covers a page
  // that has been left by the time the frame comes.
  const edit = async (preset: PricePreset) => {
    await state.loadPreset(preset);
    // After the form is drawn: the opened preset adds a line to it.
    requestAnimationFrame(() => form.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }));
  };
  // The form stands outside the arriving part, so it is drawn whether or not the list could be
  // loaded.
  return (
    <MiniAppPageBody testId="bk-prices" onRefresh={() => state.load()}>
      <PageTitleRow title="价位设置" trailing={<ImportButton state={state} />} />
      <BookingsNoticeStrip />
      <SectionHeading title="我的预设" />
      <ArrivingContent>
        {!presets && <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />}
        {presets?.length === 0 && <p class={css.none}>还没有价位预设。</p>}
        <div class={css.list}>
          {presets?.map((preset) => (
            <PresetCard key={preset.id} preset={preset} state={state} onEdit={() => void edit(preset)} />
          ))}
        </div>
      </ArrivingContent>
      <NoticeBanner message="导入只读取你卡片里的价目表，不会改动卡片。" />
      <div ref={form} class={css.form}>
        <FormCard form={state.form} onSave={() => void state.save()} />
      </div>
    </MiniAppPageBody>
  );
}

/**
 * Without `onTap` a tap does nothing, so no second import starts from here while the state is
 * busy.
 */
function ImportButton({ state }: { state: PresetEditorState }) {
  return (
    <ActionPillButton
      label="从我的卡片价目表导入"
      compact
      onTap={state.busy.value ? undefined : () => void state.importFromCard()}
      testId="bk-import-card"
    />
  );
}

/**
 * `onEdit` comes from the page, which owns the element to scroll to; deleting needs just the
 * state.
 */
interface PresetCardProps {
  readonly preset: PricePreset;
  readonly state: PresetEditorState;
  readonly onEdit: () => void;
}

function PresetCard({ preset, state, onEdit }: PresetCardProps) {
  // The preset is deleted only after a yes; any other end of the dialog changes nothing.
  const remove = async () => {
    const isMeant = await showConfirmDialog({
      message: `删除预设“${preset.name}”？`,
      confirmLabel: '删除',
      danger: true,
    });
    if (isMeant) await state.deletePreset(preset);
  };
  return (
    <CardBox testId={`bk-preset-${preset.id}`}>
      <h3 class={css.name}>{preset.name}</h3>
      <Summary parts={describePreset(preset)} />
      <ChipWrap>
        <ActionPillButton label="编辑" compact onTap={onEdit} />
        <ActionPillButton
          label="删除"
          danger
          compact
          onTap={state.busy.value ? undefined : () => void remove()}
        />
      </ChipWrap>
    </CardBox>
  );
}

/** On a narrow screen the line breaks between the parts, not within them. */
function Summary({ parts }: { parts: readonly string[] }) {
  // Each part but the last keeps its dot inside its own span, and the space stands outside. A line
  // can so break after “4 张 ·”, and no line begins with a dot. The texts are also the keys, so the
  // parts of one summary must differ from each other.
  return (
    <p class={css.summary}>
      {parts.map((part, place) => (
        <Fragment key={part}>
          <span class={css.part}>{place < parts.length - 1 ? `${part} ·` : part}</span>{' '}
        </Fragment>
      ))}
    </p>
  );
}

/**
 * Follows the form's own `busy`, unlike the import and delete buttons, which look at the state's.
 * Clearing goes straight to the form, saving through the page's state.
 */
function FormCard({ form, onSave }: { form: PresetForm; onSave: () => void }) {
  const { people } = form.fields.value;
  const busy = form.busy.value;
  useChangeUnderFinger(busy);
  // An undefined `editedId` means that the form holds a new preset, not an opened one.
  return (
    <CardBox testId="bk-preset-form">
      <h2 class={css.formTitle}>{form.editedId.value === undefined ? '新增预设' : '编辑预设'}</h2>
      {/* While saving nothing can be typed: the form is cleared afterwards. */}
      <div inert={busy}>
        <FieldGroup label="名称">
          <PresetInput form={form} field="name" hint="例如：单人 4 张" maxLength={80} />
        </FieldGroup>
        <FieldGroup label="人数">
          <ChoiceChipGroup
            options={peopleLabels}
            value={people}
            onSelect={(chosen) => form.change('people', chosen)}
            keyPrefix="bk-preset-people"
          />
        </FieldGroup>
        <FieldPair>
          <FieldGroup label="张数">
            <PresetInput form={form} field="photoCount" keyboard="whole" maxLength={6} />
          </FieldGroup>
          <FieldGroup label="价格（元）">
            <PresetInput form={form} field="price" keyboard="decimal" />
          </FieldGroup>
        </FieldPair>
        <FieldPair>
          <FieldGroup label="定金比例（%）" help={<DepositPreview form={form} />}>
            <PresetInput form={form} field="depositRatio" keyboard="whole" maxLength={6} />
          </FieldGroup>
          <FieldGroup label="交片天数">
            <PresetInput form={form} field="deliverDays" keyboard="whole" maxLength={6} />
          </FieldGroup>
        </FieldPair>
      </div>
      <div class={css.error}>
        <InlineMessageBox message={form.errorText.value} />
      </div>
      <ChipWrap>
        <ActionPillButton label="清空" compact onTap={busy ? undefined : () => form.clear()} />
        <ActionPillButton
          label="保存预设"
          primary
          compact
          busy={busy}
          onTap={onSave}
          testId="bk-preset-save"
        />
      </ChipWrap>
    </CardBox>
  );
}

/**
 * `people` is a number and is picked from chips. The other fields are texts, which `PresetInput`
 * can hand to a text input as they are.
 */
type TextFields = Exclude<keyof PresetFields, 'people'>;

function PresetInput({
  form,
  field,
  ...input
}: Omit<TextInputProps, 'value'> & { form: PresetForm; field: TextFields }) {
  // The spread comes first, so `value`, `faulty` and `onInput` from the form win over anything
  // passed under those names.
  return (
    <AppTextInput
      {...input}
      value={form.fields.value[field]}
      faulty={form.isFaulty(field)}
      onInput={(text) => form.change(field, text)}
    />
  );
}

/**
 * An empty preview, as with no price typed, draws nothing instead of an empty span.
 */
function DepositPreview({ form }: { form: PresetForm }) {
  const text = form.depositPreview.value;
  return text ? <span class={css.preview}>{text}</span> : null;
}
