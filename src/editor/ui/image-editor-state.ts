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

/** The editor over a session: what is selected, and which of its panels is open. */
export class ImageEditorState extends ScreenState {
  readonly session: EditorSession;
  readonly #panel = signal<EditorPanel>('collage');
  readonly panel: ReadonlySignal<EditorPanel> = this.#panel;
  readonly #selectedId = signal('');
  /** The picture that is cut and marked. Nothing when there are none. */
  readonly selected = computed(() => {
    const images = this.session.images.value;
    return images.find(({ id }) => id === this.#selectedId.value) ?? images[0];
  });
  readonly stage: StagePicture;
  /** The selected picture, as sharp as it is there by now. */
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
  /** How often an edit was refused: one that is tried again gets the same words. */
  readonly refusals: ReadonlySignal<number> = this.#refusals;
  /** What there is to say under the panel. */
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
    // What is being made goes on while nobody sees the editor.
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
    // What a finger has drawn by the time the phone is turned would come to lie elsewhere.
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
      // A collage shows the same pictures, whichever is selected; one that is missing there is tried again.
      if (this.#panel.peek() !== 'collage' || image.problem.peek()) this.#reload();
    });
  }

  #reload(): void {
    this.gestures.forget();
    this.canvas.zoom.reset();
    this.showError('');
    this.retry();
  }

  /** Asks again for pictures that did not come. */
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

  /** Changes places with a neighbour. */
  move(image: EditorImage, by: -1 | 1): void {
    batch(() => {
      this.session.moveImage(image, by);
      this.#reload();
    });
  }

  /**
   * Runs what lets the list grow by so many; it may give a reason why it did not. Nothing else can be done meanwhile:
   * files would differ from what was on the screen.
   */
  async edit(more: number, change: () => Promise<string | undefined>): Promise<void> {
    await this.run(async () => {
      // Nobody waits for pictures that can't be taken.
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
