import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { ScreenState } from '../../state/screen-state.ts';
import {
  type ArrangeStep,
  arrangeableIds,
  hideEntry,
  moveEntry,
  pinEntry,
  regroup,
  showEntry,
  unpinEntry,
} from './arranging.ts';
import { entryWithId, type MiniAppEntry, type MiniAppsLayout, type PageOrder } from './mini-apps-layout.ts';

export interface ArrangeRow {
  readonly id: string;
  readonly label: string;
  readonly icon: MiniAppEntry['icon'];
  readonly isPinned: boolean;
  readonly isHidden: boolean;
}

/** The page "更多" while the user rearranges it. Nothing is saved before the user says so. */
export class ArrangeState extends ScreenState {
  readonly #layout: MiniAppsLayout;
  readonly #arrangeable: ReadonlySet<string>;
  readonly #lists = signal<PageOrder>({ order: [], pinned: [], hidden: [] });
  readonly #steps: ArrangeStep[] = [];

  readonly rows: ReadonlySignal<readonly ArrangeRow[]> = computed(() => {
    const { order, pinned, hidden } = this.#lists.value;
    return order
      .filter((id) => this.#arrangeable.has(id))
      .map((id) => {
        const entry = entryWithId(this.#layout, id);
        return {
          id,
          label: entry?.label || id,
          icon: entry?.icon ?? [],
          isPinned: pinned.includes(id),
          isHidden: hidden.includes(id),
        };
      });
  });

  constructor(layout: MiniAppsLayout) {
    super();
    this.#layout = layout;
    this.#arrangeable = arrangeableIds(layout);
    this.#lists.value = regroup(layout);
  }

  /** All changes made here. They are applied to the layout that the service has when they are saved. */
  get steps(): readonly ArrangeStep[] {
    return this.#steps;
  }

  /** True once it is saved and the sheet may close; till then it keeps all that was done in it. */
  async finish(save: () => Promise<boolean>): Promise<boolean> {
    let isSaved = false;
    await this.run(async () => {
      isSaved = await save();
    });
    return isSaved;
  }

  #do(step: ArrangeStep): void {
    this.#steps.push(step);
    this.#lists.value = regroup(step(this.#lists.value, this.#arrangeable));
  }

  move(from: number, to: number): void {
    const ids = this.rows.peek().map(({ id }) => id);
    const id = ids[from];
    if (id === undefined) return;
    const order = ids.toSpliced(from, 1).toSpliced(to, 0, id);
    this.#do(moveEntry(id, order[to - 1], order[to + 1]));
  }

  togglePin({ id, isPinned }: ArrangeRow): void {
    this.#do(isPinned ? unpinEntry(id) : pinEntry(id));
  }

  toggleHidden({ id, isHidden }: ArrangeRow): void {
    this.#do(isHidden ? showEntry(id) : hideEntry(id));
  }
}
