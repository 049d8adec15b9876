/*
 * Draws the check box for the untouched original, with one notice below it. A tick isn't written
 * to the item here: `toggleOriginalArchive` first asks the service, and the box is checked only
 * when the item has been changed. Taking the tick off needs no request.
 */
import { useAppScope } from '../../app-scope.ts';
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { CheckRow } from '../../ui/inputs/switches.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import type { ItemViewProps } from './item-view-props.ts';
import css from './original-archive-section.module.css';

/** The check box for keeping the picture's untouched file at the service. */
export function OriginalArchiveSection({ screen, item }: ItemViewProps) {
  const app = useAppScope();
  const { actions, queue } = screen;
  const { busy, errorText, offersMembership } = actions.originalArchive;
  const config = queue.batch.rules.value;
  const { originalArchive } = item.now;
  const notice = errorText.value;
  // A refusal goes before the hint, and the hint needs a ticked box. With neither, the value is
  // false or empty and no notice is drawn.
  const message = notice || (originalArchive && config.originalArchiveHint);
  const canChoose = !busy.value && actions.isItemEditable(item);
  return (
    <div data-testid="upload-original-archive">
      <CheckRow
        label={config.originalArchiveLabel}
        checked={originalArchive}
        testId="upload-original-archive-check"
        onChange={
          canChoose ? (isOn) => void actions.originalArchive.toggleOriginalArchive(item, isOn) : undefined
        }
      />
      {message && (
        <div class={css.notice}>
          <NoticeBanner message={message} />
          {notice && offersMembership.value && (
            <TextLinkButton
              label="开通会员"
              testId="upload-original-archive-vip"
              onTap={() => app.openRoute(config.originalArchiveVipPath)}
            />
          )}
        </div>
      )}
    </div>
  );
}
