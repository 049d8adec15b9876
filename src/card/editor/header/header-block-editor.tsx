import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import type { CardEditorState } from '../card-editor-state.ts';

export interface HeaderBlockEditorProps {
  readonly state: CardEditorState;
  /** 'socials' leads on to the round signs under the name. */
  readonly close: (next?: 'socials') => void;
}

export const HeaderBlockEditor = (_: HeaderBlockEditorProps) => <SheetHeader title="头部" />;
