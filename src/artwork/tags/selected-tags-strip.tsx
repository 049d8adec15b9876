/*
 * Draws the visible tags of a selection as a row of chips, or a short line of text when there are
 * none. A tap hands the tag's id to `onRemove`, and the strip changes nothing itself: the chip
 * goes when the owner's selection does.
 */
import type { TagTree } from '../../state/tag-catalogue.ts';
import { TagChipView } from '../../ui/inputs/choices.tsx';
import { ignoreTaps, ignoreTapsOnGrowth } from '../../ui/touch/ignore-taps.ts';
import css from './selected-tags-strip.module.css';
import type { TagSelection } from './tag-selection.ts';

interface SelectedTagsStripProps {
  readonly tree: TagTree;
  readonly selection: TagSelection;
  readonly onRemove: (tagId: number) => void;
}

/** The chosen tags, each to be taken away with a tap. */
export function SelectedTagsStrip({ tree, selection, onRemove }: SelectedTagsStripProps) {
  // A tag gives way to a chosen one below it: of 21 and its child 211, 211 alone gets a chip.
  const tags = selection.visibleTags(tree);
  if (tags.length === 0) return <p class={css.none}>还没有选 Tag</p>;
  return (
    <div ref={ignoreTapsOnGrowth} class={css.strip}>
      {tags.map(({ tagId, displayName }) => (
        <TagChipView
          key={tagId}
          name={`${displayName} ×`}
          colour={tree.colorTextOf(tree.rootTagIdOf(tagId) ?? tagId)}
          label={`去掉${displayName}`}
          testId={`selected-tag-${tagId}`}
          onTap={() => {
            // The next chip moves under the finger.
            ignoreTaps();
            onRemove(tagId);
          }}
        />
      ))}
    </div>
  );
}
