import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import type { Tag, TagTree } from '../../state/tag-catalogue.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { parseHexColorOrInk } from '../../ui/look/colours.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import { holdsChips, portion, TagChipArea, type TagChipAreaProps } from './tag-chip-area.tsx';
import { TagFamilyName, TagLevel } from './tag-family.tsx';
import css from './tag-picker-field.module.css';
import { TagPickerState } from './tag-picker-state.ts';
import type { RequiredModes } from './tag-selection.ts';

type ChipProps = Omit<TagChipAreaProps, 'picker' | 'parentId' | 'colour' | 'most'>;

interface SectionOptions {
  readonly modeOf?: RequiredModes;
  /** Stands at the end of that root's section. */
  readonly extraForRoot?: (root: Tag) => ComponentChildren;
}

interface TagPickerProps extends ChipProps, SectionOptions {
  /** Stands after the sections, and folds away with the last of them. */
  readonly trailing?: ComponentChildren;
}

/**
 * The usual height of a root's section, in pixels. It keeps room for sections still to be drawn, so that the
 * page stays where it was scrolled.
 */
const usualHeight = 260;
/** So many tags are drawn in one step. */
const tagsAtOnce = 6;

/** In how many steps the section of a root is drawn. */
const partsOf = (tree: TagTree, { tagId }: Tag) =>
  Math.max(1, Math.ceil(Math.min(tree.childrenOf(tagId).length, portion) / tagsAtOnce));

/**
 * Chooses tags from the catalogue: a section for each root, and in it the levels that the choice has opened.
 * It only shows the owner's selection and reports taps. As long as the props hold the same functions, a tap
 * redraws one chip.
 */
export function TagPickerField({ trailing, modeOf, extraForRoot, ...chips }: TagPickerProps) {
  const [picker] = useState(() => new TagPickerState());
  const { tree, selection } = chips;
  const folded = tree.roots.filter((root) => root.json.fold === true);
  const open = tree.roots.filter((root) => !folded.includes(root));
  // Counted once: a tag that is added later must not have the picker drawn in steps again.
  const [parts] = useState(() => open.reduce((sum, root) => sum + partsOf(tree, root), 0));
  const step = useDrawingSteps(parts + 1);
  const isComing = step <= parts;
  const isExpanded = picker.isExpanded.value;
  const chosen = folded.filter(
    (root) => root.json.required === true || selection.hasSelectionUnder(tree, root.tagId),
  );
  const section = (root: Tag, most?: number) => (
    <RootSection key={root.tagId} {...{ picker, root, chips, modeOf, extraForRoot, most }} />
  );
  const sections: ComponentChildren[] = [];
  let left = isComing ? step : Number.POSITIVE_INFINITY;
  for (const root of open) {
    if (left <= 0) break;
    const ofRoot = partsOf(tree, root);
    sections.push(section(root, left < ofRoot ? left * tagsAtOnce : undefined));
    left -= ofRoot;
  }
  return (
    <div>
      {sections}
      {isComing && <div style={{ height: `${(open.length + 1 - sections.length) * usualHeight}px` }} />}
      {folded.length > 0 && !isComing && (
        <Pressable class={css.fold!} testId="edit-fold-toggle" onTap={() => picker.toggleFold()}>
          <span>{isExpanded ? '收起' : `更多选项（${folded.length}）`}</span>
          {!isExpanded && chosen.length > 0 && <span class={css.chosen}>已选 {chosen.length}</span>}
          <span class={css.chevron}>
            <PathIcon commands={isExpanded ? icons.chevronUp : icons.chevronDown} size={18} />
          </span>
        </Pressable>
      )}
      {isExpanded && folded.map((root) => section(root))}
      {(isExpanded || folded.length === 0) && !isComing && trailing}
    </div>
  );
}

interface RootSectionProps extends SectionOptions {
  readonly picker: TagPickerState;
  readonly root: Tag;
  readonly chips: ChipProps;
  /** While it is drawn in steps: only so many of its tags, and nothing below them. */
  readonly most?: number;
}

function RootSection({ picker, root, chips, modeOf, extraForRoot, most }: RootSectionProps) {
  const { tree, selection, policy } = chips;
  const { tagId } = root;
  const colour = parseHexColorOrInk(root.colorText);
  const open = most === undefined ? (selection.openPaths.value.get(tagId) ?? []) : [];
  const levels = open.filter((id) => holdsChips(tree, id, policy));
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
      <TagChipArea {...chips} picker={picker} parentId={tagId} colour={root.colorText} most={most} />
      {levels.map((id) => (
        <TagLevel key={id}>
          <TagChipArea {...chips} picker={picker} parentId={id} colour={root.colorText} />
        </TagLevel>
      ))}
      {most === undefined && extraForRoot?.(root)}
    </section>
  );
}
