/*
 * Draws the children of one tag as chips, with a filter field for long lists and, where the policy
 * allows it, a chip that opens the form for a new tag. What was typed and which form is open live
 * in the shared `TagPickerState`, the choice itself in `TagSelection`. Chips come in portions, and
 * a marker at the end of one portion calls for the next. Taps go out through `onToggle`, new names
 * through `onCreate`.
 */
import { useEffect, useRef, useState } from 'preact/hooks';
import type { Tag, TagTree } from '../../state/tag-catalogue.ts';
import { ChoiceChip } from '../../ui/inputs/choices.tsx';
import { SearchTextInput } from '../../ui/inputs/text-inputs.tsx';
import { watchNearness } from '../../ui/pages/near-screen.ts';
import type { TagCreateResult } from './create-tag.ts';
import { TagAddForm } from './tag-add-form.tsx';
import type { TagAddPolicy } from './tag-add-policy.ts';
import css from './tag-chip-area.module.css';
import type { TagPickerState } from './tag-picker-state.ts';
import type { TagSelection } from './tag-selection.ts';

/** With more tags than this a field filters them by name. */
const mostWithoutFilter = 30;

interface ChipProps {
  readonly selection: TagSelection;
  readonly onToggle: (tagId: number) => void;
  /** Chosen by the service, and sure to be right. */
  readonly autoMarked?: ReadonlySet<number>;
  /** Chosen by the service, to be checked by the user. */
  readonly warningMarked?: ReadonlySet<number>;
  readonly colour: string;
}

/**
 * The chip props are part of these, so that the area can pass them on to its chips unchanged.
 */
export interface TagChipAreaProps extends ChipProps {
  readonly tree: TagTree;
  /** Without a policy no tag can be added. */
  readonly policy?: TagAddPolicy;
  readonly onCreate: (parentId: number, name: string) => Promise<TagCreateResult>;
  readonly picker: TagPickerState;
  readonly parentId: number;
  /** While the picker is drawn in steps: how many tags to draw so far. */
  readonly most?: number;
}

/** Whether there is anything to show below that tag. */
export const holdsChips = (tree: TagTree, parentId: number, policy: TagAddPolicy | undefined): boolean =>
  tree.childrenOf(parentId).length > 0 || (policy?.canAddUnder(tree, parentId) ?? false);

/** The children of one tag as chips. */
export function TagChipArea(props: TagChipAreaProps) {
  const { tree, policy, onCreate, picker, parentId, most, ...chip } = props;
  const filter = picker.filterOf(parentId);
  // Spaces around the text do not count. The same trimmed text is the first name in the form for a
  // new tag.
  const wanted = filter.value.trim();
  const children = tree.childrenOf(parentId);
  // While the picker is drawn in steps `most` is a number, and neither the chip for adding nor the
  // form appears yet.
  const canAdd = most === undefined && (policy?.canAddUnder(tree, parentId) ?? false);
  // Chosen tags stay in sight whatever is typed, so that they can still be taken back. This runs
  // only while there is a filter text; without one the area does not read the ids here, and a tap
  // need not redraw all of it.
  const isKept = (tag: Tag) =>
    tag.displayName.includes(wanted) ||
    tag.chineseName.includes(wanted) ||
    chip.selection.ids.value.has(tag.tagId);
  // Closes the form after a success; a refusal leaves it open with its name. The result is
  // returned in both cases, because the form shows its message.
  const submit = async (name: string) => {
    const result = await onCreate(parentId, name);
    // Names its own parent, since the user may have opened a form below another tag while this one
    // was waiting.
    if (result.ok) picker.closeForm(parentId);
    return result;
  };
  return (
    <>
      {children.length > mostWithoutFilter && (
        <div class={css.filter}>
          <SearchTextInput
            value={filter}
            label="输入名字筛选"
            hint="输入名字筛选"
            testId={`edit-tag-filter-${parentId}`}
          />
        </div>
      )}
      <div class={css.chips}>
        <ChipPortion {...chip} tags={wanted ? children.filter(isKept) : children.slice(0, most)} />
        {canAdd && (
          <ChoiceChip
            label="＋ 新增Tag"
            colour={chip.colour}
            selected={false}
            testId={`edit-tag-add-${parentId}`}
            onTap={() => picker.openForm(parentId)}
          />
        )}
      </div>
      {canAdd && picker.formParent.value === parentId && (
        <TagAddForm
          parentId={parentId}
          initialName={wanted}
          onSubmit={submit}
          onCancel={() => picker.closeForm(parentId)}
        />
      )}
    </>
  );
}

/** So many chips are drawn at once; the next ones follow while the user scrolls. */
export const portion = 24;

/**
 * Draws the tags from `from` on and nests the next portion inside itself. With 60 tags the
 * portions start at 0, 24 and 48; the last would end at 72, past the list, so nothing follows it.
 */
function ChipPortion({
  tags,
  from = 0,
  ...chip
}: ChipProps & { readonly tags: readonly Tag[]; from?: number }) {
  // Is not set back to false, so a portion that has been drawn stays when the user scrolls away.
  const [isNextNear, setNextNear] = useState(false);
  const end = from + portion;
  const next = isNextNear ? (
    <ChipPortion {...chip} tags={tags} from={end} />
  ) : (
    <PortionEnd onNear={() => setNextNear(true)} />
  );
  return (
    <>
      {tags.slice(from, end).map((tag) => (
        <TagChoice key={tag.tagId} {...chip} tag={tag} />
      ))}
      {end < tags.length && next}
    </>
  );
}

/**
 * An empty span that marks where the drawn chips end. Once it comes near, the next portion takes
 * its place.
 */
function PortionEnd({ onNear }: { onNear: () => void }) {
  const end = useRef<HTMLSpanElement>(null);
  // The empty list starts the watch once for each marker. Keeping the first `onNear` does no harm,
  // as it just sets a state to true. What `watchNearness` returns serves as the cleanup of the
  // effect.
  useEffect(() => watchNearness(end.current!, 600, (isNear) => isNear && onNear()), []);
  return <span ref={end} />;
}

function TagChoice({ tag, selection, onToggle, ...props }: ChipProps & { readonly tag: Tag }) {
  const { tagId } = tag;
  // Reads the signal of this tag alone, so a tap elsewhere does not redraw this chip through it.
  const isSelected = selection.isSelected(tagId).value;
  const isWarned = props.warningMarked?.has(tagId);
  // The warning wins when a tag is in both sets. In neither set the mark is empty, and below it
  // shows only on a chosen tag.
  const mark = isWarned ? '!' : props.autoMarked?.has(tagId) && '自动';
  return (
    <span class={css.choice}>
      <ChoiceChip
        label={tag.displayName}
        colour={props.colour}
        selected={isSelected}
        testId={`edit-tag-${tagId}`}
        onTap={() => onToggle(tagId)}
      />
      {isSelected && mark && (
        <span class={isWarned ? css.warning : css.auto} data-testid={`edit-tag-mark-${tagId}`}>
          {mark}
        </span>
      )}
    </span>
  );
}
