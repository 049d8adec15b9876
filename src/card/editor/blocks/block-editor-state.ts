import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../../net/api-error.ts';
import { followRows, isSameValue, madeOf, originOf } from '../../../state/merge-rows.ts';
import { ScreenState } from '../../../state/screen-state.ts';
import { showReplaced } from '../../../ui/pictures/images.tsx';
import { asJsonMap, asJsonMapList, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import type { ActionOptions, CardEditorState } from '../card-editor-state.ts';
import type { CardPart, RowTest } from '../card-part.ts';
import type { CreatorApi } from '../creator-api.ts';
import { type CardEditorData, EditorCardBlock } from '../editor-data.ts';
import type { PickedBlockImages } from './pick-block-images.tsx';
import { selectionKey, uploadFilesOf } from './upload-files.ts';

/** The form of one block. What it shows is what the service has, with all that was typed laid over it. */
export class BlockEditorState extends ScreenState {
  readonly editor: CardEditorState;
  readonly id: number;
  readonly #part: CardPart;
  readonly block: ReadonlySignal<EditorCardBlock>;
  /** By another phone. What is typed from then on stays here. */
  readonly isDeleted: ReadonlySignal<boolean>;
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
    this.#part = editor.saves.part(this.id);
    this.isDeleted = this.#part.isDeleted;
    this.block = computed(
      () => new EditorCardBlock(this.#part.inForm.value, editor.data.value?.blockById(this.id)?.shown),
    );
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
      onDone: () => this.#part.forget(),
      once: { what: `delete ${this.id}`, find: (data) => !data.blockById(this.id) || undefined },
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
        once: {
          what: `add ${selectionKey(picked)} to ${this.id}`,
          find: (now, shown) => this.#imagesIn(now).length > this.#imagesIn(shown).length || undefined,
        },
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
    const { saves } = this.editor;
    const shown = this.rows('images');
    const { id } = shown[place]!;
    const isIt: RowTest = (row, at) => (id === undefined ? at === place : asJsonMap(row).id === id);
    return this.#runImageAction(
      async (api) => {
        const before = this.#savedCaptions;
        await saves.look();
        const now = this.#savedCaptions;
        // A picture without an id is found by its place, if the list is still the one on the screen.
        if (id === undefined && (now.length !== shown.length || !isSameValue(now, before)))
          throw new ApiError(0, 'arrived', '图片刚有变化，请重新选择。');
        const present = this.#imagesIn(saves.data.peek()!).findIndex(isIt);
        if (present >= 0) await api.deleteBlockImage(this.id, present);
      },
      {
        onDone: () => {
          this.#part.dropPicture(isIt);
          this.#showReplaced();
        },
        once: {
          what: `remove ${id ?? place} of ${this.id}`,
          find: (data, before) => {
            const now = this.#imagesIn(data);
            return (
              (id === undefined ? now.length < this.#imagesIn(before).length : !now.some(isIt)) || undefined
            );
          },
        },
      },
    );
  }

  #imagesIn(data: CardEditorData): readonly JsonObject[] {
    return asJsonMapList(data.blockById(this.id)?.config.images);
  }

  /** As the service has them, as far as this phone knows. */
  get #savedCaptions(): readonly string[] {
    const { images } = asJsonMap(this.#part.saved.config);
    return asJsonMapList(images).map(({ caption }) => textOrEmpty(caption));
  }

  /** Addresses stay while other pictures take their places: cached pictures have to load again. */
  #showReplaced(): void {
    showReplaced(this.mediaPath);
    for (const place of this.rows('images').keys()) showReplaced(`${this.mediaPath}/${place}`);
  }

  async #runImageAction(
    action: (api: CreatorApi) => Promise<void>,
    options: ActionOptions<true>,
  ): Promise<void> {
    if (this.#isSending.peek()) return;
    this.#isSending.value = true;
    try {
      await this.editor.runAction((api) => action(api).then(() => true as const), options);
    } finally {
      this.#isSending.value = false;
    }
  }
}
