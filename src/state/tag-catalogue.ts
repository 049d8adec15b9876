import type { ApiClient } from '../net/api-client.ts';
import { ApiError, refusedReply } from '../net/api-error.ts';
import type { Session } from '../net/session.ts';
import {
  asJsonMap,
  asJsonMapList,
  decodeJson,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../values/json.ts';

/** One tag as the service describes it; what only some screens read, they read from `json`. */
export class Tag {
  readonly json: JsonObject;
  readonly tagId: number;
  /** `undefined` for a root. */
  readonly parentId: number | undefined;
  readonly sortOrder: number;

  constructor(json: JsonObject) {
    this.json = json;
    this.tagId = jsonIntOrNull(json.tag_id) ?? 0;
    this.parentId = jsonIntOrNull(json.parent_tag_id);
    this.sortOrder = jsonIntOrNull(json.sort_order) ?? 0;
  }

  /** The hex colour of a root's whole family; may be empty. */
  get colorText(): string {
    return textOrEmpty(this.json.color);
  }

  /** Only of a root: how many tags below it may be chosen. */
  get selectMode(): string {
    return textOrEmpty(this.json.select_mode);
  }

  get leafMinDepth(): number {
    return jsonIntOrNull(this.json.leaf_min_depth) ?? 0;
  }

  get displayName(): string {
    return textOrEmpty(this.json.name) || textOrEmpty(this.json.name_zh);
  }

  get chineseName(): string {
    return textOrEmpty(this.json.name_zh) || this.displayName;
  }
}

const byPlace = (a: Tag, b: Tag) => a.sortOrder - b.sortOrder || a.tagId - b.tagId;

/** The index over a flat list of tags. Siblings stand in their sort order. */
export class TagTree {
  readonly roots: readonly Tag[];
  readonly #byId = new Map<number, Tag>();
  readonly #children = new Map<number, Tag[]>();
  readonly #roots = new Map<number, number | undefined>();
  readonly #paths = new Map<number, readonly number[]>();

  constructor(tags: readonly Tag[]) {
    const roots: Tag[] = [];
    for (const tag of tags) {
      this.#byId.set(tag.tagId, tag);
      if (tag.parentId === undefined) roots.push(tag);
      else if (this.#children.has(tag.parentId)) this.#children.get(tag.parentId)!.push(tag);
      else this.#children.set(tag.parentId, [tag]);
    }
    this.roots = roots.sort(byPlace);
    for (const children of this.#children.values()) children.sort(byPlace);
  }

  tagById(id: number): Tag | undefined {
    return this.#byId.get(id);
  }

  hasAll(ids: readonly number[]): boolean {
    return ids.every((id) => this.#byId.has(id));
  }

  childrenOf(id: number): readonly Tag[] {
    return this.#children.get(id) ?? [];
  }

  /** `undefined` when one of the parents is missing. Parents that form a circle are followed once around. */
  rootTagIdOf(id: number): number | undefined {
    if (this.#roots.has(id)) return this.#roots.get(id);
    const seen = new Set<number>();
    let tag = this.#byId.get(id);
    while (tag?.parentId !== undefined && !seen.has(tag.tagId)) {
      seen.add(tag.tagId);
      tag = this.#byId.get(tag.parentId);
    }
    this.#roots.set(id, tag?.tagId);
    return tag?.tagId;
  }

  /** The ids from just below the root down to the tag itself; empty for a root. */
  ancestorPathIds(id: number): readonly number[] {
    const known = this.#paths.get(id);
    if (known) return known;
    const path: number[] = [];
    let tag = this.#byId.get(id);
    while (tag?.parentId !== undefined && !path.includes(tag.tagId)) {
      path.unshift(tag.tagId);
      tag = this.#byId.get(tag.parentId);
    }
    this.#paths.set(id, path);
    return path;
  }

  colorTextOf(id: number): string {
    return this.#byId.get(id)?.colorText ?? '';
  }

  isMultiLeafRoot(id: number): boolean {
    return this.#byId.get(id)?.selectMode === 'multi_leaf';
  }

  /** Of such tags several may be chosen together. */
  isDeepLeaf(id: number, rootId: number): boolean {
    const depth = this.#byId.get(rootId)?.leafMinDepth ?? 0;
    const isLeaf = this.isMultiLeafRoot(rootId) && depth >= 1 && this.childrenOf(id).length === 0;
    return isLeaf && this.ancestorPathIds(id).length >= depth;
  }

  /** The chosen tags that no other chosen one lies below, in the order of their roots. */
  mostSpecific(ids: Iterable<number>): readonly Tag[] {
    const tags = [...new Set(ids)].flatMap((id) => this.#byId.get(id) ?? []);
    const above = new Set(
      tags.flatMap(({ tagId }) => this.ancestorPathIds(tagId).filter((id) => id !== tagId)),
    );
    const place = (tag: Tag) => (this.#byId.get(this.rootTagIdOf(tag.tagId) ?? tag.tagId) ?? tag).sortOrder;
    return tags.filter(({ tagId }) => !above.has(tagId)).sort((a, b) => place(a) - place(b));
  }
}

const loads = new WeakMap<Session, Promise<readonly Tag[]>>();

/**
 * The whole catalogue, asked for once in a session, however many screens want it. A failed load is
 * forgotten, so that the next call asks again.
 */
export function loadTags(client: ApiClient, { force = false } = {}): Promise<readonly Tag[]> {
  const { session } = client.tokens;
  const known = loads.get(session);
  if (known && !force) return known;
  const load = fetchTags(client);
  loads.set(session, load);
  load.catch(() => {
    if (loads.get(session) === load) loads.delete(session);
  });
  return load;
}

const trees = new WeakMap<readonly Tag[], TagTree>();

/** The catalogue as a tree, which all screens share. */
export async function loadTagTree(client: ApiClient, options?: { force?: boolean }): Promise<TagTree> {
  const tags = await loadTags(client, options);
  const tree = trees.get(tags) ?? new TagTree(tags);
  trees.set(tags, tree);
  return tree;
}

/** Loads the catalogue again when the tree lacks one of these tags: it may be a new one. */
export async function treeWithTags(
  client: ApiClient,
  tree: TagTree,
  tagIds: readonly number[],
): Promise<TagTree> {
  return tree.hasAll(tagIds) ? tree : loadTagTree(client, { force: true });
}

async function fetchTags(client: ApiClient): Promise<readonly Tag[]> {
  const value = await client.withSession((token) => fetchCatalogTags(client, token), {
    allowAnonymous: true,
  });
  return asJsonMapList(Array.isArray(value) ? value : asJsonMap(value).tags).map((json) => new Tag(json));
}

/** Not `sendJson`: the reply is a plain list, without the "ok" that other replies must have. */
async function fetchCatalogTags(client: ApiClient, token: string | undefined): Promise<unknown> {
  const url = client.hosts.apiUri('/api/catalog/tags', { lang: 'zh' });
  const reply = await client.send({ method: 'GET', url, headers: client.headers({}, token) });
  const value = decodeJson(reply.bytes);
  if (value !== undefined && reply.status >= 200 && reply.status <= 299) return value;
  const { code, message, details } = refusedReply(reply.status, asJsonMap(value));
  throw new ApiError(reply.status === 200 ? 502 : reply.status, code, message, details);
}
