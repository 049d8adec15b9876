import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { Tag, TagTree } from '../../state/tag-catalogue.ts';

/** How a required family has to be chosen from, by its name: "exactly_one" or "leaf". */
export type RequiredModes = (rootName: string) => string;

/** The tags chosen for a work, and how far each family is opened to choose from. */
export class TagSelection {
  readonly #ids = signal<ReadonlySet<number>>(new Set());
  /** The chosen tags, in the order in which they were chosen. */
  readonly ids: ReadonlySignal<ReadonlySet<number>> = this.#ids;
  readonly #openPaths = signal<ReadonlyMap<number, readonly number[]>>(new Map());
  /** For each root: the tags below it whose children are shown, from the top down. */
  readonly openPaths: ReadonlySignal<ReadonlyMap<number, readonly number[]>> = this.#openPaths;
  readonly #marks = new Map<number, ReadonlySignal<boolean>>();

  constructor(ids: Iterable<number> = []) {
    this.#ids.value = new Set(ids);
  }

  /** One signal for each tag, so that a tap redraws only its chip. */
  isSelected(tagId: number): ReadonlySignal<boolean> {
    const mark = this.#marks.get(tagId) ?? computed(() => this.#ids.value.has(tagId));
    this.#marks.set(tagId, mark);
    return mark;
  }

  /** Takes these in place of all chosen before, as far as the tree knows them. */
  replace(tree: TagTree, ids: Iterable<number>): void {
    batch(() => {
      this.#ids.value = new Set([...ids].filter((id) => tree.tagById(id)));
      this.rebuildOpenPaths(tree);
    });
  }

  /** Replaces the chosen tags of one family. */
  replaceFamily(tree: TagTree, rootId: number, ids: readonly number[]): void {
    const others = [...this.#ids.peek()].filter((id) => tree.rootTagIdOf(id) !== rootId);
    this.replace(tree, [...others, ...ids]);
  }

  /** The chosen tags of one family, in the order in which they were chosen. */
  idsUnder(tree: TagTree, rootId: number): number[] {
    return [...this.#ids.value].filter((id) => tree.rootTagIdOf(id) === rootId);
  }

  hasSelectionUnder(tree: TagTree, rootId: number): boolean {
    return this.idsUnder(tree, rootId).length > 0;
  }

  /** `mode`: "exactly_one" of the first level, else at least one tag that has none below it. */
  isRootSatisfied(tree: TagTree, rootId: number, mode = 'leaf'): boolean {
    const ids = this.idsUnder(tree, rootId);
    if (mode === 'exactly_one') return ids.filter((id) => tree.tagById(id)?.parentId === rootId).length === 1;
    return ids.some((id) => tree.childrenOf(id).length === 0);
  }

  /** Whether the root's family must still be chosen from. */
  isMissing(tree: TagTree, root: Tag, modeOf?: RequiredModes): boolean {
    if (root.json.required !== true) return false;
    return !this.isRootSatisfied(tree, root.tagId, modeOf?.(root.chineseName));
  }

  missingRequiredRoots(tree: TagTree, modeOf?: RequiredModes): string[] {
    return tree.roots.filter((root) => this.isMissing(tree, root, modeOf)).map((root) => root.displayName);
  }

  /**
   * The tags to save, in ascending order. `shown` are the work's tags as they were loaded, `now` those that
   * it has since: what another phone has changed, and the user has not, stays.
   */
  savableTagIds(tree: TagTree, shown: readonly number[] = [], now: readonly number[] = []): number[] {
    const mine = [...this.#ids.value].filter((id) => !shown.includes(id) || now.includes(id));
    const rootsOfMine = new Set(mine.map((id) => tree.rootTagIdOf(id)));
    const isFree = (rootId: number | undefined) =>
      rootId !== undefined && (isMultiSelect(tree, rootId) || !rootsOfMine.has(rootId));
    const added = now.filter((id) => !shown.includes(id) && isFree(tree.rootTagIdOf(id)));
    return [...new Set([...mine, ...added])].filter((id) => tree.tagById(id)).sort((a, b) => a - b);
  }

  /** The chosen tags that have no chosen tag below them, in the order of their families. */
  visibleTags(tree: TagTree): readonly Tag[] {
    return tree.mostSpecific(this.#ids.value);
  }

  /** A family gives one tag unless it allows several. Roots themselves are never chosen. */
  toggle(tree: TagTree, tagId: number): void {
    const rootId = tree.rootTagIdOf(tagId);
    if (rootId === undefined || rootId === tagId) return;
    const isMulti = isMultiSelect(tree, rootId);
    const path = tree.ancestorPathIds(tagId);
    const ids = [...this.#ids.value];
    const isChosen = this.#ids.value.has(tagId);
    batch(() => {
      if (isChosen) this.#ids.value = new Set(ids.filter((id) => !tree.ancestorPathIds(id).includes(tagId)));
      else if (isMulti) this.#ids.value = new Set([...ids, tagId]);
      else this.#ids.value = new Set([...ids.filter((id) => tree.rootTagIdOf(id) !== rootId), tagId]);
      if (isMulti) this.rebuildOpenPaths(tree);
      if (!isChosen) this.#open(rootId, path);
      else if (!isMulti) this.#open(rootId, path.slice(0, -1));
    });
  }

  #open(rootId: number, path: readonly number[]): void {
    this.#openPaths.value = new Map(this.#openPaths.value).set(rootId, path);
  }

  /** Opens each family down to the deepest tag chosen from it. */
  rebuildOpenPaths(tree: TagTree): void {
    const paths = new Map<number, readonly number[]>();
    for (const id of this.#ids.value) {
      const rootId = tree.rootTagIdOf(id);
      const path = tree.ancestorPathIds(id);
      if (rootId !== undefined && path.length > (paths.get(rootId)?.length ?? 0)) paths.set(rootId, path);
    }
    this.#openPaths.value = paths;
  }
}

const isMultiSelect = (tree: TagTree, rootId: number) =>
  tree.tagById(rootId)?.json.edit_select_mode === 'multi';
