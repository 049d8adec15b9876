/*
 * Previews the user's card in a style before it is applied. The page changes nothing itself: it
 * closes with true for applying or with nothing for going back, and the caller acts on that.
 */
import { useState } from 'preact/hooks';
import { ActionPillButton } from '../../../ui/inputs/buttons.tsx';
import type { CardEditorState } from '../card-editor-state.ts';
import type { StyleMode } from '../creator-api.ts';
import { LoadedCardPreview } from '../preview/loaded-card-preview.tsx';

interface StylePreviewPageProps {
  readonly editor: CardEditorState;
  readonly style: { readonly code: string } | { readonly template: string };
  readonly mode: StyleMode;
  /** Given true when the style is to be applied. */
  readonly close: (isWanted?: boolean) => void;
}

/** The own card in another style. */
export function StylePreviewPage({ editor, style, mode, close }: StylePreviewPageProps) {
  // Made one time, so later renders pass on the same function, bound to the first `style` and
  // `mode`.
  const [load] = useState(
    () => (signal: AbortSignal) => editor.api.fetchStylePreviewCard(style, mode, signal),
  );
  return (
    <LoadedCardPreview
      title={`排版预览 · ${mode === 'structure' ? '外观和版块' : '只换外观'}`}
      load={load}
      onClose={() => close()}
      bottom={
        <ActionPillButton label="套用" primary fillWidth testId="preview-apply" onTap={() => close(true)} />
      }
    />
  );
}
