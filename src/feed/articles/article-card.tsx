/*
 * Shows an article as a card that is one large button, and offers that button's attributes
 * separately for other looks. Fields that are missing from the article's JSON become empty texts.
 */
import { useAppScope } from '../../app-scope.ts';
import { type JsonObject, jsonIdOf, textOrEmpty } from '../../values/json.ts';
import css from './article-card.module.css';
import { ArticleCoverThumb } from './article-cover.tsx';

/** The attributes of a button that opens the article. */
export function useArticleButton(article: JsonObject, keyPrefix: string) {
  // This calls a hook, so `useArticleButton` itself may only be called while a component renders,
  // and not conditionally.
  const { openRoute } = useAppScope();
  // One id serves both the test id and the route: with the prefix `article-card`, article 5 is
  // `article-card-5` and opens `/articles/5`.
  const id = jsonIdOf(article);
  return {
    type: 'button' as const,
    'data-testid': `${keyPrefix}-${id}`,
    onClick: () => openRoute(`/articles/${id}`),
  };
}

/** An article with its cover and what it is about. */
export function ArticleCard({ article, keyPrefix }: { article: JsonObject; keyPrefix: string }) {
  // An empty summary renders no element, so it leaves no empty line in the card.
  const summary = textOrEmpty(article.summary);
  return (
    <button {...useArticleButton(article, keyPrefix)} class={css.card}>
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
