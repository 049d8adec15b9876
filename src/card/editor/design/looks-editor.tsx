import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import type { CardEditorState } from '../card-editor-state.ts';

export interface LooksEditorProps {
  readonly state: CardEditorState;
  readonly close: () => void;
}

export const LooksEditor = (_: LooksEditorProps) => <SheetHeader title="设计" />;
