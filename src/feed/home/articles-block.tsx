import { useAppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { ArticleCoverThumb } from '../articles/article-cover.tsx';
import css from './articles-block.module.css';

/** The newest article at length, the others below it in a line each. */
export function ArticlesBlock({ articles }: { articles: readonly JsonObject[] }) {
  const [first, ...others] = articles;
  return (
    <div>
      {first && <LeadArticle article={first} />}
      {others.length > 0 && (
        <div class={css.others}>
          {others.map((article) => (
            <ArticleRow key={idOf(article)} article={article} />
          ))}
        </div>
      )}
    </div>
  );
}

const idOf = (article: JsonObject) => jsonIntOrNull(article.id) ?? 0;

function useArticleButton(article: JsonObject) {
  const { openRoute } = useAppScope();
  const id = idOf(article);
  return {
    type: 'button' as const,
    'data-testid': `home-article-${id}`,
    onClick: () => openRoute(`/articles/${id}`),
  };
}

function LeadArticle({ article }: { article: JsonObject }) {
  const summary = textOrEmpty(article.summary);
  return (
    <button {...useArticleButton(article)} class={css.lead}>
      <span class={css.cover}>
        <ArticleCoverThumb link={textOrEmpty(article.cover_url)} radius={16} hasIcon />
      </span>
      <span class={css.texts}>
        <span class={css.date}>{textOrEmpty(article.date_label)}</span>
        <span class={css.title}>{textOrEmpty(article.title)}</span>
        {summary && <span class={css.summary}>{summary}</span>}
      </span>
    </button>
  );
}

function ArticleRow({ article }: { article: JsonObject }) {
  return (
    <button {...useArticleButton(article)} class={css.row}>
      <span class={css.thumb}>
        <ArticleCoverThumb link={textOrEmpty(article.cover_url)} radius={6} />
      </span>
      <span class={css.rowTitle}>{textOrEmpty(article.title)}</span>
      <span class={css.date}>{textOrEmpty(article.date_label)}</span>
    </button>
  );
}
