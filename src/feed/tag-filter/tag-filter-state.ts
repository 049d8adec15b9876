import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { PageState } from '../../state/page-state.ts';
import { loadTagTree, type TagTree } from '../../state/tag-catalogue.ts';
import type { FeedQuery } from '../feed-query.ts';

type FilterApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** The tags that narrow a screen's works, and the catalogue that they are chosen from. */
export class TagFilterState extends PageState<TagTree> {
  readonly #client: ApiClient;
  /** Tags named by a link, until the catalogue has loaded. */
  #awaited: readonly number[];
  #asking: Promise<void> | undefined;
  readonly #selectedTagIds = signal<ReadonlySet<number>>(new Set());
  readonly #expandedPathByRoot = signal<ReadonlyMap<number, readonly number[]>>(new Map());

  /** `undefined` until the tag catalogue has loaded. */
  readonly tree: ReadonlySignal<TagTree | undefined> = this.reply;
  /** The chosen tags, in the order in which they were chosen. */
  readonly selectedTagIds: ReadonlySignal<ReadonlySet<number>> = this.#selectedTagIds;
  /** For each root with chosen tags: the path to the tag whose children are shown. */
  readonly expandedPathByRoot: ReadonlySignal<ReadonlyMap<number, readonly number[]>> =
    this.#expandedPathByRoot;
  /** The chosen tags without those that another chosen one lies below. */
  readonly mostSpecificTags = computed(() => this.tree.value?.mostSpecific(this.#selectedTagIds.value) ?? []);

  constructor(app: FilterApp, tagIds: readonly number[] = [], returnTo?: string) {
    super((error) => app.handleApiErrorWithRecovery(error, { returnTo }));
    this.#client = app.api;
    this.#awaited = tagIds;
  }

  /** Tags of a link that wait for the catalogue. */
  get isAwaited(): boolean {
    return this.#awaited.length > 0;
  }

  protected fetch(): Promise<TagTree> {
    return loadTagTree(this.#client, { force: this.tree.peek() !== undefined });
  }

  protected override accept(tree: TagTree): void {
    const known = this.#awaited.filter((id) => tree.tagById(id)?.parentId !== undefined);
    this.#awaited = [];
    if (known.length === 0) return;
    this.#selectedTagIds.value = new Set([...this.#selectedTagIds.peek(), ...known]);
    this.rebuildExpandedPaths();
  }

  /** Loads the catalogue unless it is there, and again when it lacks the tag `wanted`. */
  async ready(wanted?: number): Promise<void> {
    const tree = this.tree.peek();
    if (tree && (wanted === undefined || tree.tagById(wanted))) return;
    this.#asking ??= this.load().finally(() => {
      this.#asking = undefined;
    });
    await this.#asking;
  }

  /**
   * Chooses a tag or takes it back. Of a family one tag is chosen at a time; only deep leaves stand side by
   * side.
   */
  toggle(tagId: number): void {
    const tree = this.tree.peek();
    const rootId = tree?.rootTagIdOf(tagId);
    if (!tree || rootId === undefined || rootId === tagId) return;
    const selected = [...this.#selectedTagIds.peek()];
    if (selected.includes(tagId)) {
      this.#select(selected.filter((id) => id !== tagId));
    } else if (tree.isDeepLeaf(tagId, rootId)) {
      this.#select([...selected, tagId]);
    } else {
      const stays = (id: number) => tree.rootTagIdOf(id) !== rootId || tree.isDeepLeaf(id, rootId);
      this.#selectedTagIds.value = new Set([...selected.filter(stays), tagId]);
      const paths = new Map(this.#expandedPathByRoot.peek());
      this.#expandedPathByRoot.value = paths.set(rootId, tree.ancestorPathIds(tagId));
    }
  }

  #select(tagIds: readonly number[]): void {
    this.#selectedTagIds.value = new Set(tagIds);
    this.rebuildExpandedPaths();
  }

  /** Opens each family down to its deepest chosen tag; among equally deep ones the first chosen. */
  rebuildExpandedPaths(): void {
    const tree = this.tree.peek();
    const paths = new Map<number, readonly number[]>();
    for (const id of this.#selectedTagIds.peek()) {
      const rootId = tree?.rootTagIdOf(id);
      if (!tree || rootId === undefined) continue;
      const path = tree.ancestorPathIds(id);
      if (path.length > (paths.get(rootId)?.length ?? 0)) paths.set(rootId, path);
    }
    this.#expandedPathByRoot.value = paths;
  }

  clearRoot(rootId: number): void {
    const selected = [...this.#selectedTagIds.peek()];
    this.#selectedTagIds.value = new Set(
      selected.filter((id) => this.tree.peek()?.rootTagIdOf(id) !== rootId),
    );
    const paths = new Map(this.#expandedPathByRoot.peek());
    paths.delete(rootId);
    this.#expandedPathByRoot.value = paths;
  }

  clear(): void {
    this.#awaited = [];
    this.#select([]);
  }

  /**
   * The chosen tags as a search takes them: deep leaves apart, and without parents that all of these imply.
   */
  splitForQuery(): Pick<FeedQuery, 'tags' | 'characterTags'> {
    const tree = this.tree.value;
    const rooted = [...this.#selectedTagIds.value].flatMap((id) => {
      const rootId = tree?.rootTagIdOf(id);
      return tree && rootId !== undefined ? { id, rootId, isDeep: tree.isDeepLeaf(id, rootId) } : [];
    });
    const paths = rooted.filter(({ isDeep }) => isDeep).map(({ id }) => tree!.ancestorPathIds(id));
    const isImplied = ({ id, rootId }: { id: number; rootId: number }) =>
      tree!.isMultiLeafRoot(rootId) && paths.length > 0 && paths.every((path) => path.includes(id));
    const idsOf = (tags: typeof rooted) => tags.map(({ id }) => id).sort((a, b) => a - b);
    return {
      tags: idsOf(rooted.filter((tag) => !tag.isDeep && !isImplied(tag))),
      characterTags: idsOf(rooted.filter(({ isDeep }) => isDeep)),
    };
  }

  countUnderRoot(rootId: number): number {
    return this.mostSpecificTags.value.filter(({ tagId }) => this.tree.value!.rootTagIdOf(tagId) === rootId)
      .length;
  }

  hasSelectionUnderRoot(rootId: number): boolean {
    return [...this.#selectedTagIds.value].some((id) => this.tree.value?.rootTagIdOf(id) === rootId);
  }
}
