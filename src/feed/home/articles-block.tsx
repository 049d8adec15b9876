/*
 * Shows the first article of an array as a card and the rest as rows. The order is taken as given,
 * so the caller has to put the newest first.
 */
import { type JsonObject, jsonIdOf, textOrEmpty } from '../../values/json.ts';
import { ArticleCard, useArticleButton } from '../articles/article-card.tsx';
import { ArticleCoverThumb } from '../articles/article-cover.tsx';
import css from './articles-block.module.css';

const keyPrefix = 'home-article';

/** The newest article at length, the others below it in a line each. */
export function ArticlesBlock({ articles }: { articles: readonly JsonObject[] }) {
  // With an empty array `first` is undefined, and neither the card nor the list below it is drawn.
  const [first, ...others] = articles;
  return (
    <div>
      {first && <ArticleCard article={first} keyPrefix={keyPrefix} />}
      {others.length > 0 && (
        <div class={css.others}>
          {others.map((article) => (
            <ArticleRow key={jsonIdOf(article)} article={article} />
          ))}
        </div>
      )}
    </div>
  );
}

function ArticleRow({ article }: { article: JsonObject }) {
  // `class` comes after the spread, so the row's own class would win over one from the hook.
  return (
    <button {...useArticleButton(article, keyPrefix)} class={css.row}>
      <span class={css.thumb}>
        <ArticleCoverThumb link={textOrEmpty(article.cover_url)} radius={6} />
      </span>
      <span class={css.title}>{textOrEmpty(article.title)}</span>
      <span class={css.date}>{textOrEmpty(article.date_label)}</span>
    </button>
  );
}
