/*
 * Builds the sheet for the card's settings, with its address and a way to the version history.
 * Changes leave by two routes: visibility and the brand mark are sent at once through `runAction`,
 * while the two share texts are queued at every input through `queueShareChange`. The sheet keeps
 * no values of its own. It draws what the editor state holds, so a control moves only when that
 * state does.
 */
import { useAppScope } from '../../../app-scope.ts';
import { ActionPillButton } from '../../../ui/inputs/buttons.tsx';
import { SegmentedChoice } from '../../../ui/inputs/choices.tsx';
import { FieldSection } from '../../../ui/inputs/form-rows.tsx';
import { ToggleSwitch } from '../../../ui/inputs/switches.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { copyTextWithSnack } from '../../../ui/layers/messages.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { MemberBadge } from '../../../ui/pages/cards.tsx';
import { type JsonObject, textOrEmpty } from '../../../values/json.ts';
import type { CardEditorState } from '../card-editor-state.ts';
import { SheetScroller, showAppBottomSheet } from '../sheets/editor-sheet.tsx';
import css from './card-settings-sheet.module.css';
import { VersionHistorySheet } from './version-history-sheet.tsx';

/**
 * The keys are the values stored as `visibility`, and their order is that of the choices. `public`
 * has to stay, because its note stands in for values that aren't listed here.
 */
const visibilities = new Map([
  ['public', { label: '公开', note: '所有人都能看到你的卡片。' }],
  ['unlisted', { label: '不进搜索与推荐', note: '有链接的人能看到，不出现在搜索与推荐里。' }],
  ['paused', { label: '暂停', note: '别人打开只看到“暂未公开”，你自己照常能看和编辑。' }],
]);

/** The sheet for what is neither look nor content: who sees the card, and what its link says. */
export function CardSettingsSheet({ state }: { state: CardEditorState }) {
  const data = state.data.value;
  if (!data) return null;
  // Sends only the changed field, so that saving one setting can't overwrite another with an old
  // value. Nobody waits for the result here, hence `void`.
  const save = (changes: JsonObject) =>
    void state.runAction(async (api) => void (await api.savePage(changes)));
  // A page without a visibility counts as public. A value that the map lacks is still passed on as
  // it is and matches no choice; only its note falls back to the public one.
  const visibility = textOrEmpty(data.page.visibility) || 'public';
  // The mark counts as shown unless this is exactly `false` or 0, so a missing value means on.
  // Testing it for truth instead would turn the switch off for cards that never had the setting.
  const { show_brand } = data.looks;
  const { title, description } = state.saves.part('share').inForm.value;
  return (
    <>
      <SheetHeader title="卡片设置" />
      <SheetScroller>
        <button
          type="button"
          class={css.versions}
          data-testid="settings-versions"
          onClick={() => void showAppBottomSheet(() => <VersionHistorySheet editor={state} />)}
        >
          <span>
            版本历史
            <small class={css.note}>预览或恢复以前保存的卡片</small>
          </span>
          <PathIcon commands={icons.chevronRight} size={18} />
        </button>
        <FieldSection label="公开状态">
          <SegmentedChoice
            options={[...visibilities].map(([value, { label }]) => [value, label] as const)}
            value={visibility}
            onSelect={(value) => save({ visibility: value })}
            look="compact"
            keyPrefix="visibility"
          />
          <p class={css.note}>{(visibilities.get(visibility) ?? visibilities.get('public')!).note}</p>
        </FieldSection>
        <CardAddress state={state} />
        <div class={css.brand}>
          <span class={css.brandLabel}>显示 Tavlo 标识</span>
          <MemberBadge />
          <ToggleSwitch
            value={show_brand !== false && show_brand !== 0}
            onChange={(isOn) => save({ show_brand: isOn })}
            label="显示 Tavlo 标识"
            testId="settings-brand"
          />
        </div>
        <FieldSection label="分享卡片的标题">
          <FormTextInput
            value={textOrEmpty(title)}
            onInput={(text) => state.queueShareChange({ title: text })}
            hint="默认：昵称 · Tavlo"
            maxLength={60}
            testId="settings-share-title"
          />
        </FieldSection>
        <FieldSection label="分享卡片的描述">
          <FormTextInput
            value={textOrEmpty(description)}
            onInput={(text) => state.queueShareChange({ description: text })}
            hint="默认：一句话身份"
            maxLength={140}
            testId="settings-share-desc"
          />
        </FieldSection>
        <p class={css.members}>
          <MemberBadge />
          自定义分享标题 / 描述是会员项
        </p>
      </SheetScroller>
    </>
  );
}

/**
 * The card's address with a button to copy it, or nothing while the card has no link. The short
 * link comes first; `||` rather than `??` lets an empty one fall back to the full link too.
 */
function CardAddress({ state }: { state: CardEditorState }) {
  const app = useAppScope();
  const card = state.card.value;
  const link = card?.shortUrl || card?.cardUrl;
  if (!link) return null;
  // The one source for both uses: the screen shows it without the scheme in front, but the whole
  // address is copied, so that it works wherever it is pasted.
  const address = app.api.hosts.canonicalSiteUrl(link);
  return (
    <FieldSection label="卡片地址">
      <div class={css.address}>
        <span class={css.url} data-testid="settings-url">
          {address.replace(/^https?:\/\//, '')}
        </span>
        <ActionPillButton
          label="复制"
          compact
          testId="settings-copy"
          onTap={() => void copyTextWithSnack(app.deps.clipboard, address, '链接已复制')}
        />
      </div>
    </FieldSection>
  );
}
