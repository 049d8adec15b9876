import { type ReadonlySignal, signal } from '@preact/signals';
import type { PhotoLibrary } from '../../platform/photo-library.ts';
import { ScreenState } from '../../state/screen-state.ts';

/** Whether photos are picked in the app's own gallery, from a folder of this phone, or in the system's picker. */
export class PhotoFolderState extends ScreenState {
  readonly #library: PhotoLibrary;
  readonly #isChosen = signal(false);
  readonly isChosen: ReadonlySignal<boolean> = this.#isChosen;

  constructor(library: PhotoLibrary) {
    super();
    this.#library = library;
  }

  async load(): Promise<void> {
    this.#isChosen.value = (await this.#library.permission()) !== 'unavailable';
  }

  /** On: the user chooses the folder, or cancels that. */
  async use(isWanted: boolean): Promise<void> {
    await (isWanted ? this.#library.choose() : this.#library.forget());
    await this.load();
  }
}
