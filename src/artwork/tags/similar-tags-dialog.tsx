/*
 * Lets the user settle a refused new tag: take a similar one that exists, or add the new one all
 * the same. The `close` function of `showDialog` goes down as `onClose`, so the button that is
 * tapped decides what the promise yields.
 */
import { useState } from 'preact/hooks';
import { BlockButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceGroup } from '../../ui/inputs/choices.tsx';
import { DialogFrame, showDialog } from '../../ui/layers/dialogs.tsx';
import type { SimilarTags } from './similar-tags.ts';
import css from './similar-tags-dialog.module.css';

/** The id of the existing tag to take, or 'new' for adding another one all the same. */
export type SimilarTagChoice = number | 'new';

/**
 * A caller must also be ready for `undefined`, which is neither an id nor 'new'.
 */
export function showSimilarTagsDialog(similar: SimilarTags): Promise<SimilarTagChoice | undefined> {
  return showDialog<SimilarTagChoice>((close) => <SimilarTagsDialog {...similar} onClose={close} />, {
    testId: 'similar-tags-dialog',
  });
}

function SimilarTagsDialog(props: SimilarTags & { readonly onClose: (choice: SimilarTagChoice) => void }) {
  const { message, candidates, onClose } = props;
  // The first candidate is picked from the start. With an empty list `picked` is undefined, so the
  // pick button gets no `onTap` and adding is the one answer left.
  const [picked, pick] = useState(candidates[0]?.tagId);
  return (
    <DialogFrame
      title={message}
      actions={
        <div class={css.actions}>
          <OutlinedButton label="继续新增" testId="similar-tags-more" onTap={() => onClose('new')} />
          <BlockButton
            label="取消并选取"
            testId="similar-tags-pick"
            onTap={picked === undefined ? undefined : () => onClose(picked)}
          />
        </div>
      }
    >
      <ChoiceGroup
        options={candidates.map(({ tagId, label }) => [tagId, label])}
        value={picked}
        onSelect={pick}
        keyPrefix="similar-tag"
        label={message}
        class={css.options}
        choiceClass={css.option}
      />
    </DialogFrame>
  );
}
