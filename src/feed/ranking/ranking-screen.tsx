/*
 * Shows the ranking boards as a row of chips with the works of the chosen board below.
 * `RankingState` holds the boards and says which one is shown; a chip calls `choose`, and the
 * signals read here draw the screen again. While there are no works, the loading, failure or empty
 * view is built from the signals of that same board. `Board` then draws the grid and lays a badge
 * with place and score over each work.
 */
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { openArtworkFromList } from '../../artwork/open-artwork.ts';
import { ImageCardGrid } from '../../artwork/pictures/work-grid.tsx';
import { toggleLike } from '../../artwork/reactions.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ChoiceGroup } from '../../ui/inputs/choices.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { BackToTopOverlay } from '../../ui/pages/back-to-top.tsx';
import { InfoCard } from '../../ui/pages/cards.tsx';
import { buildLoadStateBody } from '../../ui/pages/load-failures.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import type { RankedWork } from '../profile-api.ts';
import { type RankingBoard, rankingBoards } from './ranking-boards.ts';
import css from './ranking-screen.module.css';
import { type BoardState, RankingState } from './ranking-state.ts';

/** "作品排行榜". */
export function RankingScreen() {
  const app = useAppScope();
  const state = useLoadedState(() => new RankingState(app));
  const scroller = useRef<HTMLDivElement>(null);
  const shown = state.shown.value;
  const ranked = shown.ranked.value;
  return (
    <BackToTopOverlay scroller={scroller}>
      <ScrollArea
        scrollerRef={scroller}
        class={css.list}
        testId="ranking-list"
        onRefresh={() => state.load()}
      >
        <h1 class={css.title} id={usePageTitleId()}>
          作品排行榜
        </h1>
        <ChoiceGroup
          options={rankingBoards.map(({ mode, label }) => [mode, label] as const)}
          value={shown.board.mode}
          onSelect={(mode) => state.choose(mode)}
          keyPrefix="ranking-board"
          label="榜单"
          class={css.boards}
          choiceClass={css.board}
          styleOf={(mode) => coloursOf(rankingBoards.find((board) => board.mode === mode)!)}
        />
        {buildLoadStateBody({
          isEmpty: ranked.length === 0,
          loading: shown.isLoading.value,
          errorText: shown.loadError.value,
          emptyView: (
            <InfoCard
              title={`${shown.board.label}暂时还没有作品`}
              body="过一阵再来看看，或者先逛逛最新的例图。"
              actionLabel="看看最新例图"
              onAction={() => app.openRoute('/search?sort=time')}
              testId="ranking-empty"
            />
          ),
          content: <Board key={shown.board.mode} state={shown} />,
          // Loads the shown board only, so the other boards keep their works and failures.
          onRetry: () => void state.load(),
        })}
      </ScrollArea>
    </BackToTopOverlay>
  );
}

/**
 * Gives the styles their colours as custom properties, for a chip as well as for the grid of its
 * board. It stands below its first use, which works because it is called only at render, after the
 * module has run.
 */
const coloursOf = ({ accent, textColour }: RankingBoard) => ({
  '--accent': accent,
  '--on-accent': textColour,
});

/**
 * Its key is the mode of the board, so choosing another board mounts a new grid instead of reusing
 * the old one.
 */
function Board({ state }: { state: BoardState }) {
  const app = useAppScope();
  const ranked = state.ranked.value;
  // Keeps the order of `ranked`, so an index from the grid fits both lists, and index 0 is place
  // 1. When a deleted work drops out, the places below it are counted anew.
  const works = ranked.map(({ work }) => work);
  const query = { mode: state.board.mode };
  return (
    <div style={coloursOf(state.board)}>
      <ImageCardGrid
        works={works}
        onOpen={(index) => openArtworkFromList(app, works, index, { source: 'ranking', query })}
        onLike={(work) => void toggleLike(app, work, '/ranking')}
        overlay={(_, index) => <RankBadge ranked={state.ranked.value[index]} rank={index + 1} />}
      />
    </div>
  );
}

/**
 * `ranked` is undefined when the index lies past the end of the list, and then there is no badge.
 * Places 1 to 3 get a style of their own, and a score of 0 leaves just the place.
 */
function RankBadge({ ranked, rank }: { ranked: RankedWork | undefined; rank: number }) {
  if (!ranked) return null;
  return (
    <div class={`${css.rank} ${ranked.work.hasLighting.value ? css.belowMark : ''}`}>
      <span class={`${css.place} ${rank <= 3 ? css.top : ''}`} data-testid={`rank-${rank}`}>
        {rank}
      </span>
      {ranked.score > 0 && <span class={css.score}>+{ranked.score} 赞</span>}
    </div>
  );
}
