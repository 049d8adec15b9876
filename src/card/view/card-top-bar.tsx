/*
 * Draws the bar above an open card: back, the wordmark, and the actions that suit the viewer. Who
 * is looking is worked out from the card and the signed-in account, and the theme's darkness sets
 * the colours. The bar keeps no state of its own; each button calls back to the page or opens a
 * route, a dialog or the share sheet.
 */
import { useAppScope } from '../../app-scope.ts';
import { openReportDialog } from '../../artwork/report/report-dialog.tsx';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { AppWordmark } from '../../ui/look/wordmark.tsx';
import type { CardView } from '../model/card-view.ts';
import { cardThemeIsDark, creatorPageOwnerId, isCardOwner } from '../model/read-card.ts';
import { openCardShare } from './card-share-sheet.tsx';
import css from './card-top-bar.module.css';

interface CardTopBarProps {
  readonly card: CardView;
  readonly onClose: () => void;
  /** Back to the editor that the card was opened from; without it the owner's button opens one. */
  readonly onEdit?: () => void;
}

/**
 * Separate from the bar because the page also needs it while there is no card to draw a bar for.
 */
export const CardBackButton = ({ onClose }: Pick<CardTopBarProps, 'onClose'>) => (
  <Pressable class={css.back!} label="返回" testId="card-back" onTap={onClose}>
    <PathIcon commands={icons.back} size={18} strokeWidth={2.2} />
  </Pressable>
);

/** The bar above an open card, with the buttons to edit, report and share it. */
export function CardTopBar({ card, onClose, onEdit }: CardTopBarProps) {
  const app = useAppScope();
  // With an editor already under the card, `onEdit` leads back to it; opening the route as well
  // would stack a second one.
  const edit = onEdit ?? (() => app.openRoute('/creator/edit'));
  // Used twice, for the bar's class and for the wordmark, so that both change together.
  const isDark = cardThemeIsDark(card);
  const isOwner = isCardOwner(card);
  const report = () => openReportDialog(app, 'creator_page', String(creatorPageOwnerId(card)));
  // The owner gets the edit button, another signed-in user the report button, and somebody without
  // an account just the share button. `app.account.value` is read while drawing, so signing in
  // brings up the report button at once.
  return (
    <div class={`${css.bar} ${isDark ? css.dark : ''}`}>
      <CardBackButton onClose={onClose} />
      <AppWordmark height={22} onDark={isDark} />
      <div class={css.actions}>
        {isOwner && (
          <Pressable class={css.edit!} testId="card-edit" onTap={edit}>
            <PathIcon commands={icons.edit} size={15} />
            编辑
          </Pressable>
        )}
        {app.account.value && !isOwner && (
          <Pressable class={css.report!} testId="card-report" onTap={() => void report()}>
            举报
          </Pressable>
        )}
        <Pressable
          class={css.share!}
          label="分享"
          testId="card-share"
          onTap={() => void openCardShare(app, card)}
        >
          <PathIcon commands={icons.share} size={18} />
        </Pressable>
      </div>
    </div>
  );
}
