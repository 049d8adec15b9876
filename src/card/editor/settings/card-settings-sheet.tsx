import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import type { CardEditorState } from '../card-editor-state.ts';

export interface CardSettingsSheetProps {
  readonly state: CardEditorState;
  readonly close: () => void;
}

export const CardSettingsSheet = (_: CardSettingsSheetProps) => <SheetHeader title="卡片设置" />;
