import { type Json, notFound, type ServiceContext } from '../core/area.ts';
import { type Article, articles, siteNews } from './sample-articles.ts';

const day = 24 * 60 * 60_000;

/** "9月18日", as the day is called in China. */
const dayLabel = (time: number): string =>
  new Date(time).toLocaleDateString('zh-CN', { month: 'long', day: 'numeric', timeZone: 'Asia/Shanghai' });

/**
 * Articles and announcements, the newest first. The sample texts are dated before the service's first day.
 */
export class Editorial {
  readonly #context: ServiceContext;

  constructor(context: ServiceContext) {
    this.#context = context;
  }

  #timeOf({ daysAgo }: { readonly daysAgo: number }): number {
    const { store, now } = this.#context;
    return store.section('editorial', () => ({ begin: now().getTime() })).begin - daysAgo * day;
  }

  get articles(): readonly Article[] {
    return articles;
  }

  get(id: number): Article {
    const article = articles.find((one) => one.id === id);
    if (!article) throw notFound('文章不存在或已删除。');
    return article;
  }

  /** An article as lists send it. */
  describe(article: Article): Json {
    const { id, cover, title, summary } = article;
    return { id, cover_url: cover, date_label: this.dayOf(article), title, summary };
  }

  dayOf(article: Article): string {
    return dayLabel(this.#timeOf(article));
  }

  get notices(): { title: string; body: string; time: number; day: string }[] {
    return siteNews.map(({ title, body, ...notice }) => {
      const time = this.#timeOf(notice);
      return { title, body, time, day: dayLabel(time) };
    });
  }
}
