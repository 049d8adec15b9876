/*
 * Holds what the photo picker shows and does: the albums, the photos of the open album listed page
 * by page, and the selection in the order of the taps. `load` fetches the albums and hands one to
 * `#show`, which resets the paging and asks `loadNextPage` for the first page; scrolling on needs
 * further calls of the latter. The selection is separate from the open album, so it survives a
 * change of album. `confirm` turns the chosen paths into images and passes them to the callback
 * that ends the picker.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { PickedImage } from '../../platform/dependencies.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { makePreview } from '../pictures/previews.ts';
import { galleryAlbumNames } from './album-names.ts';
import type { GalleryAccess, GalleryAlbum } from './gallery-access.ts';
import { ThumbnailQueue } from './thumbnail-queue.ts';

interface GalleryPick {
  readonly gallery: GalleryAccess;
  /** How many can be chosen, if that is limited. */
  readonly largest: number | undefined;
  /** The user has allowed the app to see some of the photos only. */
  readonly isLimited: boolean;
}

const loadFailed = '读取相册失败，请稍后再试。';

/** The app's own photo picker: albums, and a selection that keeps its order. */
export class GalleryPickerState extends ScreenState {
  readonly #gallery: GalleryAccess;
  readonly largest: number | undefined;
  readonly #onDone: (images: readonly PickedImage[]) => void;
  readonly thumbnails: ThumbnailQueue;
  /**
   * Fields are set from top to bottom, so a private signal must stand above the read-only view of
   * it.
   */
  readonly #albums = signal<readonly GalleryAlbum[]>([]);
  readonly albums: ReadonlySignal<readonly GalleryAlbum[]> = this.#albums;
  readonly #names = computed(() => galleryAlbumNames(this.#albums.value));
  readonly #current = signal<GalleryAlbum | undefined>(undefined);
  readonly current: ReadonlySignal<GalleryAlbum | undefined> = this.#current;
  readonly #assets = signal<readonly string[]>([]);
  /** The photos of the album that have been listed so far. */
  readonly assets: ReadonlySignal<readonly string[]> = this.#assets;
  readonly #selection = signal<readonly string[]>([]);
  readonly selection: ReadonlySignal<readonly string[]> = this.#selection;
  readonly #isLoading = signal(true);
  readonly isLoading: ReadonlySignal<boolean> = this.#isLoading;
  readonly #isLimited;
  readonly isLimited: ReadonlySignal<boolean>;
  readonly #isPanelOpen = signal(false);
  readonly isPanelOpen: ReadonlySignal<boolean> = this.#isPanelOpen;
  /**
   * Without a limit this stays false; with `largest` 3 it turns true at the third photo.
   */
  readonly isAtLimit = computed(
    () => this.largest !== undefined && this.#selection.value.length >= this.largest,
  );
  /**
   * Gives "已选 2 / 3 张" with a limit of 3, and "已选 2 张" without one.
   */
  readonly countText = computed(() => {
    const most = this.largest === undefined ? '' : ` / ${this.largest}`;
    return `已选 ${this.#selection.value.length}${most} 张`;
  });
  #nextPage = 0;
  #hasMore = false;
  #isPaging = false;

  constructor(
    { gallery, largest, isLimited }: GalleryPick,
    onDone: (images: readonly PickedImage[]) => void,
  ) {
    super();
    this.#gallery = gallery;
    this.largest = largest;
    this.#onDone = onDone;
    this.#isLimited = signal(isLimited);
    this.isLimited = this.#isLimited;
    // A file that can't be read passes on as `undefined`, which the queue reports to its
    // requesters as unreadable.
    this.thumbnails = new ThumbnailQueue(async (path, size) => {
      const file = await gallery.library.read(path);
      return file && makePreview(file, size, this.closed);
    });
    this.register(() => this.thumbnails.dispose());
  }

  labelOf(album: GalleryAlbum | undefined): string {
    return (album && this.#names.value.get(album.id)) ?? '最近项目';
  }

  /** Keeps the current album open, if it still exists. */
  async load(): Promise<void> {
    this.#isLoading.value = true;
    this.showError('');
    try {
      const albums = await this.newest('albums', () => this.#gallery.listAlbums());
      if (!albums) return;
      this.#albums.value = albums;
      // Runs after the new listing, as `hasStill` has to judge by that. The rest keeps its order,
      // so the numbers close up.
      this.#selection.value = this.#selection.peek().filter((path) => this.#gallery.hasStill(path));
      // Falls back to the first album when the open one has gone; with no albums at all `#show`
      // gets `undefined` and ends the loading.
      await this.#show(albums.find(({ id }) => id === this.#current.peek()?.id) ?? albums[0]);
    } catch {
      this.#fail();
    }
  }

  #fail(): void {
    this.#isLoading.value = false;
    // Photos that are already listed are worth more than an error text, so they stay without one.
    if (this.#assets.peek().length === 0) this.showError(loadFailed);
  }

  async #show(album: GalleryAlbum | undefined): Promise<void> {
    // In one batch, so that nobody sees the new album with the photos of the old one.
    batch(() => {
      this.#current.value = album;
      this.#assets.value = [];
      this.#isLoading.value = album !== undefined;
    });
    this.#nextPage = 0;
    this.#hasMore = album !== undefined;
    // A page of the previous album may still be on its way; without this reset `loadNextPage`
    // would return at once.
    this.#isPaging = false;
    await this.loadNextPage();
  }

  /** A page of an album that was left meanwhile is dropped. */
  async loadNextPage(): Promise<void> {
    const album = this.#current.peek();
    if (!album || this.#isPaging || !this.#hasMore) return;
    this.#isPaging = true;
    try {
      const page = await this.newest('page', () => this.#gallery.listAssets(album, this.#nextPage));
      // A newer request has taken over, and `#isPaging` now belongs to that one, so it must not be
      // cleared here.
      if (!page) return;
      this.#nextPage++;
      this.#hasMore = page.hasMore;
      batch(() => {
        // Pages can overlap when the library changes between them: [a, b] and [b, c] give [a, b,
        // c].
        this.#assets.value = [...new Set([...this.#assets.peek(), ...page.assets])];
        this.#isLoading.value = false;
      });
    } catch {
      // Stops further paging until `#show` starts an album afresh.
      this.#hasMore = false;
      this.#fail();
    }
    this.#isPaging = false;
  }

  togglePanel(): void {
    this.#isPanelOpen.value = !this.#isPanelOpen.peek();
  }

  openAlbum(album: GalleryAlbum): void {
    this.#isPanelOpen.value = false;
    // Tapping the open album only closes the panel. Nothing awaits `#show`, since `loadNextPage`
    // catches failures of the listing itself.
    if (album.id !== this.#current.peek()?.id) void this.#show(album);
  }

  /** Its number in the selection, from 1 on; 0 if it isn't selected. */
  numberOf(asset: string): number {
    // `indexOf` gives -1 for a missing photo, hence 0. Reading `value` instead of `peek()` lets
    // the badges follow the selection.
    return this.#selection.value.indexOf(asset) + 1;
  }

  toggle(asset: string): void {
    const chosen = this.#selection.peek();
    // Comes before the check of the limit, so that a full selection can still be reduced.
    if (chosen.includes(asset)) this.#selection.value = chosen.filter((one) => one !== asset);
    else if (this.isAtLimit.peek()) showSnackMessage(`最多可选 ${this.largest} 张。`);
    else this.#selection.value = [...chosen, asset];
  }

  async confirm(): Promise<void> {
    const chosen = this.#selection.peek();
    if (chosen.length === 0) return;
    await this.run(async () => {
      const images: PickedImage[] = [];
      for (const asset of chosen) {
        // One at a time, which keeps the order of the taps; a failure costs that photo only and
        // not the others.
        const image = await this.#gallery.resolvePickedImage(asset).catch(() => undefined);
        if (image) images.push(image);
      }
      // The page may have closed during the reading, and then neither a message nor a result is
      // due.
      if (!this.isShown) return;
      const lost = chosen.length - images.length;
      // Returns without calling `#onDone`, so the picker stays open for another choice.
      if (images.length === 0) return showSnackMessage('选中的图片读不到了（可能已被删除），请重新选择。');
      if (lost > 0) showSnackMessage(`有 ${lost} 张图片读不到了（可能已被删除），已跳过。`);
      this.#onDone(images);
    });
  }

  /** "管理可访问的照片" */
  async manageLimitedAccess(): Promise<void> {
    const permission = await this.#gallery.library.choose();
    if (!this.isShown) return;
    // Without access there is nothing left to pick from, so the picker ends with an empty result.
    if (permission !== 'full' && permission !== 'limited') return this.#onDone([]);
    this.#isLimited.value = permission === 'limited';
    this.#isPanelOpen.value = false;
    // Another folder may have photos of the same names.
    this.thumbnails.dispose();
    await this.load();
  }
}
