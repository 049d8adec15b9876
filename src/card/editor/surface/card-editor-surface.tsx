/*
 * Shows the card being edited and turns taps on its parts into calls on the editor's actions. A
 * preview derived from the editor state supplies the card, and a set of hooks puts the editable
 * header, the block rows and the add button into the same drawing code that shows a card
 * elsewhere. The header and the trailing part read their signals themselves, so a change there can
 * redraw them without building the whole card again.
 */
import type { ComponentChildren } from 'preact';
import { useContext, useEffect, useMemo, useRef, useState } from 'preact/hooks';
import { useAppScope } from '../../../app-scope.ts';
import { layers } from '../../../ui/layers/layer-stack.ts';
import { ScreenContext } from '../../../ui/layers/layers.tsx';
import { interTextStyle } from '../../../ui/look/text-styles.ts';
import { followLongPress } from '../../../ui/touch/long-press.ts';
import { cardThemeIsDark } from '../../model/read-card.ts';
import type { CardEditorHooks } from '../../view/card-editor-hooks.ts';
import { CardBody, CardGround } from '../../view/drawn-card.tsx';
import type { CardEditorActions } from '../card-editor-actions.tsx';
import type { CardEditorState } from '../card-editor-state.ts';
import { AddContentButton } from './add-content-button.tsx';
import css from './card-editor-surface.module.css';
import { CardHeaderEditor } from './card-header-editor.tsx';
import { CardPagesEditor } from './card-pages-editor.tsx';
import { EditorBlockRow } from './editor-block-row.tsx';
import { EditorPreview, showsPages } from './editor-preview.ts';

interface CardEditorSurfaceProps {
  readonly state: CardEditorState;
  readonly actions: CardEditorActions;
}

/** The card as visitors see it, with everything on it leading to its form. */
export function CardEditorSurface({ state, actions }: CardEditorSurfaceProps) {
  // Made once, on the first render, and kept for the life of the component; it stays bound to the
  // `state` it was given then.
  const [preview] = useState(() => new EditorPreview(state));
  const card = preview.card.value;
  const surface = useRef<HTMLDivElement>(null);
  useEffect(
    () =>
      followLongPress(surface.current!, (target) => {
        // A long press counts only when it starts inside a block; on the header or the empty
        // ground it does nothing.
        if (target.closest('[data-block]')) void actions.reorderBlocks();
      }),
    [actions],
  );
  // Keeps the same object between renders. `content` depends on it, so new hooks each time would
  // rebuild the card on every render.
  const hooks = useMemo(() => editorHooks(state, actions, preview), [state, actions, preview]);
  // Falsy until the preview has a card, and then the surface stays empty. The result is reused
  // while card and hooks are the same, for example when a sheet opens above.
  const content = useMemo(
    () =>
      card && (
        <CardGround card={card}>
          <div class={css.body} data-testid="editor-surface">
            {showsPages(card) ? (
              <CardPagesEditor card={card} editor={hooks} />
            ) : (
              <CardBody card={card} editor={hooks} />
            )}
          </div>
        </CardGround>
      ),
    [card, hooks],
  );
  return (
    <div ref={surface} class={css.surface}>
      <RestsUnderSheets>{content}</RestsUnderSheets>
    </div>
  );
}

function editorHooks(
  state: CardEditorState,
  actions: CardEditorActions,
  preview: EditorPreview,
): CardEditorHooks {
  const openBlock = (id: number) => void actions.openBlockEditor(id);
  // The props shared by all block rows; `wrapBlock` adds the id and the drawn view of each block.
  const row = { state, preview, onTap: openBlock };
  return {
    wrapBlock: ({ id }, view) => <EditorBlockRow {...row} id={id} view={view} />,
    header: <EditedHeader state={state} actions={actions} preview={preview} />,
    trailing: <Trailing state={state} actions={actions} />,
    onHeaderTap: () => void actions.editHeader(),
    onSocialsTap: () => void actions.openSocialLinks(),
  };
}

function EditedHeader({ state, actions, preview }: CardEditorSurfaceProps & { preview: EditorPreview }) {
  const app = useAppScope();
  // Read here and not in the parent, so a change to these signals redraws this component. Both
  // must be there before anything can be drawn.
  const [card, data] = [preview.head.value, state.data.value];
  if (!card || !data) return null;
  return (
    <CardHeaderEditor
      card={card}
      socialBlocks={data.socialBlocks}
      onHeaderText={() => void actions.editHeader()}
      onSocial={(id) => void actions.openBlockEditor(id)}
      onAddSocial={() => void actions.openSocialLinks()}
      onProfile={() => app.openRoute('/settings?section=profile')}
    />
  );
}

function Trailing({ state, actions }: CardEditorSurfaceProps) {
  // The hint and the button need the theme and the block list, so neither shows before both have
  // loaded.
  const [card, data] = [state.card.value, state.data.value];
  if (!card || !data) return null;
  const isDark = cardThemeIsDark(card);
  const colour = isDark ? 'rgb(255 255 255 / 70%)' : '#5E5868';
  return (
    <>
      {data.nonSocialBlocks.length === 0 && (
        <p class={css.empty} style={interTextStyle(14, { colour })}>
          卡片还是空的，点下面的“添加内容”。
        </p>
      )}
      <AddContentButton
        isDark={isDark}
        busy={actions.isAdding.value}
        onTap={() => void actions.addContent()}
      />
    </>
  );
}

/** Pauses films and animations while a sheet covers the card. */
function RestsUnderSheets({ children }: { children: ComponentChildren }) {
  const screen = useContext(ScreenContext);
  // Only the topmost layer is looked at, and only a sheet counts; another kind of layer on top
  // leaves the card running.
  const isCovered = layers.top?.kind === 'sheet';
  // Can turn `isInFront` off but not on: a screen that is itself behind another stays so without a
  // sheet. The memo keeps the value stable, so readers of the context aren't redrawn for nothing.
  const value = useMemo(
    () => ({ ...screen, isInFront: screen.isInFront && !isCovered }),
    [screen, isCovered],
  );
  return <ScreenContext.Provider value={value}>{children}</ScreenContext.Provider>;
}
