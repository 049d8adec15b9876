/*
 * Shows the text of a code that doesn't belong to the service, in a bottom sheet with one button
 * to copy it and one to go on scanning. The caller gets the promise of the sheet and can wait on
 * it before reading further codes.
 */
import type { Clipboard } from '../../platform/dependencies.ts';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { firstCharacters } from '../../ui/inputs/characters.ts';
import { copyTextWithSnack } from '../../ui/layers/messages.tsx';
import { SheetParagraph, SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import css from './foreign-code-sheet.module.css';

/**
 * Limits only what is displayed; copying takes the whole text.
 */
const longestShown = 512;

/** Shows what a foreign code holds; nothing of it is opened. */
export function showForeignCodeSheet(clipboard: Clipboard, text: string): Promise<unknown> {
  return showStyledBottomSheet(
    (close) => {
      // The sheet closes without waiting for the clipboard, and the outcome is told by a snack
      // message instead.
      const copy = () => {
        void copyTextWithSnack(clipboard, text);
        close();
      };
      return <ForeignCodeSheet text={text} onCopy={copy} onContinue={() => close()} />;
    },
    { testId: 'scan-not-tavlo' },
  );
}

interface ForeignCodeSheetProps {
  readonly text: string;
  readonly onCopy: () => void;
  readonly onContinue: () => void;
}

function ForeignCodeSheet({ text, onCopy, onContinue }: ForeignCodeSheetProps) {
  // If nothing was cut, the result equals the text, and that comparison below decides whether an
  // ellipsis follows.
  const shown = firstCharacters(text, longestShown);
  return (
    <div class={css.sheet}>
      <SheetTitle text="这不是 Tavlo 的二维码" />
      <SheetParagraph text="为了安全，App 只打开 Tavlo 站内的地址。下面是二维码里的内容，需要的话可以复制。" />
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: so that keys can scroll it. */}
      <p class={css.content} tabIndex={0} data-testid="scan-text">
        {shown === text ? text : `${shown}…`}
      </p>
      <div class={css.buttons}>
        <FilledButton label="复制文本" testId="scan-copy" onTap={onCopy} />
        <OutlinedButton label="继续扫描" testId="scan-continue" onTap={onContinue} />
      </div>
    </div>
  );
}
