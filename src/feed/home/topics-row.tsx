/*
 * Shows up to twelve featured topics as picture cards, each opening a search for its tags. Topics
 * without a picture or tags are dropped first, and the cards and their colours rely on that.
 */
import { useAppScope } from '../../app-scope.ts';
import { WorkImageView } from '../../artwork/pictures/work-image.tsx';
import type { TagTree } from '../../state/tag-catalogue.ts';
import { parseHexColorOrInk } from '../../ui/look/colours.ts';
import type { FeaturedTag } from './home-sections.ts';
import css from './topics-row.module.css';

const mostTopics = 12;

/** Characters, scenes and the like, each with a picture and the way to its works. */
export function TopicsRow({ topics, tagTree }: { topics: readonly FeaturedTag[]; tagTree: TagTree }) {
  // The filter runs before the cut, so dropped topics take up no places. It also upholds the `!`
  // on `cover` and on `tagIds[0]` further down.
  const shown = topics.filter(({ cover, tagIds }) => cover && tagIds.length > 0).slice(0, mostTopics);
  return (
    <div class={css.row}>
      {shown.map((topic) => (
        <TopicCard key={topic.tagIds.join('-')} topic={topic} colour={familyColour(topic, tagTree)} />
      ))}
    </div>
  );
}

/**
 * The first tag alone decides the colour, through the root of its family; further tags of the
 * topic have no say.
 */
function familyColour({ tagIds }: FeaturedTag, tagTree: TagTree): string {
  const root = tagTree.rootTagIdOf(tagIds[0]!);
  return parseHexColorOrInk(root === undefined ? '' : tagTree.colorTextOf(root));
}

function TopicCard({ topic, colour }: { topic: FeaturedTag; colour: string }) {
  const { openRoute } = useAppScope();
  const { cover, families, label, tagIds } = topic;
  // Ids 3 and 8 give `tags=3%2C8`, as URLSearchParams escapes the comma.
  const query = new URLSearchParams({ tags: tagIds.join(',') });
  return (
    <button
      type="button"
      class={css.topic}
      style={{ '--family': colour }}
      data-testid={`home-topic-${tagIds.join('-')}`}
      onClick={() => openRoute(`/search?${query}`)}
    >
      <span class={css.cover}>
        <WorkImageView work={cover!} purpose="card" width={120} height={160} deferred />
      </span>
      <span class={css.name}>
        <span class={css.label}>{label}</span>
      </span>
      <span class={css.families}>{families}</span>
    </button>
  );
}
