/*
 * Shows a bottom sheet about a work that was taken down, and turns the button that closed it into
 * a yes or no. The button for leaving the favourites is there only if the caller allows it.
 */
import { FilledButton, TextButton } from '../../ui/inputs/buttons.tsx';
import { SheetParagraph, SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { PathIcon } from '../../ui/look/icons.tsx';
import css from './takedown-sheet.module.css';

const hiddenImage = [
  'p:M8 4h10.500a2.500 2.500 0 0 1 2.500 2.500V17M3 7v10.500A2.500 2.500 0 0 0 5.500 20H17',
  'p:m5 18 5-5 4 4M4 3l17 18',
];

/** Tells that a work can't be shown any more. True when the user wants it out of the favourites. */
export async function showTakedownSheet(canUnfavorite: boolean): Promise<boolean> {
  const isLetGo = await showStyledBottomSheet<boolean>(
    (close) => (
      <div class={css.sheet}>
        <PathIcon commands={hiddenImage} size={44} colour="var(--text-faint)" />
        <SheetTitle text="已下架" />
        <SheetParagraph text="这张作品已被下架，无法查看。" />
        {canUnfavorite && (
          <FilledButton label="取消收藏" testId="takedown-unfavorite" onTap={() => close(true)} />
        )}
        <TextButton label="关闭" onTap={() => close(false)} />
      </div>
    ),
    { testId: 'takedown-sheet' },
  );
  // Only the unfavourite button closes with true. The strict comparison makes every other result,
  // undefined included, count as no.
  return isLetGo === true;
}
