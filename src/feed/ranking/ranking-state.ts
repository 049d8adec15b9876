import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { PageState } from '../../state/page-state.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { ProfileApi, type RankedWork } from '../profile-api.ts';
import { type RankingBoard, rankingBoards } from './ranking-boards.ts';

type RankingApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** One board with its works. */
export class BoardState extends PageState<readonly RankedWork[]> {
  readonly board: RankingBoard;
  readonly #api: ProfileApi;
  readonly #isLoading = signal(false);
  readonly isLoading: ReadonlySignal<boolean> = this.#isLoading;
  /** A deleted work is gone, and those below it move up. */
  readonly ranked = computed(() => this.reply.value?.filter(({ work }) => !work.gone.value) ?? []);

  constructor(app: RankingApp, board: RankingBoard) {
    super((error) => app.handleApiErrorWithRecovery(error, { returnTo: '/ranking' }));
    this.board = board;
    this.#api = new ProfileApi(app.api);
  }

  protected async fetch(signal: AbortSignal): Promise<readonly RankedWork[]> {
    this.#isLoading.value = true;
    try {
      return await this.#api.fetchRanking(this.board.mode, signal);
    } finally {
      if (!signal.aborted) this.#isLoading.value = false;
    }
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
  }

  async load(): Promise<void> {
    await this.shown.value.load();
  }

  choose(mode: string): void {
    this.#shown.value = rankingBoards.findIndex((board) => board.mode === mode);
    const board = this.shown.value;
    if (!board.reply.value && !board.isLoading.value) void board.load();
  }
}
