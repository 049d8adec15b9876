import { BlockButton, TextButton } from '../../ui/inputs/buttons.tsx';
import { SearchHit } from '../../ui/inputs/text-inputs.tsx';
import { DialogFrame, showDialog } from '../../ui/layers/dialogs.tsx';
import type { ImagePlace } from './image-place.ts';
import { placeLabel } from './place-label.ts';

/** The place that was meant, or 'new' when it is none of these; nothing when the user turns back. */
export const showSimilarPlacesDialog = (
  candidates: readonly ImagePlace[],
): Promise<ImagePlace | 'new' | undefined> =>
  showDialog<ImagePlace | 'new'>(
    (close) => (
      <DialogFrame
        title="这些是同一个地方吗？"
        actions={
          <>
            <TextButton label="取消" onTap={() => close()} />
            <BlockButton
              label="都不是，确认新增"
              testId="place-similar-distinct"
              onTap={() => close('new')}
            />
          </>
        }
      >
        {candidates.map((place) => (
          <SearchHit
            key={place.placeId}
            label={placeLabel(place)}
            testId={`place-similar-${place.placeId}`}
            onTap={() => close(place)}
          />
        ))}
      </DialogFrame>
    ),
    { testId: 'place-similar-dialog' },
  );
