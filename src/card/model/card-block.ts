import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonIdOf,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';

/** One block of a card, or one of its links in the head. */
export class CardBlock {
  readonly json: JsonObject;

  constructor(json: JsonObject) {
    this.json = json;
  }

  get id(): number {
    return jsonIdOf(this.json);
  }

  get type(): string {
    return textOrEmpty(this.json.type);
  }

  get config(): JsonObject {
    return asJsonMap(this.json.config);
  }

  /** A text in the settings, empty when there is none. */
  configText(key: string): string {
    return textOrEmpty(this.config[key]);
  }

  /** A list in the settings; items that are no objects are left out. */
  configList(key: string): JsonObject[] {
    return asJsonMapList(this.config[key]);
  }

  /** The card comes without this block's contact: the visitor has to tap to load it. */
  get isLocked(): boolean {
    return this.config.contact_locked === true;
  }

  get isSection(): boolean {
    return this.type === 'section' || this.type === 'section_title';
  }
}

/** What a page shows of a block: the whole of it, or the entries from `from` up to `to`. */
export interface CardPageItem {
  /** The block's id as text. */
  readonly id: string;
  readonly from?: number;
  readonly to?: number;
}

/** One page of a paged card. */
export class CardPage {
  readonly json: JsonObject;

  constructor(json: JsonObject) {
    this.json = json;
  }

  get index(): number {
    return jsonIntOrNull(this.json.index) ?? 0;
  }

  get title(): string {
    return textOrEmpty(this.json.title);
  }

  get titleEn(): string {
    return textOrEmpty(this.json.title_en);
  }

  /** "cover" for the page that introduces the owner, "back" for the last cover. */
  get role(): string {
    return textOrEmpty(this.json.role);
  }

  /** It goes on with the section of the page before. */
  get isContinuation(): boolean {
    return this.json.cont === true;
  }

  get items(): CardPageItem[] {
    return asJsonMapList(this.json.items).map(({ id, from, to }) => ({
      id: textOrEmpty(id),
      from: jsonIntOrNull(from),
      to: jsonIntOrNull(to),
    }));
  }
}
