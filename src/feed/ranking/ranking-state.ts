import { computed, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onSignIn } from '../../state/on-sign-in.ts';
import { PageState } from '../../state/page-state.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { ProfileApi, type RankedWork } from '../profile-api.ts';
import { type RankingBoard, rankingBoards } from './ranking-boards.ts';

type RankingApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery' | 'isGuest'>;

/** One board with its works. */
export class BoardState extends PageState<readonly RankedWork[]> {
  readonly board: RankingBoard;
  readonly #api: ProfileApi;
  readonly #isAsking = signal(false);
  /** Also true before the first load, so that the board doesn't call itself empty. */
  readonly isLoading = computed(
    () => this.#isAsking.value || (!this.reply.value && this.loadError.value === ''),
  );
  /** A deleted work is gone, and those below it move up. */
  readonly ranked = computed(() => this.reply.value?.filter(({ work }) => !work.gone.value) ?? []);

  constructor(app: RankingApp, board: RankingBoard) {
    super((error) => app.handleApiErrorWithRecovery(error, { returnTo: '/ranking' }));
    this.board = board;
    this.#api = new ProfileApi(app.api);
  }

  protected async fetch(signal: AbortSignal): Promise<readonly RankedWork[]> {
    this.#isAsking.value = true;
    try {
      return await this.#api.fetchRanking(this.board.mode, signal);
    } finally {
      if (!signal.aborted) this.#isAsking.value = false;
    }
  }

  /** Loads the board unless it has loaded before. */
  open(): void {
    if (!this.reply.peek() && !this.#isAsking.peek()) void this.load();
  }
}

/** The boards. Each loads when it is first opened, and stays while the screen does. */
export class RankingState extends ScreenState {
  readonly #boards: readonly BoardState[];
  readonly #shown = signal(0);
  readonly shown = computed(() => this.#boards[this.#shown.value]!);

  constructor(app: RankingApp) {
    super();
    this.#boards = rankingBoards.map((board) => new BoardState(app, board));
    for (const board of this.#boards) this.register(() => board.close());
    this.register(onSignIn(app.isGuest, () => this.#renew()));
  }

  async load(): Promise<void> {
    await this.shown.value.load();
  }

  /** Loads the boards again after a sign-in: they lack the user's likes and rights. */
  #renew(): void {
    for (const board of this.#boards)
      if (board === this.shown.peek() || board.reply.peek()) void board.load();
  }

  choose(mode: string): void {
    this.#shown.value = rankingBoards.findIndex((board) => board.mode === mode);
    this.shown.peek().open();
  }
}
