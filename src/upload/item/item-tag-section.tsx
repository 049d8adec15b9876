/*
 * Draws the tag part of a picture's card once the batch has a tag tree, and nothing before that.
 * Taps go to `queue.tags`, `queue.editItem` or the screen's actions, and the result comes back
 * through the signals of the item, which redraw the parts that read them. The heading can copy the
 * tags of the previous picture, the retag line starts a new recognition, and the guess bar lists
 * uncertain tags until they are confirmed or taken off. The picker carries the watermark switch
 * and the archive check box as its trailing content.
 */
import { useComputed } from '@preact/signals';
import { useState } from 'preact/hooks';
import { SelectedTagsStrip } from '../../artwork/tags/selected-tags-strip.tsx';
import { TagPickerField } from '../../artwork/tags/tag-picker-field.tsx';
import type { TagTree } from '../../state/tag-catalogue.ts';
import { ActionPillButton, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { SwitchRow } from '../../ui/inputs/switches.tsx';
import { ErrorSlot, NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons } from '../../ui/look/icons.tsx';
import type { UploadQueueItem } from '../queue/upload-item.ts';
import css from './item-tag-section.module.css';
import type { ItemViewProps } from './item-view-props.ts';
import { OriginalArchiveSection } from './original-archive-section.tsx';

interface TagViewProps extends ItemViewProps {
  readonly tree: TagTree;
}

/** The picture's tags and their picker, which also holds the watermark and the untouched original. */
export function ItemTagSection({ screen, item }: ItemViewProps) {
  const { queue } = screen;
  // The missing tree is dealt with only after the `useState` below: hooks must run in the same
  // order in each render, also in the one where the tree arrives.
  const tree = queue.batch.tagTree.value;
  // One function for all renders, so that a tap redraws one tag and not all of them.
  const [toggle] = useState(() => (tagId: number) => queue.tags.toggleItemTag(item, tagId));
  if (!tree) return null;
  return (
    <section class={css.section}>
      <TagHeading screen={screen} item={item} />
      <Retag screen={screen} item={item} />
      <Guesses screen={screen} item={item} tree={tree} />
      <SelectedTagsStrip tree={tree} selection={item.tags} onRemove={toggle} />
      <ErrorSlot message={screen.notice.value} busy={false} testId="upload-notice" />
      <ItemTagPicker screen={screen} item={item} tree={tree} onToggle={toggle} />
    </section>
  );
}

function TagHeading({ screen, item }: ItemViewProps) {
  const { queue } = screen;
  // A carried entry with an empty list doesn't count, so the hint needs at least one tag id that
  // was really carried over.
  const hasCarried = [...item.now.carriedTags.values()].some((ids) => ids.length > 0);
  return (
    <div class={css.heading}>
      <h2 class={css.title}>选择图片对应的 Tag</h2>
      {hasCarried && (
        <span class={css.hint} data-testid="upload-preset-hint">
          已沿用前面选的角色、场景
        </span>
      )}
      {queue.items.value[0] !== item && (
        <span class={css.copy}>
          <TextLinkButton
            label="沿用上一张"
            testId="upload-copy-prev"
            onTap={() => queue.tags.copyTagsFromPrevious(item)}
          />
        </span>
      )}
    </div>
  );
}

function Retag({ screen, item }: ItemViewProps) {
  const { actions } = screen;
  const { busy, statusText } = actions.retagging;
  // Recognition works on the uploaded draft, so without a `draftId` there is nothing to send. The
  // value may also be an empty string or `undefined`, as it is only tested for truth.
  const canRetag = !busy.value && item.now.draftId && actions.isItemEditable(item);
  return (
    <div class={css.line}>
      <ActionPillButton
        compact
        icon={icons.refresh}
        label="重新识别"
        testId="upload-local-retag"
        onTap={canRetag ? () => void actions.retagging.runLocalRetag(item) : undefined}
      />
      <span class={css.hint} role="status" data-testid="upload-local-retag-status">
        {statusText.value}
      </span>
    </div>
  );
}

/** Uncertain tags that the user has neither removed nor confirmed. */
function lowConfidenceTagIds({ now, tags }: UploadQueueItem): number[] {
  // With guesses 5, 8 and 9, of which 5 and 8 are still selected and 8 is handled, the result is
  // [5]: 9 was taken off and 8 needs no more attention.
  const guesses = [...now.tagSuggestion.guesses.values()];
  return guesses.filter((id) => tags.ids.value.has(id) && !now.handledGuesses.has(id));
}

function Guesses({ screen, item, tree }: TagViewProps) {
  const open = lowConfidenceTagIds(item);
  if (open.length === 0) return null;
  // A guess that the tree doesn't know gives an empty name instead of stopping the render.
  const names = open.map((id) => tree.tagById(id)?.displayName ?? '').join('、');
  return (
    <div class={css.line} data-testid="upload-guess-bar">
      <NoticeBanner message={`带黄色感叹号的是置信度较低的识别结果，请自行确认：${names}`} />
      <span class={css.confirm}>
        <TextLinkButton
          label="确认无误"
          testId="upload-guess-ok"
          onTap={() => screen.queue.tags.confirmGuesses(item)}
        />
      </span>
    </div>
  );
}

/** Reads only what the picker needs of the picture, so that other changes of it don't redraw the tags. */
function ItemTagPicker(props: TagViewProps & { readonly onToggle: (tagId: number) => void }) {
  const { screen, item, tree, onToggle } = props;
  const { actions, queue } = screen;
  // `item.now` changes with other edits too. The computed passes a change on only when the
  // suggestion itself is another object, so a turned picture or a moved switch doesn't rebuild the
  // sets below.
  const suggestion = useComputed(() => item.now.tagSuggestion);
  const handled = useComputed(() => item.now.handledGuesses);
  const autoMarked = useComputed(() => {
    const { automatic, multi } = suggestion.value;
    // `multi` holds a list of ids for each key, `automatic` a single id. Automatic 3 together with
    // a multi list of 4 and 5 gives the set 3, 4, 5, and an id found in both counts once.
    return new Set([...automatic.values(), ...[...multi.values()].flat()]);
  }).value;
  // The selection isn't consulted here, unlike in `lowConfidenceTagIds`: an unhandled guess stays
  // in this set even if it isn't selected.
  const warningMarked = useComputed(
    () => new Set([...suggestion.value.guesses.values()].filter((id) => !handled.value.has(id))),
  ).value;
  const config = queue.batch.config.value;
  const policy = useComputed(() => queue.batch.config.value?.tagAddPolicy).value;
  // Made once, like `toggle`, to keep the picker's props stable. It holds on to the item of the
  // first render, so another picture needs a newly mounted section and not just new props.
  const [create] = useState(
    () => (parentId: number, name: string) => actions.addTagFromEditor(item, parentId, name),
  );
  // The rules are read at each call and not when the function is made, so this one function also
  // follows rules that change later.
  const [modeOf] = useState(() => (rootName: string) => queue.batch.rules.value.requiredModeOf(rootName));
  return (
    <div data-testid={`editor-${item.id}`}>
      <TagPickerField
        tree={tree}
        selection={item.tags}
        onToggle={onToggle}
        autoMarked={autoMarked}
        warningMarked={warningMarked}
        modeOf={modeOf}
        policy={policy}
        onCreate={create}
        trailing={
          <div class={css.trailing}>
            <WatermarkRow screen={screen} item={item} />
            {config?.originalArchiveOn && <OriginalArchiveSection screen={screen} item={item} />}
          </div>
        }
      />
    </div>
  );
}

/**
 * The switch shows what the item holds and keeps no state of its own, so it moves when `editItem`
 * has changed the item.
 */
function WatermarkRow({ screen, item }: ItemViewProps) {
  return (
    <SwitchRow
      label="添加水印"
      value={item.now.watermark}
      testId="upload-watermark"
      onChange={(watermark) => screen.queue.editItem(item, { watermark })}
    />
  );
}
