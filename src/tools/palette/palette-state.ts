/*
 * Holds what the palette screen shows: the last readable picture with its colours, the selected
 * colour, the schemes made from it, and the list of own works. An album file and a chosen work
 * take the same path through `#show`, which loads the blob, has it read by the function given to
 * the constructor and then publishes the result. Views get read-only signals and change things
 * through the methods.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { Work } from '../../artwork/work.ts';
import { ApiError } from '../../net/api-error.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { colourSchemes } from './colour-schemes.ts';
import { OwnWorksState } from './own-works-state.ts';
import type { PictureColours } from './palette-worker.ts';

const unreadable = '这张图读不出来，换一张试试。';

interface PaletteScope extends Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'> {
  readonly images: Pick<AppScope['images'], 'load' | 'retain' | 'release'>;
  readonly deps: Pick<AppDependencies, 'pickImages'>;
}

type ReadColours = (picture: Blob, signal: AbortSignal) => Promise<PictureColours>;

/** The main colours of a picture, and colours that go with them. The picture never leaves the phone. */
export class PaletteState extends ScreenState {
  readonly #app: PaletteScope;
  readonly #readColours: ReadColours;
  readonly #picture = signal<PictureColours | undefined>(undefined);
  /** The last picture that could be read. */
  readonly picture: ReadonlySignal<PictureColours | undefined> = this.#picture;
  /**
   * Index into the colours of the current picture; it goes back to 0 with each new picture.
   */
  readonly #selected = signal(0);
  readonly selected: ReadonlySignal<number> = this.#selected;
  /**
   * Follows both the picture and the selection. Without a picture, or with an index that has no
   * colour, the list is empty.
   */
  readonly schemes = computed(() => {
    const base = this.#picture.value?.colours[this.#selected.value];
    return base ? colourSchemes(base) : [];
  });
  readonly #isReading = signal(false);
  readonly isReading: ReadonlySignal<boolean> = this.#isReading;
  readonly #areWorksShown = signal(false);
  readonly areWorksShown: ReadonlySignal<boolean> = this.#areWorksShown;
  readonly works: OwnWorksState;

  constructor(app: PaletteScope, readColours: ReadColours) {
    super();
    this.#app = app;
    this.#readColours = readColours;
    this.works = new OwnWorksState(app);
    this.include(this.works);
  }

  /**
   * When nothing is picked, the former colours and message stay untouched.
   */
  async pickAlbumImage(): Promise<void> {
    const [image] = await this.#app.deps.pickImages({ fromCamera: false, multiple: false });
    if (image) await this.#show(async () => image.blob);
  }

  toggleWorks(): void {
    this.#areWorksShown.value = !this.#areWorksShown.peek();
    // Loads when the list opens without a reply, so reopening keeps what was loaded and tries
    // again after a failed first load.
    if (this.#areWorksShown.peek() && !this.works.reply.peek()) void this.works.load();
  }

  async chooseWork(work: Work): Promise<void> {
    this.#areWorksShown.value = false;
    const { api, images } = this.#app;
    // The work happens inside the callback so that `#show` handles its errors too: a missing
    // address is a plain `Error` and ends as the general text.
    await this.#show(async () => {
      const address = api.hosts.parseTrustedUrl(work.thumbUrl.peek());
      if (!address) throw new Error('The picture has no address that may be followed.');
      // Pictures that the list has shown are on the phone already, and need no network.
      images.retain(address);
      try {
        return new Blob([await images.load(address, true)]);
      } finally {
        // Matches the `retain` above, also when loading fails; the `await` before it keeps the
        // picture held until its bytes are there.
        images.release(address);
      }
    });
  }

  selectColour(index: number): void {
    this.#selected.value = index;
  }

  /** When the user picks several pictures in a row, the last one is shown, whichever loads first. */
  async #show(load: () => Promise<Blob>): Promise<void> {
    this.#isReading.value = true;
    this.showError('');
    try {
      // A call overtaken by a newer one gets nothing here and leaves `isReading` on, because the
      // newer call is still reading and will turn it off.
      const picture = await this.newest('picture', async (signal) => this.#readColours(await load(), signal));
      if (!picture) return;
      batch(() => {
        // Set in one batch, so that no view meets the new colours with the old index, which may
        // lie beyond a shorter list.
        this.#picture.value = picture;
        this.#selected.value = 0;
        this.#isReading.value = false;
        if (picture.colours.length === 0) this.showError(unreadable);
      });
    } catch (error) {
      // `#picture` is left alone, so the former colours stay beside the message. An `ApiError`
      // brings its own text; other errors get the general one.
      this.#isReading.value = false;
      this.showError(error instanceof ApiError ? error.message : unreadable);
    }
  }
}
