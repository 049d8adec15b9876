import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { BackHandler } from '../../ui/layers/layer-stack.ts';
import type { NativeRoot } from './native-routes.ts';

/** A native screen that is drawn; the number tells two openings of one path apart. */
export interface NativeScreen {
  readonly id: number;
  readonly root: NativeRoot;
  readonly path: string;
  /** Called on back: each closes what is open within the screen, and says whether there was anything. */
  readonly backHandlers: BackHandler[];
  /** Each tells whether unsaved input would be lost with the screen. */
  readonly unsavedWork: (() => boolean)[];
}

interface LeavingOptions {
  /** The shown screen is done with: it doesn't stay behind the next one. */
  readonly dropsShown: boolean;
  /** With `dropsShown`: the screen stays all the same if it holds unsaved input. */
  readonly keepsWork?: boolean;
}

const without = (screens: readonly NativeScreen[], one: NativeScreen | undefined) =>
  screens.filter((screen) => screen !== one);
const holdsWork = ({ unsavedWork }: NativeScreen) => unsavedWork.some((hasSome) => hasSome());

const mostDrawn = 5;

/** The native screens that stay drawn, so that back finds them as they were left. */
export class DrawnScreens {
  readonly #all = signal<readonly NativeScreen[]>([]);
  readonly #shown = signal<NativeScreen | undefined>(undefined);
  #lastId = 0;

  /** All drawn screens, the shown one among them. */
  readonly all: ReadonlySignal<readonly NativeScreen[]> = this.#all;
  /** `undefined` while the web page under the screens is to be seen. */
  readonly shown: ReadonlySignal<NativeScreen | undefined> = this.#shown;

  /** Shows a new screen, or the one of its kind that holds unsaved work. */
  open(root: NativeRoot, path: string, leaving: LeavingOptions): void {
    const all = this.#all.peek();
    const held = all.find((screen) => screen.root === root && holdsWork(screen));
    if (held) this.#show(held, without(all, held));
    else this.#showNew(root, path, this.#left(leaving));
  }

  /** Shows a screen as it was left, if it is still drawn. Those that were opened after it go. */
  returnTo(root: NativeRoot, path: string, leaving: LeavingOptions): void {
    const behind = this.#left(leaving);
    const at = behind.findLastIndex((screen) => screen.path === path);
    if (at < 0) this.#showNew(root, path, behind);
    else this.#show(behind[at]!, [...behind.slice(0, at), ...behind.slice(at + 1).filter(holdsWork)]);
  }

  /** Shows the web page under the screens. */
  uncover(leaving: LeavingOptions): void {
    batch(() => {
      this.#all.value = this.#left(leaving);
      this.#shown.value = undefined;
    });
  }

  drop(screen: NativeScreen): void {
    this.#all.value = without(this.#all.peek(), screen);
  }

  /** Removes all hidden screens, even with unsaved input. The shown one stays, or is drawn anew. */
  dropHidden({ redraws }: { readonly redraws: boolean }): void {
    const shown = this.#shown.peek();
    if (shown && redraws) this.#showNew(shown.root, shown.path, []);
    else this.#all.value = shown ? [shown] : [];
  }

  #left({ dropsShown, keepsWork }: LeavingOptions): readonly NativeScreen[] {
    const all = this.#all.peek();
    const shown = this.#shown.peek();
    const isKept = !dropsShown || (keepsWork && shown && holdsWork(shown));
    return isKept ? all : without(all, shown);
  }

  #showNew(root: NativeRoot, path: string, behind: readonly NativeScreen[]): void {
    this.#show({ id: ++this.#lastId, root, path, backHandlers: [], unsavedWork: [] }, behind);
  }

  #show(screen: NativeScreen, behind: readonly NativeScreen[]): void {
    const all = [...behind, screen];
    // The first one is mostly the start page, to which every long walk returns.
    const spare = all.slice(1, -1).filter((one) => !holdsWork(one));
    const dropped = spare.slice(0, Math.max(0, all.length - mostDrawn));
    batch(() => {
      this.#all.value = all.filter((one) => !dropped.includes(one));
      this.#shown.value = screen;
    });
  }
}
