import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { openArtworkFromList } from '../../artwork/open-artwork.ts';
import { rowOfPictures } from '../../artwork/viewer/row-of-pictures.ts';
import type { Work } from '../../artwork/work.ts';
import { worksOf } from '../../artwork/work-store.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { asJsonMap } from '../../values/json.ts';
import type { QueueItem } from '../reference-queue.ts';

type CompareApp = Pick<AppScope, 'api' | 'openPath' | 'isNativeFeatureOn'>;

const largestScale = 4;

/** The pictures of a queue one by one, as they are held up against the scene. */
export class ReferenceCompareState extends ScreenState {
  readonly #app: CompareApp;
  readonly items: readonly QueueItem[];
  readonly #pictures: ReturnType<typeof rowOfPictures>;
  readonly #isMirrored = signal(false);
  /** Stays so from picture to picture. */
  readonly isMirrored: ReadonlySignal<boolean> = this.#isMirrored;
  readonly #showsLighting = signal(false);
  /** The lighting diagram shows in place of the picture. */
  readonly showsLighting: ReadonlySignal<boolean> = this.#showsLighting;
  /** The lighting diagram of the picture in view; empty when it has none. */
  readonly diagram = computed(() => this.items[this.place.value]?.lightingUrl ?? '');

  constructor(app: CompareApp, items: readonly QueueItem[], start: number) {
    super();
    this.#app = app;
    this.items = items;
    this.#pictures = rowOfPictures(items.length, start, largestScale);
    // The next picture shows itself first, not its diagram.
    this.register(
      this.place.subscribe(() => {
        this.#showsLighting.value = false;
      }),
    );
  }

  get row() {
    return this.#pictures.row;
  }

  get place() {
    return this.#pictures.place;
  }

  toggleMirror(): void {
    if (!this.#showsLighting.peek()) this.row.zoom.mirror();
    this.#isMirrored.value = !this.#isMirrored.peek();
  }

  toggleLighting(): void {
    this.row.zoom.reset();
    this.#showsLighting.value = !this.#showsLighting.peek();
  }

  /** The work in view. `moment: 0`: the queue's record must not overwrite what has loaded since. */
  get work(): Work {
    const works = worksOf(this.#app.api);
    return works.put(this.items[this.place.peek()]?.json ?? {}, { ...works.asking, moment: 0 });
  }

  /** An analysis is made on the work's own page, where its price is told. */
  async offerAnalysis(work: Work): Promise<void> {
    if (this.items[this.place.peek()]?.isHidden) {
      showSnackMessage('这张图不可见。');
      return;
    }
    const rights = asJsonMap(work.json.peek().capabilities);
    // When the queue's record lacks the user's rights, the work's own page tells them.
    if (Object.keys(rights).length > 0 && !work.can('can_pose_generate')) {
      showSnackMessage('这张图还没有动作分析。');
      return;
    }
    const isWanted = await showConfirmDialog({
      title: '动作分析',
      message: '这张图还没有动作分析。到作品详情里生成（会按积分规则扣积分）？',
      confirmLabel: '去详情',
      confirmTestId: 'rq-pose-detail',
    });
    if (isWanted && this.isShown) openArtworkFromList(this.#app, [work], 0);
  }
}
