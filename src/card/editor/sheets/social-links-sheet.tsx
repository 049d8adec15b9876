/*
 * Lists the card's social blocks as rows that open one for editing, with a button below them to
 * add another. The sheet holds no state of its own: it draws from the editor's state and passes
 * taps to the callbacks, so whoever opens it decides what opening and adding do.
 */
import type { ReadonlySignal } from '@preact/signals';
import { ActionPillButton, Pressable } from '../../../ui/inputs/buttons.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { textOrEmpty } from '../../../values/json.ts';
import type { CardEditorState } from '../card-editor-state.ts';
import { PlatformIconTile } from '../pickers/platform-picker.tsx';
import { SheetScroller } from './editor-sheet.tsx';
import css from './social-links-sheet.module.css';

interface SocialLinksSheetProps {
  readonly state: CardEditorState;
  readonly isAdding: ReadonlySignal<boolean>;
  readonly onOpen: (blockId: number) => void;
  readonly onAdd: () => void;
}

/** The list of the round platform icons under the name. */
export function SocialLinksSheet({ state, isAdding, onOpen, onAdd }: SocialLinksSheetProps) {
  // Without loaded data there is nothing to list, so the sheet stays empty.
  const data = state.data.value;
  if (!data) return null;
  return (
    <>
      <SheetHeader title="平台图标" />
      <SheetScroller>
        <p class={css.note}>显示在名字下方的一排小图标，点开就是对应平台的主页。</p>
        {data.socialBlocks.map(({ id }) => {
          // The settings are looked up by id in the editor's state. A block not found there gives
          // an empty object, and its row is still drawn.
          const { platform: code, account, url } = state.blockById(id)?.config ?? {};
          // The label is read below without a check, so this lookup has to return an object for an
          // unknown code too.
          const platform = data.platformByCode(textOrEmpty(code));
          // The second line shows the account, or the address where no account is filled in.
          return (
            <Pressable key={id} class={css.link!} testId={`social-${id}`} onTap={() => onOpen(id)}>
              <PlatformIconTile platform={platform} size={40} />
              <span class={css.texts}>
                <span class={css.name}>{textOrEmpty(platform.label)}</span>
                <span class={css.account}>{textOrEmpty(account) || textOrEmpty(url)}</span>
              </span>
              <PathIcon commands={icons.chevronRight} size={18} />
            </Pressable>
          );
        })}
        <div class={css.add}>
          <ActionPillButton
            label="添加平台图标"
            icon={icons.add}
            busy={isAdding.value}
            fillWidth
            testId="social-add"
            onTap={onAdd}
          />
        </div>
      </SheetScroller>
    </>
  );
}
