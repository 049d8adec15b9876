/*
 * Shows the list of articles with its waiting, failed and empty forms, and a button for the next
 * page. The screen creates one `ArticlesListState`, which does the loading, and renders from its
 * signals; the buttons only call back into that state.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { InfoCard } from '../../ui/pages/cards.tsx';
import { buildLoadStateBody } from '../../ui/pages/load-failures.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { ArticleCard } from './article-card.tsx';
import css from './article-list-screen.module.css';
import { ArticlesListState } from './articles-list-state.ts';

/** "文章". */
export function ArticleListScreen() {
  const app = useAppScope();
  const state = useLoadedState(() => new ArticlesListState(app));
  // Before the first reply there are no items, which looks the same as an empty list here. The
  // `loading` flag below tells them apart: it holds only while there are neither items nor an
  // error.
  const items = state.items.value ?? [];
  return (
    <ScrollArea class={css.list} testId="articles-list">
      <h1 class={css.title} id={usePageTitleId()}>
        文章
      </h1>
      {buildLoadStateBody({
        isEmpty: items.length === 0,
        loading: !state.items.value && !state.loadError.value,
        errorText: state.loadError.value,
        emptyView: <InfoCard title="还没有文章" body="新的拍摄笔记与站点消息会出现在这里。" />,
        content: <Articles state={state} />,
        // The promise can be dropped, as the outcome arrives through the state's signals.
        onRetry: () => void state.load(),
      })}
    </ScrollArea>
  );
}

/**
 * The keys are positions because an article may lack an id. That suits a list whose further pages
 * are added at the end.
 */
function Articles({ state }: { state: ArticlesListState }) {
  // `loading` is a text that is empty when nothing is under way, hence the comparison instead of a
  // plain truth test.
  const isLoading = state.loading.value !== '';
  return (
    <>
      {state.items.value?.map((article, index) => (
        <div key={index} class={css.item}>
          <ArticleCard article={article} keyPrefix="article-card" />
        </div>
      ))}
      {state.hasMore.value && (
        <OutlinedButton
          label="加载更多"
          busy={isLoading}
          testId="articles-more"
          onTap={() => void state.showMore()}
        />
      )}
    </>
  );
}
