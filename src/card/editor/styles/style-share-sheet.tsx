import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import type { CardEditorState } from '../card-editor-state.ts';

export interface StyleShareSheetProps {
  readonly state: CardEditorState;
  readonly close: () => void;
}

export const StyleShareSheet = (_: StyleShareSheetProps) => <SheetHeader title="模板" />;
