import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { EditorImage } from '../session/editor-image.ts';
import type { EditorSession } from '../session/editor-session.ts';
import { CanvasGestures } from './canvas-gestures.ts';
import { CollageState } from './collage-state.ts';
import { MaskState } from './mask-state.ts';
import { SliceState } from './slice-state.ts';
import { StageCanvas } from './stage-canvas.ts';
import { StagePicture } from './stage-picture.ts';
import { pictureSideFor, type StageRoom } from './stage-room.ts';

export type EditorPanel = 'collage' | 'slice' | 'mask';

/** The state of the open editor: the selected picture and panel. All edits are in the session. */
export class ImageEditorState extends ScreenState {
  readonly session: EditorSession;
  readonly #panel = signal<EditorPanel>('collage');
  readonly panel: ReadonlySignal<EditorPanel> = this.#panel;
  readonly #selectedId = signal('');
  /** The picture that is cut and marked; `undefined` when there are none. */
  readonly selected = computed(() => {
    const images = this.session.images.value;
    return images.find(({ id }) => id === this.#selectedId.value) ?? images[0];
  });
  readonly stage: StagePicture;
  /** The selected picture in the best quality that is loaded. */
  readonly picture = computed(
    () => this.stage.shown.value?.picture ?? this.selected.value?.preview.value?.picture,
  );
  readonly collage: CollageState;
  readonly slice: SliceState;
  readonly mask: MaskState;
  readonly gestures: CanvasGestures;
  readonly canvas: StageCanvas;
  readonly isLoading = computed(() =>
    this.panel.value === 'collage' ? this.session.previews.isLoading.value : this.stage.isLoading.value,
  );
  readonly #refusals = signal(0);
  /** Counts refused edits, so that the page notices a second refusal with the same text. */
  readonly refusals: ReadonlySignal<number> = this.#refusals;
  /** The message below the panel. */
  readonly message = computed(() => {
    if (this.errorText.value) return this.errorText.value;
    if (this.panel.value !== 'collage') return this.stage.problem.value;
    return this.session.images.value.find(({ problem }) => problem.value)?.problem.value ?? '';
  });

  constructor(session: EditorSession, room: StageRoom) {
    super();
    this.session = session;
    session.previews.setSide(pictureSideFor(room));
    this.mask = new MaskState(session);
    // A running edit goes on while nobody sees the editor.
    const wanted = computed(() =>
      (session.isSeen.value || this.busy.value) && this.panel.value !== 'collage'
        ? this.selected.value
        : undefined,
    );
    this.stage = new StagePicture(
      wanted,
      session.sources,
      session.startWork(),
      () => session.previews.side,
      (image, count) => this.mask.takeBackLost(image, count),
    );
    this.collage = new CollageState(this);
    this.slice = new SliceState(this);
    this.canvas = new StageCanvas(
      room,
      computed(() => {
        const isPicture = this.panel.value !== 'collage';
        const content = isPicture ? this.picture.value : this.collage.layout.value;
        return content && { width: content.width, height: content.height, isPicture };
      }),
    );
    this.gestures = new CanvasGestures(this);
    session.previews.leaveOut(() => wanted.peek());
    this.register(() => {
      this.stage.close();
      this.canvas.close();
      session.previews.leaveOut(() => undefined);
    });
    this.register(session.settleWith(() => this.collage.settle()));
  }

  setRoom(room: StageRoom): void {
    this.session.previews.setSide(pictureSideFor(room));
    // When the phone is rotated, a half-drawn mark would be in the wrong place.
    if (this.canvas.setRoom(room)) this.gestures.forget();
  }

  selectPanel(panel: EditorPanel): void {
    if (panel === this.#panel.peek()) return;
    batch(() => {
      this.#panel.value = panel;
      this.#reload();
    });
  }

  select(image: EditorImage): void {
    batch(() => {
      this.#selectedId.value = image.id;
      // In the collage panel selecting changes nothing on the stage, but a failed picture is loaded again.
      if (this.#panel.peek() !== 'collage' || image.problem.peek()) this.#reload();
    });
  }

  #reload(): void {
    this.gestures.forget();
    this.canvas.zoom.reset();
    this.showError('');
    this.retry();
  }

  /** Loads failed pictures again. */
  retry(): void {
    this.session.previews.retry();
    this.stage.retry();
  }

  remove(image: EditorImage): void {
    const images = this.session.images.peek();
    if (images.length < 2) {
      showSnackMessage('至少留一张');
      return;
    }
    const index = images.indexOf(image);
    const next = image === this.selected.peek() ? (images[index + 1] ?? images[index - 1]) : undefined;
    batch(() => {
      this.session.removeImage(image);
      if (next) this.#selectedId.value = next.id;
      this.#reload();
    });
  }

  /** Swaps the picture with its neighbour. */
  move(image: EditorImage, by: -1 | 1): void {
    batch(() => {
      this.session.moveImage(image, by);
      this.#reload();
    });
  }

  /**
   * Runs an edit that adds `more` pictures. `change` may return the reason why it did nothing. Other edits
   * are blocked meanwhile: the result would differ from what the screen showed.
   */
  async edit(more: number, change: () => Promise<string | undefined>): Promise<void> {
    await this.run(async () => {
      // Refuse before anything is drawn, not after.
      const refusal = this.session.refusalOf(more);
      const message =
        refusal ??
        (await this.session.change(change).catch((error: unknown) => {
          if (error instanceof ApiError) throw error;
          return '图片读取失败，请稍后再试。';
        }));
      if (!message) return;
      this.showError(message);
      this.#refusals.value++;
    });
  }
}
