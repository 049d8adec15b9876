import type { ComponentChildren } from 'preact';
import { MemberBadge } from '../pages/cards.tsx';
import { Pressable } from './buttons.tsx';
import css from './option-tile.module.css';

interface OptionTileProps {
  readonly label: string;
  readonly isSelected: boolean;
  readonly onTap: () => void;
  readonly isForMembers?: boolean;
  /** What the choice looks like; its label in large, unless given. */
  readonly preview?: ComponentChildren;
  /** In pixels; without it the tile fills its place. */
  readonly width?: number;
  /** The preview's height by its width. */
  readonly aspect: number;
  readonly testId: string;
}

/** One of several looks or pictures. */
export function OptionTile(props: OptionTileProps) {
  const { label, isSelected, isForMembers, preview, width, aspect } = props;
  return (
    <Pressable
      class={css.tile!}
      style={{ width: width === undefined ? '100%' : `${width}px` }}
      isOn={isSelected}
      testId={props.testId}
      onTap={props.onTap}
    >
      <span class={css.preview} style={{ aspectRatio: `1 / ${aspect}` }}>
        {preview ?? (
          <span class={css.text} aria-hidden="true">
            {label}
          </span>
        )}
        {isForMembers && (
          <span class={css.badge}>
            <MemberBadge />
          </span>
        )}
      </span>
      <span class={css.label}>{label}</span>
    </Pressable>
  );
}
