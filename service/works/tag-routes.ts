import { characterTags, readerOfLines, type Tag, tagLine, tagsOf } from '../catalog/tags.ts';
import { type Json, openGet, type Route } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import type { WorkDesk } from './desk.ts';
import type { Work } from './work.ts';
import { idsOf } from './work-search.ts';

const week = 7 * 24 * 60 * 60_000;

/** The searches that the start page offers: tags that go well together. */
const topics = [
  ['嫦娥'],
  ['海边', '电影感'],
  ['爱丽丝', '森林'],
  ['花田', '日系'],
  ['白素贞'],
  ['雪地'],
  ['九尾狐'],
  ['天台', '胶片'],
];

const shown = ({ tag_id, name }: Tag): Json => ({ tag_id, name });

/** The tags that weigh most, as many as the query asks for. */
function heaviest(
  weights: ReadonlyMap<number, number>,
  tags: readonly Tag[],
  query: URLSearchParams,
): Json[] {
  return [...weights]
    .sort(([a, one], [b, other]) => other - one || a - b)
    .flatMap(([id]) => tags.find((tag) => tag.tag_id === id) ?? [])
    .slice(0, Math.max(wholeOf(query.get('limit')) ?? 8, 0))
    .map(shown);
}

/** How much each tag weighs when every work gives its own weight to all of its tags. */
function weigh(works: readonly Work[], weightOf: (work: Work) => number): Map<number, number> {
  const weights = new Map<number, number>();
  for (const work of works) {
    const weight = weightOf(work);
    if (weight > 0) for (const id of work.tags) weights.set(id, (weights.get(id) ?? 0) + weight);
  }
  return weights;
}

/** The words of a text: signs and pictures don't count. */
const wordsOf = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

/** Tags that begin with the word come before those that only hold it. */
function holding(tags: readonly Tag[], word: string): Tag[] {
  return tags
    .map((tag) => ({ tag, name: wordsOf(tag.name).join('') }))
    .filter(({ tag, name }) => tag.parent_tag_id !== null && name.includes(word))
    .sort((a, b) => rank(a.name, word) - rank(b.name, word))
    .map(({ tag }) => tag);
}

const rank = (name: string, word: string) => name.indexOf(word) + (name === word ? -1 : 0);

/** The tags that a text may mean. Where none holds all of it, each of its words finds its own. */
function matching(tags: readonly Tag[], text: string): Tag[] {
  const words = wordsOf(text);
  if (words.length === 0) return [];
  const found = holding(tags, words.join(''));
  return found.length > 0 ? found : [...new Set(words.flatMap((word) => holding(tags, word).slice(0, 1)))];
}

/** Tags that people may want: liked lately, used together, or typed. */
export const tagRoutes = (desk: WorkDesk): Route[] => {
  const { works, context } = desk;
  const tagsNow = () => tagsOf(context.store);

  const topic = (names: readonly string[], userId: number): Json[] => {
    const tags = tagsNow();
    const chosen = names.flatMap((name) => tags.find((tag) => tag.name_zh === name) ?? []);
    const fitting = works.published.filter((work) => chosen.every((tag) => work.tags.includes(tag.tag_id)));
    const [cover] = fitting.sort((a, b) => b.likes.length - a.likes.length);
    if (!cover) return [];
    const texts = chosen.map((tag) => {
      const line = tagLine(tags, tag.tag_id);
      return { name: tag.name, parent_name: line.length > 2 ? line[1]?.name : '', root_name: line[0]?.name };
    });
    return [
      { tag_ids: chosen.map((tag) => tag.tag_id), tags: texts, cover: desk.describe([cover], userId)[0] },
    ];
  };

  return [
    openGet('/api/tags/trending', ({ query }) => {
      const recent = (work: Work) => work.likes.filter(({ at }) => desk.now - at <= week).length;
      const characters = characterTags(tagsNow()).map(({ tag }) => tag);
      return { items: heaviest(weigh(works.published, recent), characters, query) };
    }),

    openGet('/api/tags/related', ({ query }) => {
      const tags = tagsNow();
      const chosen = idsOf(query.get('tags'));
      const linesOf = readerOfLines(tags);
      const inCommon = (work: Work) => [...linesOf(work.tags)].filter((id) => chosen.has(id)).length;
      const weights = weigh(works.published, inCommon);
      for (const id of chosen) weights.delete(id);
      return { items: heaviest(weights, tags, query) };
    }),

    openGet('/api/home/featured-tags', ({ userId }) => ({
      items: topics.flatMap((names) => topic(names, userId)),
    })),

    openGet('/api/app/v1/search/keywords', ({ query }) => {
      const matched = matching(tagsNow(), query.get('q') ?? '');
      return { matched: matched.slice(0, 10).map(shown), best_tag_id: matched[0]?.tag_id ?? null };
    }),
  ];
};
