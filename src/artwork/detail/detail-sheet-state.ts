import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { AxisDragTracker } from '../../ui/touch/drag-tracking.tsx';

/** How high the sheet's body stands, and between which heights it can be drawn. */
export interface SheetHeights {
  readonly now: number;
  readonly collapsed: number;
  readonly expanded: number;
}

/**
 * Pixels per millisecond. A faster finger opens or closes the sheet by its direction, however far it has
 * moved.
 */
const flick = 0.6;

/** The sheet over the picture: a bar at its foot, or the whole panel. It follows a finger between the two. */
export class DetailSheetState {
  /** Shared by the handle and the bar, so that a second finger on the other one is ignored. */
  readonly tracker = new AxisDragTracker('vertical');
  readonly #isExpanded = signal(false);
  readonly isExpanded: ReadonlySignal<boolean> = this.#isExpanded;
  readonly #dragHeight = signal<number | undefined>(undefined);
  /** The sheet's height while a finger drags it, else `undefined`. */
  readonly dragHeight: ReadonlySignal<number | undefined> = this.#dragHeight;
  readonly #isPanelShown = signal(false);
  /** The panel is also drawn while the sheet slides down. A closed sheet has only the bar. */
  readonly isPanelShown: ReadonlySignal<boolean> = this.#isPanelShown;
  /** The sheet's heights when the drag began. */
  #heights: SheetHeights = { now: 0, collapsed: 0, expanded: 1 };

  setExpanded(isExpanded: boolean): void {
    batch(() => {
      this.#isExpanded.value = isExpanded;
      if (isExpanded) this.#isPanelShown.value = true;
    });
  }

  toggle(): void {
    this.setExpanded(!this.#isExpanded.peek());
  }

  /** A click handler that ignores the click at the end of a drag. */
  onTap(action: () => void): () => void {
    return () => {
      if (!this.tracker.justEnded) action();
    };
  }

  /** `way`: how far the finger has moved down. It may have caught the sheet while that was still sliding. */
  drag(way: number, measure: () => SheetHeights): void {
    if (this.#dragHeight.peek() === undefined) this.#heights = measure();
    const { now, collapsed, expanded } = this.#heights;
    batch(() => {
      this.#dragHeight.value = Math.min(expanded, Math.max(collapsed, now - way));
      this.#isPanelShown.value = true;
    });
  }

  endDrag(speed = 0): void {
    const { now, collapsed, expanded } = this.#heights;
    const height = this.#dragHeight.peek() ?? now;
    const isUp = Math.abs(speed) > flick ? speed < 0 : (height - collapsed) / (expanded - collapsed) >= 0.5;
    batch(() => {
      this.#dragHeight.value = undefined;
      this.setExpanded(isUp);
      // The sheet is down already: no transition follows at whose end `rest` would hide the panel.
      if (!isUp && height - collapsed < 0.5) this.#isPanelShown.value = false;
    });
  }

  /** The sheet has come to rest. */
  rest(): void {
    if (!this.#isExpanded.peek() && this.#dragHeight.peek() === undefined) this.#isPanelShown.value = false;
  }
}
