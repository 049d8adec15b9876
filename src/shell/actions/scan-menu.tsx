/*
 * Opens a bottom sheet with two rows and gives back a promise of the choice. A tap closes the
 * sheet with the row's own value, and that value is what the caller receives.
 */
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import css from './scan-menu.module.css';

/** Asks what the scan button is to open. */
export function showScanMenu(): Promise<'scan' | 'card' | undefined> {
  // The result may also be `undefined`, so a caller has to handle a sheet that closed without a
  // choice.
  return showStyledBottomSheet<'scan' | 'card'>(
    (close) => (
      <>
        <ScanChoiceRow
          icon={icons.scan}
          title="扫一扫"
          subtitle="扫创作者卡片和作品的二维码"
          testId="scan-sheet-scan"
          onTap={() => close('scan')}
        />
        <ScanChoiceRow
          icon={icons.creatorCard}
          title="我的创作者卡片"
          subtitle="打开你的卡片；还没有就创建一张"
          testId="scan-sheet-card"
          onTap={() => close('card')}
        />
      </>
    ),
    { testId: 'scan-sheet', label: '扫一扫' },
  );
}

interface ScanChoiceProps {
  readonly icon: IconCommands;
  readonly title: string;
  readonly subtitle: string;
  readonly testId: string;
  readonly onTap: () => void;
}

function ScanChoiceRow({ icon, title, subtitle, testId, onTap }: ScanChoiceProps) {
  // A button inside a form submits it by default, which `type="button"` prevents. The arrow
  // function keeps the click event from reaching `onTap`.
  return (
    <button type="button" class={css.row} data-testid={testId} onClick={() => onTap()}>
      <span class={css.icon}>
        <PathIcon commands={icon} />
      </span>
      <span class={css.texts}>
        <span class={css.title}>{title}</span>
        <span class={css.subtitle}>{subtitle}</span>
      </span>
      <PathIcon commands={icons.chevronRight} size={16} strokeWidth={2} colour="var(--text-faint)" />
    </button>
  );
}
