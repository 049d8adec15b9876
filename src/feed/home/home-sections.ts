import type { Follow } from '../../artwork/follows.ts';
import type { Work } from '../../artwork/work.ts';
import { asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';

/** A creator whom the page recommends. */
export interface HomeCreator {
  readonly follow: Follow;
  readonly name: string;
  readonly avatarUrl: string;
  readonly imageCount: number;
  readonly works: readonly Work[];
}

/** The sections of the home page, as the service sends them. */
export interface HomeSections {
  readonly creators: readonly HomeCreator[];
  readonly notices: readonly JsonObject[];
  readonly articles: readonly JsonObject[];
}

/** A character, scene or the like with a picture, and the tags that a search for it asks for. */
export interface FeaturedTag {
  readonly tagIds: readonly number[];
  readonly cover: Work | undefined;
  /** "parent·name" of each tag. */
  readonly label: string;
  /** The families that the tags belong to. */
  readonly families: string;
}

export function readFeaturedTag(item: JsonObject, cover: Work | undefined): FeaturedTag {
  const tags = asJsonMapList(item.tags);
  const families = new Set(tags.map((tag) => textOrEmpty(tag.root_name)).filter(Boolean));
  return {
    tagIds: (Array.isArray(item.tag_ids) ? item.tag_ids : []).flatMap((id) => jsonIntOrNull(id) ?? []),
    cover,
    label: tags.map(featuredTagLabel).join(' + '),
    families: [...families].join(' · '),
  };
}

function featuredTagLabel(tag: JsonObject): string {
  const parent = textOrEmpty(tag.parent_name);
  return (parent && `${parent}·`) + textOrEmpty(tag.name);
}
