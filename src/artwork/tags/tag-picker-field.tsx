import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import type { Tag } from '../../state/tag-catalogue.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { parseHexColorOrInk } from '../../ui/look/colours.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import { holdsChips, TagChipArea, type TagChipAreaProps } from './tag-chip-area.tsx';
import { TagFamilyName, TagLevel } from './tag-family.tsx';
import css from './tag-picker-field.module.css';
import { TagPickerState } from './tag-picker-state.ts';
import type { RequiredModes } from './tag-selection.ts';

type ChipProps = Omit<TagChipAreaProps, 'picker' | 'parentId' | 'colour'>;

interface SectionOptions {
  readonly modeOf?: RequiredModes;
  /** Stands at the end of that root's section. */
  readonly extraForRoot?: (root: Tag) => ComponentChildren;
}

interface TagPickerProps extends ChipProps, SectionOptions {
  /** Stands after the sections, and folds away with the last of them. */
  readonly trailing?: ComponentChildren;
}

/** Of a root's section, in pixels. The page keeps its length while they are drawn, and the place where it was scrolled. */
const usualHeight = 260;

/**
 * Chooses tags from the catalogue: a section for each root, and in it the levels that the choice has opened.
 * It only shows the owner's selection and reports the taps. Given the same functions each time, a tap
 * redraws its chip alone, however many there are.
 */
export function TagPickerField({ trailing, modeOf, extraForRoot, ...chips }: TagPickerProps) {
  const [picker] = useState(() => new TagPickerState());
  const { tree, selection } = chips;
  const folded = tree.roots.filter((root) => root.json.fold === true);
  const open = tree.roots.filter((root) => !folded.includes(root));
  // A root may hold dozens of tags.
  const drawn = useDrawingSteps(open.length + 1);
  const isComing = drawn <= open.length;
  const isExpanded = picker.isExpanded.value;
  const chosen = folded.filter(
    (root) => root.json.required === true || selection.hasSelectionUnder(tree, root.tagId),
  );
  const section = (root: Tag) => (
    <RootSection key={root.tagId} {...{ picker, root, chips, modeOf, extraForRoot }} />
  );
  return (
    <div>
      {open.slice(0, drawn).map(section)}
      {isComing && <div style={{ height: `${(open.length + 1 - drawn) * usualHeight}px` }} />}
      {folded.length > 0 && !isComing && (
        <Pressable class={css.fold!} testId="edit-fold-toggle" onTap={() => picker.toggleFold()}>
          <span>{isExpanded ? '收起' : `更多选项（${folded.length}）`}</span>
          {!isExpanded && chosen.length > 0 && <span class={css.chosen}>已选 {chosen.length}</span>}
          <span class={css.chevron}>
            <PathIcon commands={isExpanded ? icons.chevronUp : icons.chevronDown} size={18} />
          </span>
        </Pressable>
      )}
      {isExpanded && folded.map(section)}
      {(isExpanded || folded.length === 0) && !isComing && trailing}
    </div>
  );
}

interface RootSectionProps extends SectionOptions {
  readonly picker: TagPickerState;
  readonly root: Tag;
  readonly chips: ChipProps;
}

function RootSection({ picker, root, chips, modeOf, extraForRoot }: RootSectionProps) {
  const { tree, selection, policy } = chips;
  const { tagId } = root;
  const colour = parseHexColorOrInk(root.colorText);
  const levels = (selection.openPaths.value.get(tagId) ?? []).filter((id) => holdsChips(tree, id, policy));
  return (
    <section class={css.root} style={{ '--family': colour }} data-testid={`edit-root-${tagId}`}>
      <h3 class={css.heading}>
        <TagFamilyName name={root.displayName} />
        {selection.isMissing(tree, root, modeOf) && (
          <span class={css.required} data-testid={`edit-required-${tagId}`}>
            必选
          </span>
        )}
      </h3>
      <TagChipArea {...chips} picker={picker} parentId={tagId} colour={root.colorText} />
      {levels.map((id) => (
        <TagLevel key={id}>
          <TagChipArea {...chips} picker={picker} parentId={id} colour={root.colorText} />
        </TagLevel>
      ))}
      {extraForRoot?.(root)}
    </section>
  );
}
