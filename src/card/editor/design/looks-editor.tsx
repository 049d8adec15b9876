/*
 * Draws the sheet for a card's look from one LooksEditorState, which every section below the
 * header receives. The sections read its values while rendering and hand taps and slider moves
 * back to its methods; none of them keeps a copy of its own. Nothing is drawn until the editor has
 * the card's data, while the layout tiles also wait for a reply of their own, so the other
 * sections can be used before it arrives. Looks held as a draft bring up a bar at the end, from
 * which they are saved or reverted.
 */
import { useAppScope } from '../../../app-scope.ts';
import { useLoadedState } from '../../../state/use-screen-state.ts';
import { ActionPillButton, TextLinkButton } from '../../../ui/inputs/buttons.tsx';
import { OptionTile } from '../../../ui/inputs/option-tile.tsx';
import { Slider } from '../../../ui/inputs/slider.tsx';
import { ToggleSwitch } from '../../../ui/inputs/switches.tsx';
import { InlineMessageBox } from '../../../ui/layers/messages.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { Spinner } from '../../../ui/look/spinner.tsx';
import { MemberBadge } from '../../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../../ui/pages/load-failures.tsx';
import { SectionHeading } from '../../../ui/pages/page-frames.tsx';
import { asJsonMapList, textOrEmpty } from '../../../values/json.ts';
import { CardLayoutArt } from '../../layouts/card-layout-art.tsx';
import type { CardEditorState } from '../card-editor-state.ts';
import { SheetScroller } from '../sheets/editor-sheet.tsx';
import { BackgroundSection } from './background-section.tsx';
import { FontRows } from './font-rows.tsx';
import { IntroSection } from './intro-section.tsx';
import css from './looks-editor.module.css';
import { LooksEditorState } from './looks-editor-state.ts';

interface LooksEditorProps {
  readonly state: CardEditorState;
}

/** The sheet for the card's look. */
export function LooksEditor({ state: editor }: LooksEditorProps) {
  const app = useAppScope();
  // The hook gets a function and not an instance, since a plain `new` here would build another
  // state with each render.
  const state = useLoadedState(() => new LooksEditorState(editor, app));
  const data = editor.data.value;
  // This stands after the hooks, because they must run in the same order in every render.
  // ButtonPresets relies on it too: it reads the editor's data without a check of its own.
  if (!data) return null;
  return (
    <>
      <SheetHeader
        title="设计"
        // A film takes long to upload.
        trailing={state.busy.value && <Spinner size={20} stroke={2} label="正在上传" late />}
      />
      <SheetScroller testId="design-form">
        <SectionHeading title="版式" />
        <Layouts state={state} />
        <SectionHeading title="背景" />
        <BackgroundSection state={state} />
        <SectionHeading title="按钮样式" />
        <ButtonPresets state={state} />
        <SectionHeading title="默认字体" />
        <FontRows state={state} />
        <SectionHeading title="开场动画" />
        <IntroSection state={state} />
        <SectionHeading title="卡片通透度" />
        <Opacity state={state} />
        <Brand state={state} />
        {state.draft.hasMemberLooks.value && <DraftBar state={state} />}
        {state.looks.value.member_expired === true && (
          <InlineMessageBox neutral message="会员已到期：会员外观的设置保留，公开页已回到免费外观。" />
        )}
      </SheetScroller>
    </>
  );
}

/**
 * Sections take the whole state and not single values, so each one reads what it needs and calls
 * the state's methods without callbacks passed down from the sheet.
 */
export interface LooksSectionProps {
  readonly state: LooksEditorState;
}

/**
 * Shows one of three things: the tiles once there is a reply, the error with a retry, or a spinner
 * as long as there is neither.
 */
function Layouts({ state }: LooksSectionProps) {
  const options = state.reply.value;
  if (!options) {
    // The error counts only while there is no reply. Tiles that are already there stay, even if an
    // error is set beside them.
    const error = state.loadError.value;
    if (!error) return <Spinner size={20} stroke={2} />;
    return <LoadErrorView message={error} onRetry={() => void state.load()} />;
  }
  return (
    <div class={css.layouts}>
      {options.layouts.map(({ key, label, member }) => {
        // Converted once, so that the comparison with the chosen layout, the art, the test id and
        // the tap all use the same text.
        const layout = textOrEmpty(key);
        return (
          <OptionTile
            key={layout}
            label={textOrEmpty(label)}
            isForMembers={member === true}
            isSelected={layout === state.layout.value}
            preview={<CardLayoutArt layout={layout} />}
            aspect={0.8}
            testId={`layout-${layout}`}
            onTap={() => state.chooseLayout(layout)}
          />
        );
      })}
    </div>
  );
}

function ButtonPresets({ state }: LooksSectionProps) {
  // Both sides of the comparison pass through textOrEmpty, so a missing preset is compared as text
  // and matches no tile that has a code.
  const chosen = textOrEmpty(state.pageStyle.value.button_preset);
  // The change names just `button_preset` inside `page_style` and sends `code` as the service gave
  // it, not the converted text. A tile is marked for members only if `member` is exactly true; the
  // mark doesn't keep this code from applying it.
  return (
    <div class={css.tiles}>
      {asJsonMapList(state.editor.data.value!.json.button_presets).map(({ code, label, member }) => (
        <OptionTile
          key={textOrEmpty(code)}
          label={textOrEmpty(label)}
          isForMembers={member === true}
          isSelected={textOrEmpty(code) === chosen}
          width={64}
          aspect={1.2}
          testId={`preset-${textOrEmpty(code)}`}
          onTap={() => void state.applyLooksChange({ page_style: { button_preset: code } })}
        />
      ))}
    </div>
  );
}

function Opacity({ state }: LooksSectionProps) {
  // A fraction from 0.55 to 1, shown as a percentage. Rounding is needed because 0.57 * 100 gives
  // 56.99999999999999, which has to read 57%.
  const value = state.opacity.value;
  // The two callbacks have to stay apart: onInput leads to dragOpacity and onChange to
  // saveOpacity, so a move in progress is not handled as a value to save.
  return (
    <div class={css.opacity}>
      <Slider
        label="卡片通透度"
        min={0.55}
        max={1}
        step={0.01}
        value={value}
        valueText={`${Math.round(value * 100)}%`}
        testId="design-opacity"
        onInput={(opacity) => state.dragOpacity(opacity)}
        onChange={(opacity) => state.saveOpacity(opacity)}
      />
      <output class={css.percent}>{Math.round(value * 100)}%</output>
    </div>
  );
}

function Brand({ state }: LooksSectionProps) {
  const { show_brand } = state.looks.value;
  // The switch is off only for false or 0. A missing value or null leaves it on, so a card that
  // never set this shows the mark as on. A change is sent as a boolean, also where a number was
  // stored.
  return (
    <div class={css.brand}>
      <span class={css.brandLabel}>显示 Tavlo 标识</span>
      <MemberBadge />
      <ToggleSwitch
        value={show_brand !== false && show_brand !== 0}
        onChange={(isOn) => void state.applyLooksChange({ show_brand: isOn })}
        label="显示 Tavlo 标识"
        testId="design-brand"
      />
    </div>
  );
}

/**
 * Neither button hides the bar. It goes when `hasMemberLooks` turns false, which the sheet reads.
 */
function DraftBar({ state }: LooksSectionProps) {
  return (
    <div class={css.draft} data-testid="looks-draft-bar">
      <span class={css.draftText}>会员外观 · 预览中，未保存</span>
      <TextLinkButton label="还原" testId="looks-draft-revert" onTap={() => state.revertDraft()} />
      <ActionPillButton
        label="保存"
        compact
        primary
        testId="looks-draft-save"
        onTap={() => void state.saveDraft()}
      />
    </div>
  );
}
