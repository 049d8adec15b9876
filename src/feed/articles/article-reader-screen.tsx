/*
 * Shows one article in full: title, date, cover and text blocks, under a button back to the list.
 * `ArticlePageState` loads the article, and the screen switches from `NotThere` to `Article` as
 * soon as its `reply` is set. The back button replaces the current route instead of adding one, so
 * the browser's back key doesn't lead into the article again.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { ListFailed, LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { RemoteImage } from '../../ui/pictures/images.tsx';
import { asJsonMapList, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { ArticlePageState } from './article-page-state.ts';
import css from './article-reader-screen.module.css';
import { RichTextBlocks } from './rich-text-blocks.tsx';

/** One article, to be read. */
export function ArticleReaderScreen({ articleId }: { articleId: number }) {
  const app = useAppScope();
  const state = useLoadedState(() => new ArticlePageState(app, articleId));
  // Undefined both while loading and after a failure; `NotThere` tells the two apart by the error.
  const article = state.reply.value;
  return (
    <ScrollArea class={css.page} testId="article-page">
      <button
        type="button"
        class={css.back}
        data-testid="article-back"
        onClick={() => app.openRoute('/articles', { replace: true })}
      >
        <PathIcon commands={icons.back} size={16} />
        返回文章列表
      </button>
      {article ? <Article article={article} /> : <NotThere state={state} />}
    </ScrollArea>
  );
}

function NotThere({ state }: { state: ArticlePageState }) {
  const problem = state.loadError.value;
  // No reply and no error means that the request is still under way.
  if (!problem) return <LoadErrorView />;
  // `retry` holds nothing when the article is gone, so a retry is offered only where it could
  // help.
  return <ListFailed title="文章打不开" message={problem} onRetry={state.retry.value} />;
}

/**
 * The title is the page's only `h1`; headings within the blocks start at `h2`. Its id links it to
 * the page as its title, so it must stay on this element.
 */
function Article({ article }: { article: JsonObject }) {
  const { api } = useAppScope();
  // Without a link that the app may load there is no cover box at all, and the text follows the
  // head directly.
  const cover = api.hosts.parseTrustedUrl(textOrEmpty(article.cover_url));
  return (
    <article class={css.article}>
      <header class={css.head}>
        <h1 class={css.title} id={usePageTitleId()}>
          {textOrEmpty(article.title)}
        </h1>
        <p class={css.date}>{textOrEmpty(article.date_label)}</p>
      </header>
      {cover && (
        <div class={css.cover}>
          <RemoteImage url={cover} width="100%" height="100%" priority />
        </div>
      )}
      <RichTextBlocks blocks={asJsonMapList(article.blocks)} />
    </article>
  );
}
