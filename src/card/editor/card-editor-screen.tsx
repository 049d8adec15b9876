/*
 * Shows the editor for the user's own card and ties its parts to one `CardEditorState` and one
 * `CardEditorActions`. On opening, the card loads first, then a style named by the link opens, and
 * the forms are loaded last. Rendering reads the state's signals, so loading, saving and restored
 * words show up without callbacks from the state. Taps go the other way, through the actions or
 * straight to the state.
 */
import { useEffect, useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { DraftRestoreBar } from '../../ui/inputs/form-rows.tsx';
import { useReturn } from '../../ui/layers/layers.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import { cardBaseColor } from '../model/card-background.ts';
import { cardBackgroundLayers } from '../model/read-card.ts';
import { CardEditorTopBar } from './bar/card-editor-top-bar.tsx';
import { CardEditorActions, loadForms } from './card-editor-actions.tsx';
import css from './card-editor-screen.module.css';
import { CardEditorState } from './card-editor-state.ts';
import { CardEditorSurface } from './surface/card-editor-surface.tsx';

interface CardEditorScreenProps {
  /** The code of a shared style, from the link that opened the editor. */
  readonly styleCode?: string;
  readonly onClose: () => void;
}

/** The own card, with everything on it to be changed by a tap. */
export function CardEditorScreen({ styleCode = '', onClose }: CardEditorScreenProps) {
  const app = useAppScope();
  const state = useScreenState(() => new CardEditorState(app, styleCode));
  // The initializer runs once, so the actions keep the `onClose` of the first render. A later one
  // reaches only `onBack`.
  const [actions] = useState(() => new CardEditorActions(app, state, onClose));
  // `void` drops the promise, because an effect's return value is taken for its cleanup.
  useEffect(() => void openWith(state, actions), [state, actions]);
  useReturn(() => void state.refresh());
  const retry = async () => {
    if (await state.reload()) showStyle(state, actions);
  };
  const card = state.card.value;
  return (
    <FeaturePage title="编辑我的卡片" onBack={onClose} testId="card-editor">
      <CardEditorTopBar
        saveState={state.status.value}
        leaving={actions.leaving.value}
        onDone={() => void actions.finish()}
        onSection={(section) => void actions.openSection(section)}
        onPreview={() => void actions.openPreview()}
      />
      {state.saves.isOffered.value && (
        <div class={css.offered}>
          <DraftRestoreBar onRestore={() => void state.restore()} onDiscard={() => state.saves.discard()} />
        </div>
      )}
      <div class={css.body} style={card && { background: cardBaseColor(cardBackgroundLayers(card)) }}>
        <Body state={state} actions={actions} onRetry={() => void retry()} />
      </div>
    </FeaturePage>
  );
}

async function openWith(state: CardEditorState, actions: CardEditorActions) {
  // A failed reload doesn't reject with an `ApiError`: it leaves its text in `loadError`, and the
  // steps below still run.
  await state.load();
  showStyle(state, actions);
  await loadForms();
}

/** Shows the style that the link named, once. Without a loaded card nothing opens. */
function showStyle(state: CardEditorState, actions: CardEditorActions): void {
  if (state.hasStyleCode && state.isShown) void actions.openSection('templates');
}

interface BodyProps {
  readonly state: CardEditorState;
  readonly actions: CardEditorActions;
  readonly onRetry: () => void;
}

function Body({ state, actions, onRetry }: BodyProps) {
  // Content is checked before the error, so a later failed reload leaves the surface in place.
  if (state.data.value && state.card.value) return <CardEditorSurface state={state} actions={actions} />;
  const error = state.loadError.value;
  // `reload` empties `loadError` before it starts, so a retry shows the spinner again.
  if (!error) {
    return (
      <div class={css.loading}>
        <Spinner label="正在打开编辑器" testId="editor-loading" />
      </div>
    );
  }
  return (
    <div class={css.failed}>
      <LoadErrorView message={error} onRetry={onRetry} />
    </div>
  );
}
