import type { ComponentChildren } from 'preact';
import type { CardBlock } from '../model/card-block.ts';

/** What the card's editor puts into the card that it shows. */
export interface CardEditorHooks {
  /** Stands in a block's place. `view`: how the card would draw it; without it the editor draws the block itself. */
  readonly wrapBlock: (block: CardBlock, view?: ComponentChildren) => ComponentChildren;
  /** Stands in place of the usual head of a card that scrolls. */
  readonly header?: ComponentChildren;
  /** Below all blocks. */
  readonly trailing: ComponentChildren;
  /** A tap on the head, and on the owner's links, of a card that has pages. */
  readonly onHeaderTap?: () => void;
  readonly onSocialsTap?: () => void;
}
