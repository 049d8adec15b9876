import { type ReadonlySignal, signal } from '@preact/signals';
import { Follow } from '../../artwork/follows.ts';
import { parseHexColor } from '../../ui/look/colours.ts';
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonDoubleOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import { CardBlock } from './card-block.ts';
import { type CardTheme, themeOf } from './card-theme.ts';
import { cardLayoutKey, cardOwnerUsername, cardThemeIsDark, creatorPageOwnerId } from './read-card.ts';

/** How the visitor came to the card. */
export type CardSource = 'site' | 'qr' | 'direct';

/** What the service tells of a contact that the visitor has asked for. */
export type CardContact = JsonObject;

/**
 * A creator's card. What a tap changes lives here and not in the button: a page that is turned away takes its
 * buttons with it.
 */
export class CardView {
  readonly json: JsonObject;
  readonly blocks: readonly CardBlock[];
  readonly socials: readonly CardBlock[];
  readonly source: CardSource;
  readonly theme: CardTheme;
  /** Whether the visitor follows the owner. All screens share this state. */
  readonly follow: Follow;
  readonly #revealed = signal<ReadonlyMap<number, CardContact> | undefined>(undefined);
  /** The hidden contacts by the id of their block; nothing until they were asked for. */
  readonly revealed: ReadonlySignal<ReadonlyMap<number, CardContact> | undefined> = this.#revealed;
  #revealing: Promise<void> | undefined;
  readonly #closing = new AbortController();

  constructor(json: JsonObject, { source = 'site', follow }: { source?: CardSource; follow?: Follow } = {}) {
    this.json = json;
    this.source = source;
    this.blocks = asJsonMapList(json.blocks).map((block) => new CardBlock(block));
    this.socials = asJsonMapList(json.socials).map((block) => new CardBlock(block));
    this.theme = themeOf(cardLayoutKey(this), {
      isDark: cardThemeIsDark(this),
      textColour: this.textColorOverride,
      opacity: this.cardOpacity,
    });
    this.follow = follow ?? new Follow(creatorPageOwnerId(this));
    if (!follow) this.follow.take({ isFollowing: this.followMap.is_following === true });
  }

  /** Asks for the hidden contacts; whoever taps meanwhile waits for the same answer. */
  reveal(ask: () => Promise<ReadonlyMap<number, CardContact> | undefined>): Promise<void> {
    this.#revealing ??= ask()
      .then((contacts) => {
        if (contacts) this.#revealed.value = contacts;
      })
      .finally(() => {
        this.#revealing = undefined;
      });
    return this.#revealing;
  }

  /** The contact behind a block: nothing before it was asked for, an empty one when the service has none. */
  unlockedContactFor({ id }: CardBlock): CardContact | undefined {
    const contacts = this.revealed.value;
    return contacts && (contacts.get(id) ?? {});
  }

  /** The service has told the hidden contacts, and this block's is not among them: it shows nowhere any more. */
  isWithheld(block: CardBlock): boolean {
    const contact = block.isLocked ? this.unlockedContactFor(block) : undefined;
    return contact !== undefined && Object.keys(contact).length === 0;
  }

  /** Called when the card's page closes: replies that come later show no messages. */
  close(): void {
    this.#closing.abort();
  }

  get isShown(): boolean {
    return !this.#closing.signal.aborted;
  }

  findBlock(id: string): CardBlock | undefined {
    return this.blocks.find((block) => String(block.id) === id);
  }

  get themeMap(): JsonObject {
    return asJsonMap(this.json.theme);
  }

  get followMap(): JsonObject {
    return asJsonMap(this.json.follow);
  }

  get cardOpacity(): number {
    return jsonDoubleOrNull(this.themeMap.card_opacity) ?? 0.86;
  }

  get textColorOverride(): string | undefined {
    return parseHexColor(textOrEmpty(this.themeMap.text_color));
  }

  get showBrand(): boolean {
    return asJsonMap(this.json.brand).show !== false;
  }

  get brandImageUrl(): string {
    return textOrEmpty(asJsonMap(this.json.brand).image_url);
  }

  get header(): JsonObject {
    return asJsonMap(this.json.header);
  }

  get headline(): string {
    return textOrEmpty(this.header.headline);
  }

  get headerBio(): string {
    return textOrEmpty(this.header.bio);
  }

  get headerTags(): string[] {
    return asStringList(this.header.tags);
  }

  get headlinePills(): string[] {
    return asStringList(this.header.headline_pills);
  }

  get coverImages(): string[] {
    return asStringList(this.header.cover_images);
  }

  get isHeaderLeftAligned(): boolean {
    return this.header.align === 'left';
  }

  get isVerified(): boolean {
    return this.header.verified === true;
  }

  get hasMemberBadge(): boolean {
    return this.header.member_badge === true;
  }

  get displayName(): string {
    return textOrEmpty(asJsonMap(this.json.owner).display_name) || cardOwnerUsername(this);
  }

  get ownerRegions(): string {
    return textOrEmpty(asJsonMap(this.json.owner).regions);
  }

  get disclaimer(): string {
    return textOrEmpty(this.json.disclaimer);
  }

  get polaroidWorks(): string[] {
    return asStringList(this.json.polaroid_works);
  }

  get shortUrl(): string {
    return textOrEmpty(this.json.short_url);
  }

  get cardUrl(): string {
    return textOrEmpty(this.json.card_url);
  }
}
