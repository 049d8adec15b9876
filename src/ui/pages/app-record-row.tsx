import { TextLinkButton } from '../inputs/buttons.tsx';
import css from './app-record-row.module.css';

// Apps published in mainland China show the number under which they are filed. The build names it.
const recordNumber: string = import.meta.env.VITE_APP_RECORD_NUMBER ?? '开发版本，未备案';
const lookupSite = new URL('https://beian.miit.gov.cn/');

interface AppRecordNumberProps {
  readonly onOpenUrl: (url: URL) => void;
  readonly testId?: string;
}

/** The app's filing number, and where anybody can look it up. */
export function AppRecordNumberRow({ onOpenUrl, testId }: AppRecordNumberProps) {
  return (
    <div class={css.row} data-testid={testId}>
      <span class={css.label}>App 备案号</span>
      <div class={css.value}>
        <span data-testid="set-app-record-number">{recordNumber}</span>
        <span class={css.link}>
          <TextLinkButton
            label={lookupSite.href}
            size={12}
            weight={400}
            testId="set-app-record-link"
            onTap={() => onOpenUrl(lookupSite)}
          />
        </span>
      </div>
    </div>
  );
}
