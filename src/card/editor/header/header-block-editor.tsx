/*
 * Draws the form for the card's header: headline, short text, tags, alignment and the avatar's
 * shape and size. Fields show the header part's form values and queue each edit on the editor at
 * once, so there is no save button and no local copy to keep in step. Tags differ: they have a
 * state of their own, because a tag is typed first and added later.
 */
import { useAppScope } from '../../../app-scope.ts';
import { useScreenState } from '../../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { FieldSection, LabelledSegmentedField } from '../../../ui/inputs/form-rows.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { asJsonMap, textOrEmpty } from '../../../values/json.ts';
import type { CardEditorState } from '../card-editor-state.ts';
import { SheetScroller } from '../sheets/editor-sheet.tsx';
import css from './header-block-editor.module.css';
import { HeaderTagsState, longestTag } from './header-tags-state.ts';

interface HeaderBlockEditorProps {
  /**
   * Called only by the button for platform icons; the profile button opens a route instead and
   * doesn't call it.
   */
  readonly state: CardEditorState;
  /** Gives where the user wants to go next. */
  readonly close: (next: 'socials') => void;
}

/** The sheet for what stands in the card's head beside name and picture. */
export function HeaderBlockEditor({ state, close }: HeaderBlockEditorProps) {
  const app = useAppScope();
  const { headline, bio, align, avatar } = state.saves.part('header').inForm.value;
  // A missing avatar setting must still give an object here, because `shape` and `size` are read
  // from it below.
  const look = asJsonMap(avatar);
  // The avatar is queued as one value, so the present settings are spread in first. With a square
  // shape and size "l", choosing "s" queues the square shape with "s"; without the spread the
  // shape would be left out.
  const setLook = (change: object) => state.queueHeaderChange({ avatar: { ...look, ...change } });
  // The choices fall back to "center", "circle" and "m" when nothing is stored. These are for
  // display: they are not queued until the user picks something.
  return (
    <>
      <SheetHeader title="头部" />
      <SheetScroller>
        <FieldSection label="一句话身份">
          <FormTextInput
            value={textOrEmpty(headline)}
            onInput={(text) => state.queueHeaderChange({ headline: text })}
            hint="如：Coser · 摄影 · 后期"
            maxLength={30}
            testId="field-headline"
          />
        </FieldSection>
        <FieldSection label="简介">
          <FormTextInput
            value={textOrEmpty(bio)}
            onInput={(text) => state.queueHeaderChange({ bio: text })}
            maxLength={360}
            lines={3}
            testId="field-bio"
          />
        </FieldSection>
        <FieldSection label="身份小标签（最多 5 个）">
          <Tags state={state} />
        </FieldSection>
        <LabelledSegmentedField
          label="对齐"
          keyPrefix="h-align"
          options={[
            ['center', '居中'],
            ['left', '左对齐'],
          ]}
          value={textOrEmpty(align) || 'center'}
          onSelect={(value) => state.queueHeaderChange({ align: value })}
        />
        <LabelledSegmentedField
          label="头像形状"
          keyPrefix="h-shape"
          options={[
            ['circle', '圆形'],
            ['rounded', '圆角'],
            ['square', '方形'],
          ]}
          value={textOrEmpty(look.shape) || 'circle'}
          onSelect={(shape) => setLook({ shape })}
        />
        <LabelledSegmentedField
          label="头像大小"
          keyPrefix="h-size"
          options={[
            ['s', '小'],
            ['m', '中'],
            ['l', '大'],
          ]}
          value={textOrEmpty(look.size) || 'm'}
          onSelect={(size) => setLook({ size })}
        />
        <div class={css.ways}>
          <ChipWrap>
            <ActionPillButton
              label="平台图标"
              icon={icons.grid}
              compact
              testId="open-socials"
              onTap={() => close('socials')}
            />
            <ActionPillButton
              label="改昵称 / 头像"
              compact
              testId="open-profile"
              onTap={() => app.openRoute('/settings?section=profile')}
            />
          </ChipWrap>
        </div>
      </SheetScroller>
    </>
  );
}

function Tags({ state }: { state: CardEditorState }) {
  // Text typed but not yet added lives in this state, which also adds it on closing. It therefore
  // has to outlast single renders.
  const form = useScreenState(() => new HeaderTagsState(state));
  const tags = form.tags.value;
  // Items are keyed by place, so equal texts in a stored list can't clash as keys; removing one
  // takes out all tags with that text. The input gets the `typed` signal itself and not its value,
  // since it writes there directly. Enter and the button share `add`, which leaves the text in the
  // field if the tag is already present. At five tags the input disappears until one is removed.
  return (
    <>
      {tags.length > 0 && (
        <ul class={css.tags}>
          {tags.map((tag, place) => (
            <li key={place} class={css.tag} data-testid={`tag-${tag}`}>
              {tag}
              <button
                type="button"
                class={css.remove}
                aria-label={`删除 ${tag}`}
                onClick={() => form.remove(tag)}
              >
                <PathIcon commands={icons.close} size={14} />
              </button>
            </li>
          ))}
        </ul>
      )}
      {form.hasRoom.value && (
        <div class={css.newTag}>
          <FormTextInput
            value={form.typed}
            onSubmit={() => form.add()}
            hint="如：原神"
            maxLength={longestTag}
            testId="field-tag"
          />
          <ActionPillButton label="添加" compact testId="tag-add" onTap={() => form.add()} />
        </div>
      )}
    </>
  );
}
