/*
 * Shows the platforms of the editor's data in a sheet, where a tap is already the whole choice:
 * the platform's code goes straight to `close`, with no button to confirm it.
 */
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import type { CardEditorData } from '../editor-data.ts';
import { SheetScroller } from '../sheets/editor-sheet.tsx';
import { PlatformPicker } from './platform-picker.tsx';

interface PlatformPickerSheetProps {
  readonly data: CardEditorData;
  readonly close: (code: string) => void;
}

export const PlatformPickerSheet = ({ data, close }: PlatformPickerSheetProps) => (
  <>
    <SheetHeader title="选择平台" />
    <SheetScroller>
      <PlatformPicker platforms={data.platforms} value="" onSelect={close} />
    </SheetScroller>
  </>
);
