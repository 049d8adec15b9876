/*
 * Shows the tag tree in a bottom sheet, one level at a time. The sheet keeps the walked path as a
 * list of ids, and the last id decides which tags are on offer. Tapping a tag with children makes
 * the list longer, tapping one without children ends the walk and hands the whole list to the
 * caller. The links above the choices cut the list back to an earlier level.
 */
import { signal } from '@preact/signals';
import { useState } from 'preact/hooks';
import type { Tag, TagTree } from '../../state/tag-catalogue.ts';
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import css from './character-picker.module.css';

/** Lets the user walk down the tags; gives the ids from the start of the path to the chosen one. */
export function showCharacterPicker(
  tree: TagTree,
  startPath: readonly number[],
): Promise<readonly number[] | undefined> {
  return showStyledBottomSheet<readonly number[]>((close) => (
    <CharacterPickerSheet tree={tree} startPath={startPath} onChoose={close} />
  ));
}

interface CharacterPickerProps {
  readonly tree: TagTree;
  readonly startPath: readonly number[];
  readonly onChoose: (path: readonly number[]) => void;
}

function CharacterPickerSheet({ tree, startPath, onChoose }: CharacterPickerProps) {
  // Made once when the sheet appears, so renders keep the user's place; a different `startPath`
  // later has no effect.
  const [path] = useState(() => signal(startPath));
  const ids = path.value;
  const choose = (tag: Tag) => {
    const chosen = [...ids, tag.tagId];
    // With the path [1], a tap on tag 7 makes [1, 7]. If 7 has children they are shown next,
    // otherwise [1, 7] is the result. So a tag that has children can't be chosen itself.
    if (tree.childrenOf(tag.tagId).length > 0) path.value = chosen;
    else onChoose(chosen);
  };
  return (
    <div class={css.picker} data-testid="bk-character-picker">
      <SheetTitle text="选择角色" />
      <div class={css.trail}>
        {ids.map((id, place) => (
          <TextLinkButton
            key={id}
            label={place === 0 ? '角色' : `/ ${tree.tagById(id)?.chineseName ?? ''}`}
            onTap={place === ids.length - 1 ? undefined : () => (path.value = ids.slice(0, place + 1))}
          />
        ))}
      </div>
      <div class={css.choices} key={ids.at(-1)}>
        {tree.childrenOf(ids.at(-1) ?? 0).map((tag) => (
          <button
            key={tag.tagId}
            type="button"
            class={css.choice}
            data-testid={`bk-character-${tag.tagId}`}
            onClick={() => choose(tag)}
          >
            {tag.chineseName}
            {tree.childrenOf(tag.tagId).length > 0 && <PathIcon commands={icons.chevronRight} size={14} />}
          </button>
        ))}
      </div>
      <NoticeBanner message="选不到时关掉这个窗口，直接在“角色”里手填。" />
    </div>
  );
}
