import type { Work } from '../../artwork/work.ts';
import type { TagMatch } from '../content-api.ts';

/** One picture of the carousel, and where it leads. */
export interface HighlightSet {
  readonly cover: Work;
  readonly label: '近期热搜' | '本周精选';
  /** Without a link a tap opens the cover's own page. */
  readonly link?: string;
}

const othersFeatured = 4;
const ratioOf = (work: Work) => work.aspectRatio.value ?? 1;

export const itemHasTag = (work: Work, tagId: number): boolean =>
  work.tags.value.some((tag) => tag.tagId === tagId);

/** The first upright work, and with it the widest of the others. */
export function pickFeaturedFeedItems(works: readonly Work[]): readonly Work[] {
  const lead = works.find((work) => ratioOf(work) < 0.85) ?? works[0];
  const others = works.filter((work) => work !== lead).sort((a, b) => ratioOf(b) - ratioOf(a));
  return lead ? [lead, ...others.slice(0, othersFeatured)] : [];
}

interface HighlightSources {
  readonly trending: readonly TagMatch[];
  readonly featured: readonly Work[];
  /** All that the page has loaded. */
  readonly loaded: readonly Work[];
  /** Fetched for the tags that none of the loaded works carries. */
  readonly covers: ReadonlyMap<number, Work>;
}

/** A picture for each tag that people search for, none twice; without such tags the featured works. */
export function buildHighlightSets(sources: HighlightSources): readonly HighlightSet[] {
  const { covers, featured, loaded, trending } = sources;
  const used = new Set<Work>();
  const sets = trending.flatMap(({ tagId }): HighlightSet[] => {
    const fetched = covers.get(tagId);
    const isFree = (work: Work) => !used.has(work);
    const own = loaded.find((work) => isFree(work) && itemHasTag(work, tagId)) ?? fetched;
    const cover = own && isFree(own) ? own : featured.find(isFree);
    if (!cover) return [];
    used.add(cover);
    const tag = String(tagId);
    const query = { tags: tag, tag, cover: cover.imageId, sort: 'random' };
    const shows = cover === fetched || itemHasTag(cover, tagId);
    const link = `/search?${shows ? new URLSearchParams(query) : `tag=${tag}`}`;
    return [{ cover, label: '近期热搜', link }];
  });
  if (sets.length > 0) return sets;
  return [...new Set(featured)].map((cover) => ({ cover, label: '本周精选' }));
}
