/*
 * Holds the names of the selectable languages and shows them in a bottom sheet that closes with
 * the chosen code.
 */
import { SheetHeader, showStyledBottomSheet } from '../../../ui/layers/sheets.tsx';
import { OptionList } from '../../editors/option-list.tsx';

/**
 * Keys are the codes that get saved; the general and home views look up their labels here too.
 */
export const languageNames: ReadonlyMap<string, string> = new Map([
  ['zh', '中文'],
  ['ja', '日本語'],
  ['en', 'English'],
  ['ko', '한국어'],
]);

/** Lets the user choose a language; `undefined` when cancelled. */
export const showLanguageSheet = (current: string): Promise<string | undefined> =>
  showStyledBottomSheet<string>((close) => (
    <>
      <SheetHeader title="语言" />
      <OptionList options={languageNames} value={current} onSelect={close} keyPrefix="pick" label="语言" />
    </>
  ));
