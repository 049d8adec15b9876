import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { followRows, isSameValue, madeOf, originOf } from '../../../state/merge-rows.ts';
import { ScreenState } from '../../../state/screen-state.ts';
import { showSnackMessage } from '../../../ui/layers/messages.tsx';
import { showReplaced } from '../../../ui/pictures/images.tsx';
import { asJsonMap, asJsonMapList, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import type { RowTest } from '../card-changes.ts';
import type { ActionOptions, CardEditorState } from '../card-editor-state.ts';
import type { CreatorApi } from '../creator-api.ts';
import { doneOnce, type Once } from '../doubts.ts';
import type { EditorCardBlock } from '../editor-data.ts';
import type { PickedBlockImages } from './pick-block-images.tsx';
import { selectionKey, uploadFilesOf } from './upload-files.ts';

/** The form of one block. What it shows is what the service has, with all that was typed laid over it. */
export class BlockEditorState extends ScreenState {
  readonly editor: CardEditorState;
  readonly id: number;
  readonly block: ReadonlySignal<EditorCardBlock>;
  /** By another phone. What is typed from then on stays here. */
  readonly isDeleted: ReadonlySignal<boolean> = computed(() => this.editor.saves.isDeleted(this.id));
  readonly config: ReadonlySignal<JsonObject> = computed(() => this.block.value.config);
  #keyedRows: readonly JsonObject[] = [];
  #keys: readonly number[] = [];
  #lastKey = 0;
  /** A row keeps its key when others come and go, also on another phone: whoever types in it stays there. */
  readonly #rowKeys = computed(() => {
    const rows = this.rows('items');
    const keysOf = (keyed: readonly (object | undefined)[]) =>
      new Map(keyed.map((row, place) => [row && originOf(row), this.#keys[place]!]));
    let keys = keysOf(this.#keyedRows);
    // Where nothing was typed the whole list comes anew from the service.
    if (!rows.some((row) => keys.has(originOf(row))))
      keys = keysOf(followRows(this.#keyedRows, rows).rows.map((row) => row?.value));
    this.#keyedRows = rows;
    this.#keys = rows.map((row) => keys.get(originOf(row)) ?? ++this.#lastKey);
    return this.#keys;
  });
  readonly #isSending = signal(false);
  /** A picture is being added, replaced or deleted: no other such request starts meanwhile. */
  readonly isSending: ReadonlySignal<boolean> = this.#isSending;

  constructor(editor: CardEditorState, opened: EditorCardBlock) {
    super();
    this.editor = editor;
    this.id = opened.id;
    // When another phone deletes the block, its open form keeps showing the last state.
    let last = opened;
    this.block = computed(() => {
      last = editor.blockById(opened.id) ?? last;
      return last;
    });
    this.register(editor.saves.hold(opened.id));
  }

  get type(): string {
    return this.block.value.type;
  }

  text(key: string): string {
    return textOrEmpty(this.config.value[key]);
  }

  setConfigValue(key: string, value: unknown, isImmediate = false): void {
    this.editor.queueBlockChange(this.id, { config: { [key]: value } }, isImmediate);
  }

  toggleEnabled(): void {
    this.editor.queueBlockChange(this.id, { enabled: !this.block.peek().isEnabled }, true);
  }

  rows(key: string): JsonObject[] {
    return asJsonMapList(this.config.value[key]);
  }

  keyOfRow(row: number): number {
    return this.#rowKeys.value[row]!;
  }

  addRow(key: string): void {
    this.setConfigValue(key, [...this.rows(key), {}]);
  }

  deleteRow(key: string, row: number): void {
    this.setConfigValue(key, this.rows(key).toSpliced(row, 1));
  }

  /** `count`: how many rows there must be at least. */
  setInRow(key: string, row: number, field: string, value: string, count = 0): void {
    const rows = this.rows(key);
    while (rows.length < count) rows.push({});
    this.setConfigValue(
      key,
      rows.map((one, place) => (place === row ? madeOf(one, { ...one, [field]: value }) : one)),
    );
  }

  delete(): Promise<unknown> {
    return this.editor.runAction((api) => api.deleteBlock(this.id).then(() => true), {
      success: '已删除',
      onDone: () => this.editor.saves.forget(this.id),
      find: (data) => !data.blockById(this.id) || undefined,
    });
  }

  get mediaPath(): string {
    return `/u/${encodeURIComponent(this.editor.data.value?.username ?? '')}/media/${this.id}`;
  }

  /** The address of the picture at that place. */
  picturePath(place: number): string {
    const shown = asJsonMapList(asJsonMap(this.block.value.shown?.config).images);
    return place < shown.length ? textOrEmpty(shown[place]!.image_url) : `${this.mediaPath}/${place}`;
  }

  /** How many more pictures the block takes. */
  get freeSlots(): number {
    return (this.editor.data.value?.catalog.slotsOf(this.type) ?? 9) - this.rows('images').length;
  }

  addImages(picked: PickedBlockImages): Promise<void> {
    let refusals: readonly string[] = [];
    const added = picked.leftOut ? `图片已添加，还有 ${picked.leftOut} 张没有空位` : '图片已添加';
    return this.#runImageAction(
      async (api) => {
        if (picked.imageIds.length > 0) await api.addBlockImageRefs(this.id, picked.imageIds);
        else refusals = await api.uploadBlockImages(this.id, await uploadFilesOf(picked.files, 'images'));
      },
      {
        success: () => refusals.join('\n') || added,
        once: this.#picturesOnce(`add ${selectionKey(picked)}`),
      },
    );
  }

  replaceImage({ files, imageIds }: PickedBlockImages): Promise<void> {
    return this.#runImageAction(
      async (api) => {
        if (imageIds.length > 0) await api.addBlockImageRefs(this.id, imageIds);
        else await api.uploadBlockImage(this.id, (await uploadFilesOf(files, 'image'))[0]);
      },
      { success: '图片已更换', onDone: () => this.#showReplaced() },
    );
  }

  /**
   * The service deletes pictures by their place in the list. Another phone may have deleted one before it, so
   * the list is read again first.
   */
  deleteImage(place: number): Promise<void> {
    const shown = this.rows('images');
    const { id } = shown[place]!;
    const isIt: RowTest = (row, at) => (id === undefined ? at === place : asJsonMap(row).id === id);
    let now: readonly JsonObject[] = shown;
    let isUnclear = false;
    return this.#runImageAction(
      async (api) => {
        // A picture without an id is found by its place, if the list is still the one on the screen.
        isUnclear = id === undefined && !this.#areAsSaved(now, shown.length);
        const present = isUnclear ? -1 : now.findIndex(isIt);
        if (present >= 0) await api.deleteBlockImage(this.id, present);
      },
      {
        onDone: () => {
          if (isUnclear) {
            showSnackMessage('图片刚有变化，请重新选择。');
            return;
          }
          this.editor.saves.imageDeleted(this.id, isIt);
          this.#showReplaced();
        },
        once: doneOnce(`remove ${id ?? `${place} of ${shown.length}`} in ${this.id}`, (data) => {
          now = asJsonMapList(data.blockById(this.id)?.config.images);
          return id === undefined ? now.length : now.some(isIt);
        }),
      },
    );
  }

  /** Whether the list is unchanged: `count` pictures, with the captions that were last saved from here. */
  #areAsSaved(images: readonly JsonObject[], count: number): boolean {
    const { images: saved } = asJsonMap(this.editor.saves.savedOf(this.id).config);
    const captions = (rows: readonly JsonObject[]) => rows.map(({ caption }) => textOrEmpty(caption));
    return images.length === count && isSameValue(captions(images), captions(asJsonMapList(saved)));
  }

  /** Addresses stay while other pictures take their places: cached pictures have to load again. */
  #showReplaced(): void {
    showReplaced(this.mediaPath);
    for (const place of this.rows('images').keys()) showReplaced(`${this.mediaPath}/${place}`);
  }

  #picturesOnce(what: string): Once<void> {
    const shown = this.rows('images').length;
    return doneOnce(
      `${what} of ${shown} in ${this.id}`,
      (data) => asJsonMapList(data.blockById(this.id)?.config.images).length,
    );
  }

  async #runImageAction(
    action: (api: CreatorApi) => Promise<void>,
    options: ActionOptions<void>,
  ): Promise<void> {
    if (this.#isSending.peek()) return;
    this.#isSending.value = true;
    try {
      await this.editor.runAction(action, options);
    } finally {
      this.#isSending.value = false;
    }
  }
}
