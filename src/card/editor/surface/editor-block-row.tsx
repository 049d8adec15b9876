/*
 * Draws one block on the editor's screen, under its page mark and badges, with a dashed frame and
 * a button that reports the tap. The row reads its texts and state from the signal of
 * `preview.rowOf` and its theme from `cardWithoutBlocks`, so a change in another block leaves it
 * alone. The content is the `view` handed in, or else a block it draws itself. It sits in an
 * `inert` element, so that links and buttons inside the block can't be used while editing.
 */
import type { ComponentChildren } from 'preact';
import { useMemo } from 'preact/hooks';
import { seeThrough } from '../../../ui/look/colours.ts';
import { DashedBorderPainter } from '../../../ui/look/dashed-border.tsx';
import { interTextStyle } from '../../../ui/look/text-styles.ts';
import { CardBlockView } from '../../blocks/card-block-view.tsx';
import { CardBlock } from '../../model/card-block.ts';
import type { CardView } from '../../model/card-view.ts';
import { cardThemeIsDark } from '../../model/read-card.ts';
import type { CardEditorState } from '../card-editor-state.ts';
import css from './editor-block-row.module.css';
import type { EditorPreview, PreviewRow } from './editor-preview.ts';

export const cardMutedTextColor = (isDark: boolean): string =>
  isDark ? 'rgb(255 255 255 / 45%)' : '#B9B2CC';

interface EditorBlockRowProps {
  readonly state: CardEditorState;
  readonly preview: EditorPreview;
  readonly id: number;
  /** The block as the card's page has drawn it. Without it the row draws the block itself. */
  readonly view?: ComponentChildren;
  readonly onTap: (id: number) => void;
}

/** A block on the editor's screen: a tap anywhere on it opens its form. */
export function EditorBlockRow({ state, preview, id, view, onTap }: EditorBlockRowProps) {
  // `rowOf` builds a new signal on each call, and that signal remembers its last value to compare
  // with. Without the memo, each render would start with a fresh one and lose that memory.
  const row = useMemo(() => preview.rowOf(id), [preview, id]).value;
  const card = preview.cardWithoutBlocks.value;
  // The row is undefined before the data has loaded, or when it holds no block with this id. The
  // return stays below the hook, so that hooks run in the same order on each render.
  if (!row || !card) return null;
  // With a `view`, the row uses its light colours even on a dark card theme.
  const isDark = view === undefined && cardThemeIsDark(card);
  const colour = isDark ? '#F8FAFC' : '#24212A';
  // The map's keys are strings, so the numeric id has to be converted or nothing would be found.
  const mark = view === undefined ? preview.pageMarks.value.get(String(id)) : undefined;
  return (
    <div class={css.row} data-block={id} data-testid={`edit-block-${id}`}>
      {mark && (
        <p
          class={css.mark}
          style={interTextStyle(12, { weight: 800, colour: seeThrough(colour, 0.7) })}
          data-testid={`edit-page-mark-${id}`}
        >
          {mark}
        </p>
      )}
      {row.badges.length > 0 && (
        <div class={css.badges}>
          {row.badges.map((badge) => (
            <BlockStatusPill key={badge} text={badge} />
          ))}
        </div>
      )}
      <div class={`${css.body} ${row.isEnabled ? '' : css.hidden}`}>
        <div inert>
          {row.isBlank ? (
            <p class={css.name} style={interTextStyle(13, { weight: 700, colour: seeThrough(colour, 0.7) })}>
              {row.name}
            </p>
          ) : row.type === 'page_break' ? (
            <PageBreak colour={colour} />
          ) : (
            (view ?? <BlockPreview card={card} row={row} />)
          )}
        </div>
        <EditFrame state={state} id={id} isDark={isDark} />
      </div>
      <button type="button" class={css.tap} aria-label={`编辑${row.name}`} onClick={() => onTap(id)} />
    </div>
  );
}

/** Memoised: the block redraws when it changes itself, not when its row does. */
function BlockPreview({ card, row: { shown } }: { card: CardView; row: PreviewRow }) {
  // `shown` is the dependency, not `row`: a new badge makes a new row object, which alone mustn't
  // rebuild the block.
  return useMemo(() => <CardBlockView card={card} block={new CardBlock(shown)} isEdited />, [card, shown]);
}

function EditFrame({ state, id, isDark }: Pick<EditorBlockRowProps, 'state' | 'id'> & { isDark: boolean }) {
  // Read here and not in the row, so that opening another form redraws frames and leaves the
  // blocks as they are.
  const isOpen = state.editingBlock.value === id;
  const openColour = isDark ? '#FFFFFF' : '#24212A';
  return (
    <DashedBorderPainter
      colour={isOpen ? openColour : cardMutedTextColor(isDark)}
      strokeWidth={isOpen ? 2.5 : 1.5}
      isDashed={!isOpen}
      outset={4}
      cornerRadius={16}
    />
  );
}

const PageBreak = ({ colour }: { colour: string }) => (
  <p
    class={css.pageBreak}
    style={{ ...interTextStyle(13, { weight: 800, colour }), borderColor: seeThrough(colour, 0.45) }}
  >
    — 换页 —
  </p>
);

export const BlockStatusPill = ({ text }: { text: string }) => (
  <span class={css.pill} style={interTextStyle(11, { weight: 800, colour: '#24212A', lineHeight: 1.4 })}>
    {text}
  </span>
);
