import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { onChange } from '../../state/on-change.ts';
import { generalFailure } from '../../state/page-state.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { cardFonts } from '../fonts/card-fonts.ts';
import { fontNeedsOf } from '../fonts/font-needs.ts';
import { IntroState } from '../intro/intro-state.ts';
import { CardView } from '../model/card-view.ts';
import { isCardOwner, isPagedCardLayout } from '../model/read-card.ts';
import { onCardChanged } from '../service/card-news.ts';
import { type CardAddress, CreatorCardApi } from '../service/creator-card-api.ts';
import { platformIcons } from '../service/platform-icons.ts';
import { fetchContacts } from '../service/reveal-contacts.ts';

/** Why there is no card to see. */
interface CardFailure {
  readonly message: string;
  /** Asking again may help. */
  readonly canRetry: boolean;
}

function failureOf(error: unknown): CardFailure {
  if (!(error instanceof ApiError)) return { message: generalFailure, canRetry: true };
  if (error.code === 'card_paused') return { message: '这张卡片暂未公开', canRetry: false };
  return { message: error.message, canRetry: error.code !== 'not_found' };
}

/** One creator's card, from its loading on. */
export class CardPageState extends ScreenState {
  readonly #app: Pick<AppScope, 'api' | 'deps' | 'lowDataMode' | 'session'>;
  readonly #api: CreatorCardApi;
  readonly #address: CardAddress;
  readonly #card = signal<CardView | undefined>(undefined);
  /** As long as there is neither a card nor a failure, the card is loading. */
  readonly card: ReadonlySignal<CardView | undefined> = this.#card;
  readonly #failure = signal<CardFailure | undefined>(undefined);
  readonly failure: ReadonlySignal<CardFailure | undefined> = this.#failure;
  readonly #changes = signal(0);
  /** How often its owner has changed it since it was opened. */
  readonly changes: ReadonlySignal<number> = this.#changes;
  /** How many of these changes the shown card has. */
  #shownChanges = 0;
  /** The newest card that the editor has loaded, with the number of changes that it has. */
  #edited: { readonly card: CardView; readonly changes: number } | undefined;
  readonly intro: IntroState;
  readonly #loadPages: (card: CardView) => Promise<unknown>;

  constructor(
    app: Pick<AppScope, 'api' | 'deps' | 'lowDataMode' | 'session'>,
    address: CardAddress,
    intro = new IntroState(app),
    loadPages: (card: CardView) => Promise<unknown> = async () => {},
  ) {
    super();
    this.#app = app;
    this.#api = new CreatorCardApi(app.api);
    this.#address = address;
    this.intro = intro;
    this.#loadPages = loadPages;
    this.register(intro.end);
    this.register(
      onCardChanged((card) => {
        const shown = this.#card.peek();
        if (!shown || !isCardOwner(shown)) return;
        const changes = this.#changes.peek() + 1;
        if (card) this.#edited = { card, changes };
        this.#changes.value = changes;
      }),
    );
    this.register(onChange(app.session, () => void (this.#card.peek() ? this.#refresh() : this.load())));
  }

  async load(): Promise<void> {
    this.#failure.value = undefined;
    if (!this.#app.lowDataMode.peek()) cardFonts.prepare(this.#app);
    try {
      const opened = await this.newest('card', async (signal) => {
        const card = await this.#api.fetchCard(this.#address, signal);
        return { card, intro: await this.intro.choose(card) };
      });
      if (!opened) return;
      const { card, intro } = opened;
      this.#api.recordHit(card, 'view');
      batch(() => {
        this.#show(card);
        void this.intro.begin(card, intro, this.#prepare(card));
      });
    } catch (error) {
      this.#failure.value = failureOf(error);
      if (!(error instanceof ApiError)) throw error;
    }
  }

  #show(card: CardView): void {
    this.register(() => card.close());
    this.#card.value = card;
  }

  /** Replaces the card after a sign-in or a change. The old one stays until the new one has loaded. */
  async #refresh(known?: CardView): Promise<boolean> {
    const card = await this.newestIfAny('card', async (signal) => {
      const fetched = known ?? (await this.#api.fetchCard(this.#address, signal));
      // A newer request has replaced this one, or the page has closed: this card shows no messages any more.
      signal.addEventListener('abort', () => fetched.close());
      // Contacts that the visitor has revealed, also while the new card loaded, stay in sight on it.
      const hasContacts = this.#card.peek()?.revealed.peek() !== undefined;
      if (hasContacts && !isCardOwner(fetched)) {
        await fetched.reveal(() => fetchContacts(this.#app, fetched));
      }
      return fetched;
    });
    if (card) this.#show(card);
    return card !== undefined;
  }

  /** The user is back. Meanwhile the owner may have changed the card, or days may have been booked. */
  comeBack(leftAt: number): void {
    if (this.#card.peek() && !this.hasJustBegun('card', leftAt)) void this.#refresh();
  }

  /** Called while the page is visible: shows the editor's card, and loads changes that it lacks. */
  async catchUp(): Promise<void> {
    const changes = this.#changes.peek();
    const edited = this.#edited;
    if (edited && edited.changes > this.#shownChanges) {
      const { json, follow } = edited.card;
      const card = new CardView(json, { source: this.#address.source, follow });
      if (await this.#refresh(card)) this.#shownChanges = edited.changes;
    }
    if (changes > this.#shownChanges && (await this.#refresh())) this.#shownChanges = changes;
  }

  /** Loads icons, fonts and the code of pages. The card can also be shown without them. */
  async #prepare(card: CardView): Promise<void> {
    const { api, lowDataMode } = this.#app;
    await Promise.all([
      platformIcons.loadPlatformIconsOnce(api),
      isPagedCardLayout(card) && this.#loadPages(card),
      !lowDataMode.peek() && cardFonts.ensureFonts(this.#app, fontNeedsOf(card), this.closed),
    ]);
  }
}
