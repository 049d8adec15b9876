import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonIntOr,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import { CardBlock } from '../model/card-block.ts';
import type { CreatorApi } from './creator-api.ts';
import { keepEqual, keepEqualRecords } from './keep-equal.ts';

/** A kind of block that can be added. */
export interface BlockCatalogEntry {
  readonly type: string;
  readonly label: string;
  readonly isForMembers: boolean;
}

export interface BlockCatalogGroup {
  readonly label: string;
  readonly items: readonly BlockCatalogEntry[];
}

/** A ready-made statement; the first text of a language is its title, the second its body. */
export interface StatementTemplate {
  readonly code: string;
  readonly name: string;
  readonly langs: Readonly<Record<string, readonly string[]>>;
}

const typeSet = (value: unknown): ReadonlySet<string> => new Set(asStringList(value));

const mapValues = <T>(value: unknown, read: (entry: unknown) => T): Readonly<Record<string, T>> =>
  Object.fromEntries(Object.entries(asJsonMap(value)).map(([key, entry]) => [key, read(entry)]));

/** What the service says of the kinds of blocks. */
export class BlockCatalog {
  readonly groups: readonly BlockCatalogGroup[];
  readonly #titles: Readonly<Record<string, string>>;
  readonly #defaults: JsonObject;
  readonly #slots: Readonly<Record<string, number>>;
  /** Types whose new block starts with choosing a picture. */
  readonly imageFirst: ReadonlySet<string>;
  readonly noCopy: ReadonlySet<string>;
  readonly memberTypes: ReadonlySet<string>;
  readonly faqLimit: number;
  readonly notices: readonly StatementTemplate[];

  constructor(json: JsonObject) {
    this.groups = asJsonMapList(json.groups).map(({ label, items }) => ({
      label: textOrEmpty(label),
      items: asJsonMapList(items).map((item) => ({
        type: textOrEmpty(item.type),
        label: textOrEmpty(item.label),
        isForMembers: item.member === true,
      })),
    }));
    this.#titles = mapValues(json.titles, textOrEmpty);
    this.#defaults = asJsonMap(json.defaults);
    this.#slots = mapValues(json.slots, (value) => jsonIntOr(value, 0));
    this.imageFirst = typeSet(json.image_first);
    this.noCopy = typeSet(json.no_copy);
    this.memberTypes = typeSet(json.member_types);
    this.faqLimit = jsonIntOr(json.faq_max, 12);
    this.notices = asJsonMapList(json.notices).map(({ code, name, langs }) => ({
      code: textOrEmpty(code),
      name: textOrEmpty(name),
      langs: mapValues(langs, asStringList),
    }));
  }

  titleOf(type: string): string {
    return this.#titles[type] ?? '编辑';
  }

  /** What a new block of that kind starts with: a copy, to be changed freely. */
  defaultsOf(type: string): JsonObject {
    return structuredClone(asJsonMap(this.#defaults[type]));
  }

  hasPictures(type: string): boolean {
    return Object.hasOwn(this.#slots, type);
  }

  /** How many pictures a block of that kind can hold. */
  slotsOf(type: string): number {
    return this.#slots[type] ?? 9;
  }
}

/** A block as its owner sees it: what was saved, and beside it what visitors get of it. */
export class EditorCardBlock {
  readonly json: JsonObject;
  /** The block as visitors get it, with its state, such as that of its review; not every block has one. */
  readonly shown: JsonObject | undefined;

  constructor(json: JsonObject, shown?: JsonObject) {
    this.json = json;
    this.shown = shown;
  }

  get id(): number {
    return jsonIntOrNull(this.json.block_id) ?? 0;
  }

  get type(): string {
    return textOrEmpty(this.json.block_type);
  }

  get config(): JsonObject {
    return asJsonMap(this.json.config);
  }

  get content(): JsonObject {
    return asJsonMap(this.json.content);
  }

  /** One of the round platform icons under the name. */
  get isSocial(): boolean {
    return this.json.social === true;
  }

  get isEnabled(): boolean {
    return this.json.enabled === true || this.json.enabled === 1;
  }

  /** "pending", "rejected" or empty. */
  get reviewStatus(): string {
    return textOrEmpty(this.shown?.review_status ?? this.config.review_status);
  }

  get isUrlBlocked(): boolean {
    return this.#says('url_blocked');
  }

  get isMemberHidden(): boolean {
    return this.#says('member_hidden');
  }

  /** The work that its picture belongs to can't be seen any more. */
  get isImageUnavailable(): boolean {
    return this.shown?.unavailable === true || this.config.unavailable === true;
  }

  /** "ended", "upcoming" or empty. */
  get scheduleState(): string {
    return textOrEmpty(this.shown?.schedule_state ?? this.json.schedule_state);
  }

  toRenderBlock(): CardBlock {
    const { id, type, config } = this;
    return new CardBlock(this.shown ?? { id, type, width: 'full', config });
  }

  #says(key: string): boolean {
    return this.shown?.[key] === true || this.json[key] === true;
  }
}

/** All that the editor knows of a card; a later reply replaces it as a whole. */
export class CardEditorData {
  readonly json: JsonObject;
  readonly catalog: BlockCatalog;
  /** What links can lead to, each with "code", "label" and "accent". */
  readonly platforms: readonly JsonObject[];
  readonly blocks: readonly EditorCardBlock[];

  constructor(json: JsonObject) {
    this.json = json;
    this.catalog = new BlockCatalog(asJsonMap(json.block_catalog));
    this.platforms = asJsonMapList(json.platforms);
    const shown = new Map(
      asJsonMapList(json.app_blocks).map((block) => [jsonIntOrNull(block.id) ?? 0, block]),
    );
    this.blocks = asJsonMapList(json.blocks).map(
      (block) => new EditorCardBlock(block, shown.get(jsonIntOrNull(block.block_id) ?? 0)),
    );
  }

  get username(): string {
    return textOrEmpty(this.json.username);
  }

  /** The card's own settings: texts, header, look, visibility. */
  get page(): JsonObject {
    return asJsonMap(this.json.page);
  }

  get looks(): JsonObject {
    return asJsonMap(this.json.looks);
  }

  /** Whether the user may save looks for members. Also `true` when the reply doesn't say. */
  get isMemberAllowed(): boolean {
    return this.json.member_allowed !== false;
  }

  blockById(id: number): EditorCardBlock | undefined {
    return this.blocks.find((block) => block.id === id);
  }

  get socialBlocks(): EditorCardBlock[] {
    return this.blocks.filter((block) => block.isSocial);
  }

  get nonSocialBlocks(): EditorCardBlock[] {
    return this.blocks.filter((block) => !block.isSocial);
  }

  platformByCode(code: string): JsonObject {
    const known = this.platforms.find((platform) => textOrEmpty(platform.code) === code);
    return known ?? { code, label: code || '自定义链接', accent: '#64748B' };
  }
}

/** Loads the card. Parts equal to `before` stay the same objects, so that views don't redraw them. */
export async function fetchEditorData(
  api: CreatorApi,
  before?: CardEditorData,
  signal?: AbortSignal,
): Promise<CardEditorData> {
  const known = before?.json;
  const reply = await api.fetchPage(signal);
  return new CardEditorData(
    keepEqual(known, {
      ...reply,
      blocks: keepEqualRecords(known?.blocks, reply.blocks, 'block_id'),
      app_blocks: keepEqualRecords(known?.app_blocks, reply.app_blocks, 'id'),
    }),
  );
}
