import type { ComponentChildren, CSSProperties } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { seeThrough } from '../../ui/look/colours.ts';
import type { CardBlock } from '../model/card-block.ts';
import type { CardTheme } from '../model/card-theme.ts';
import type { CardView } from '../model/card-view.ts';
import css from './blocks.module.css';
import { openCardAddress } from './card-taps.ts';

export interface CardBlockProps {
  readonly card: CardView;
  readonly block: CardBlock;
  /** Of a long block a page shows these entries alone; without `to` all from there on. */
  readonly from?: number;
  readonly to?: number;
  /** The block stands in its owner's editor, where a tap opens its form and not its link. */
  readonly isEdited?: boolean;
}

/** The entries that a page shows of a block. */
export function itemsInRange<T>(
  { from, to }: Pick<CardBlockProps, 'from' | 'to'>,
  items: readonly T[],
): readonly T[] {
  return from === undefined ? items : items.slice(Math.max(from, 0), Math.max(to ?? items.length, 0));
}

/** The box around most blocks of texts. */
export function BlockFrame({ theme, children }: { theme: CardTheme; children: ComponentChildren }) {
  return (
    <div
      class={css.frame}
      style={{ ...groundOf(theme), '--ring-colour': theme.textColour }}
      data-box={theme.box}
    >
      {children}
    </div>
  );
}

function groundOf({ box, surfaceColour, surfaceOpacity }: CardTheme): CSSProperties | undefined {
  if (box === 'none') return undefined;
  return { background: seeThrough(surfaceColour, Math.min(Math.max(surfaceOpacity, 0), 1)) };
}

interface LeadsToProps {
  /** Without an address there is nothing to tap. */
  readonly address: string;
  readonly class?: string;
  readonly style?: CSSProperties;
  readonly label?: string;
  readonly children: ComponentChildren;
}

/** A button around its content, which opens an address. */
export function LeadsTo({ address, label, children, ...look }: LeadsToProps) {
  const app = useAppScope();
  if (!address) return <div {...look}>{children}</div>;
  return (
    <Pressable
      {...look}
      class={`${css.tappable} ${look.class ?? ''}`}
      label={label}
      onTap={() => openCardAddress(app, address)}
    >
      {children}
    </Pressable>
  );
}
