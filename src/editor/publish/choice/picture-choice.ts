import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { onWorksPublished } from '../../../artwork/published-works.ts';
import type { Work } from '../../../artwork/work.ts';
import { WorkList } from '../../../artwork/work-list.ts';
import { lightenPicture } from '../../../images/pixels/lighten-picture.ts';
import type { AppDependencies } from '../../../platform/dependencies.ts';
import { type ErrorRecovery, ScreenState } from '../../../state/screen-state.ts';
import { showSnackMessage } from '../../../ui/layers/messages.tsx';
import type { PickedEntry } from '../../session/editor-session.ts';
import type { ImageSource } from '../../session/recipes.ts';
import type { PublishApi } from '../publish-api.ts';

/** A photo from this phone. It is never uploaded. */
export interface DevicePick extends PickedEntry {
  /** A small copy; `undefined` until it is drawn. If that fails, it is the photo itself. */
  readonly thumb: ReadonlySignal<Blob | undefined>;
}

interface WorkPick {
  readonly work: Work;
  readonly source: ImageSource;
}

/** For tiles of 96 px on the sharpest screens. */
const thumbSide = 384;

export type ChoiceSource = 'works' | 'device';

interface ChoiceOptions {
  readonly api: Pick<PublishApi, 'fetchProfileWorks'>;
  readonly phone: Pick<AppDependencies, 'pickImages'>;
  readonly maxImages: ReadonlySignal<number>;
  readonly recover: ErrorRecovery;
}

/** The pictures for the post: the user's works and photos from the phone, with one limit for both. */
export class PictureChoice extends ScreenState {
  readonly #phone: Pick<AppDependencies, 'pickImages'>;
  readonly maxImages: ReadonlySignal<number>;
  readonly list: WorkList;
  readonly works = computed(() => this.list.works.value?.filter((work) => !work.takenDown.value) ?? []);
  readonly #source = signal<ChoiceSource>('works');
  /** Which tab is open. */
  readonly source: ReadonlySignal<ChoiceSource> = this.#source;
  readonly #tapped = signal<readonly WorkPick[]>([]);
  readonly #workPicks = computed(() =>
    this.#tapped.value.filter(({ work }) => !work.gone.value && !work.takenDown.value),
  );
  /** In the order in which they were tapped. */
  readonly chosenWorks = computed(() => this.#workPicks.value.map(({ work }) => work));
  readonly #devicePicks = signal<readonly DevicePick[]>([]);
  /** In the order in which they were picked. */
  readonly devicePicks: ReadonlySignal<readonly DevicePick[]> = this.#devicePicks;
  readonly count = computed(() => this.chosenWorks.value.length + this.devicePicks.value.length);
  /** The sources of all chosen pictures, in their order. */
  readonly sources = computed(() =>
    [...this.#workPicks.value, ...this.devicePicks.value].map(({ source }) => source),
  );
  #deviceCounter = 0;
  /** Without it, a double tap would open two pickers. */
  #isPicking = false;

  constructor({ api, phone, maxImages, recover }: ChoiceOptions) {
    super();
    this.#phone = phone;
    this.maxImages = maxImages;
    this.list = new WorkList({
      fetch: (_query, cursor, signal) => api.fetchProfileWorks(cursor, signal),
      recover,
    });
    this.include(this.list);
    this.register(onWorksPublished(() => void this.list.load(undefined)));
  }

  select(source: ChoiceSource): void {
    this.#source.value = source;
  }

  toggleWork(work: Work): void {
    const picks = this.#workPicks.peek();
    const others = picks.filter((pick) => pick.work !== work);
    if (others.length < picks.length) this.#tapped.value = others;
    else if (this.#hasRoom()) {
      const { imageId } = work;
      const source = { kind: 'work', key: `w:${imageId}`, workId: imageId, label: '' } as const;
      this.#tapped.value = [...picks, { work, source }];
    }
  }

  async addDeviceImages(): Promise<void> {
    if (this.#isPicking) return;
    this.#isPicking = true;
    const files = await this.#phone.pickImages({ fromCamera: false }).finally(() => {
      this.#isPicking = false;
    });
    for (const { name, blob } of this.isShown ? files : []) {
      if (!this.#hasRoom()) return;
      const thumb = signal<Blob | undefined>(undefined);
      const source = {
        kind: 'device',
        key: `d:${++this.#deviceCounter}`,
        workId: '',
        label: name,
        blob,
      } as const;
      this.#devicePicks.value = [...this.#devicePicks.peek(), { source, thumbUrl: '', thumb }];
      lightenPicture(blob, this.closed, thumbSide).then(
        (small) => {
          thumb.value = small;
        },
        () => {},
      );
    }
  }

  removeDeviceImage(pick: DevicePick): void {
    this.#devicePicks.value = this.#devicePicks.peek().filter((other) => other !== pick);
  }

  /** Deselects the pictures with these sources. */
  drop(sourceKeys: readonly string[]): void {
    const isLeft = ({ source }: { readonly source: ImageSource }) => !sourceKeys.includes(source.key);
    this.#tapped.value = this.#tapped.peek().filter(isLeft);
    this.#devicePicks.value = this.#devicePicks.peek().filter(isLeft);
  }

  clear(): void {
    this.#tapped.value = [];
    this.#devicePicks.value = [];
  }

  /** The chosen pictures for the editor. */
  entries(): readonly PickedEntry[] {
    const works = this.#workPicks
      .peek()
      .map(({ work, source }): PickedEntry => ({ source, thumbUrl: work.thumbUrl.peek() }));
    return [...works, ...this.#devicePicks.peek()];
  }

  #hasRoom(): boolean {
    const hasRoom = this.count.peek() < this.maxImages.peek();
    if (!hasRoom) showSnackMessage(`最多选 ${this.maxImages.peek()} 张。`);
    return hasRoom;
  }
}
