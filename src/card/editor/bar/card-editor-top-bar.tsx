/*
 * Draws the bar over the card editor from its props alone: it keeps no state and hands each tap to
 * its owner. The text in the middle follows `saveState`, while `leaving` decides which of the two
 * leaving buttons shows a spinner. The other buttons name their section through one shared
 * callback.
 */
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { type IconCommands, icons, PathIcon } from '../../../ui/look/icons.tsx';
import { Spinner } from '../../../ui/look/spinner.tsx';
import type { CardSaveState } from '../card-saves.ts';
import { blockTypeIcon } from '../sheets/block-type-icons.ts';
import css from './card-editor-top-bar.module.css';

export type EditorSection = 'templates' | 'design' | 'settings';

/**
 * The Record demands a text for each state. The same state also picks the CSS class of the line,
 * so a new one needs both.
 */
export const saveTexts: Readonly<Record<CardSaveState, string>> = {
  saved: '已自动保存',
  saving: '保存中…',
  failed: '保存失败，已存在本机',
};

/**
 * An outline with three spots of paint, in the same commands as the shared icons.
 */
const palette: IconCommands = [
  'p:M12 3a9 9 0 1 0 0 18c1.4 0 2-1 1.6-2.2-.5-1.5.3-2.8 1.9-2.8H18a3 3 0 0 0 3-3c0-5.6-4-10-9-10Z',
  'c:7.5,11.5,1',
  'c:10.5,7.5,1',
  'c:15.5,8,1',
];

interface CardEditorTopBarProps {
  readonly saveState: CardSaveState;
  /** The button that was tapped and waits until the last changes are sent. */
  readonly leaving: 'done' | 'preview' | undefined;
  readonly onDone: () => void;
  readonly onSection: (section: EditorSection) => void;
  readonly onPreview: () => void;
}

/** The state of saving, and the buttons for all that concerns the whole card. */
export function CardEditorTopBar(props: CardEditorTopBarProps) {
  const { saveState, leaving, onDone, onSection, onPreview } = props;
  return (
    <div class={css.bar}>
      <Pressable class={css.done!} label="完成" testId="editor-done" busy={leaving === 'done'} onTap={onDone}>
        {leaving === 'done' ? <Spinner size={18} stroke={2} /> : '完成'}
      </Pressable>
      <p class={`${css.state} ${css[saveState]}`} role="status" data-testid="editor-save-state">
        <span>{saveTexts[saveState]}</span>
      </p>
      <BarButton
        name="templates"
        icon={blockTypeIcon('works_wall')}
        label="模板"
        onTap={() => onSection('templates')}
      />
      <BarButton name="design" icon={palette} label="设计" onTap={() => onSection('design')} />
      <BarButton name="settings" icon={icons.gear} label="设置" onTap={() => onSection('settings')} />
      <BarButton
        name="preview"
        icon={icons.eye}
        label="预览"
        busy={leaving === 'preview'}
        onTap={onPreview}
      />
    </div>
  );
}

interface BarButtonProps {
  readonly name: string;
  readonly icon: IconCommands;
  readonly label: string;
  /**
   * Left out by the buttons that open a section, so these never show a spinner.
   */
  readonly busy?: boolean;
  readonly onTap: () => void;
}

/**
 * `press` is what remains of the props, `busy` and `onTap`, and goes to `Pressable` unchanged. The
 * name becomes part of the test id: `design` gives `editor-design`.
 */
const BarButton = ({ name, icon, label, ...press }: BarButtonProps) => (
  <Pressable {...press} class={css.button!} testId={`editor-${name}`}>
    {press.busy ? <Spinner size={20} stroke={2} /> : <PathIcon commands={icon} size={20} />}
    {label}
  </Pressable>
);
