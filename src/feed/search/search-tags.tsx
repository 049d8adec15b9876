import type { Tag, TagTree } from '../../state/tag-catalogue.ts';
import { ActionPillButton, Pressable } from '../../ui/inputs/buttons.tsx';
import { parseHexColorOrInk } from '../../ui/look/colours.ts';
import { PathIcon } from '../../ui/look/icons.tsx';
import type { TagMatch } from '../content-api.ts';
import css from './search-tags.module.css';

/** A tag's family shares the colour of its root. */
const familyOf = (tree: TagTree | undefined, { tagId }: Tag) => ({
  '--family': parseHexColorOrInk(tree?.colorTextOf(tree.rootTagIdOf(tagId) ?? tagId) ?? ''),
});

interface SuggestionsProps {
  readonly suggestions: readonly TagMatch[];
  readonly onSelect: (match: TagMatch) => void;
}

/** Under the search field: the tags that the typed text may mean. */
export const SearchSuggestionList = ({ suggestions, onSelect }: SuggestionsProps) => (
  <ul class={css.suggestions}>
    {suggestions.map((match) => (
      <li key={match.tagId}>
        <Pressable class={css.suggestion!} testId={`suggest-${match.tagId}`} onTap={() => onSelect(match)}>
          {match.name}
        </Pressable>
      </li>
    ))}
  </ul>
);

interface TagsProps {
  /** `undefined` until the catalogue has loaded; `tags` is empty until then. */
  readonly tree: TagTree | undefined;
  readonly tags: readonly Tag[];
  /** Chooses the tag, or takes it back. */
  readonly onToggle: (tagId: number) => void;
}

export const ChosenTags = ({ tree, tags, onToggle }: TagsProps) => (
  <div class={css.row}>
    {tags.map((tag) => (
      <Pressable
        key={tag.tagId}
        class={`${css.chip} ${css.chosen}`}
        style={familyOf(tree, tag)}
        label={`去掉${tag.displayName}`}
        testId={`chosen-${tag.tagId}`}
        onTap={() => onToggle(tag.tagId)}
      >
        <span class={css.name}>{tag.displayName}</span>
        <PathIcon commands={['p:M18 6 6 18M6 6l12 12']} size={14} strokeWidth={2.2} />
      </Pressable>
    ))}
  </div>
);

export const RelatedTagsRow = ({ tree, tags, onToggle }: TagsProps) => (
  <div class={css.row} data-testid="search-related">
    <span class={css.hint}>一起搜的人还加了：</span>
    {tags.map((tag) => {
      const root = tree?.tagById(tree.rootTagIdOf(tag.tagId) ?? tag.tagId);
      return (
        <Pressable
          key={tag.tagId}
          class={`${css.chip} ${css.related}`}
          style={familyOf(tree, tag)}
          testId={`related-${tag.tagId}`}
          onTap={() => onToggle(tag.tagId)}
        >
          {root && root !== tag && <span class={css.root}>{root.displayName}</span>}
          <span class={css.name}>{tag.displayName}</span>
        </Pressable>
      );
    })}
  </div>
);

/** Holds the place of the related tags while they are on their way. */
export const RelatedTagsSpace = () => <div class={css.row} />;

/** No work was found: offers to remove the chosen tags one by one. */
export const SearchEmptyView = ({ tree, tags, onToggle }: TagsProps) => (
  <div class={css.empty} data-testid="search-empty">
    <h2 class={css.emptyTitle}>没有找到匹配的例图</h2>
    <p class={css.emptyText}>暂无匹配图片，试试减少筛选条件。</p>
    {tags.length > 0 && <p class={css.relaxHint}>试试放宽一个条件：</p>}
    {tags.map((tag) => (
      <div key={tag.tagId} class={css.relax} data-testid={`relax-${tag.tagId}`}>
        <span>去掉 </span>
        <span class={css.relaxTag} style={familyOf(tree, tag)}>
          {tag.displayName}
        </span>
        <Pressable
          class={css.relaxButton!}
          label={`去掉${tag.displayName}`}
          testId={`relax-go-${tag.tagId}`}
          onTap={() => onToggle(tag.tagId)}
        >
          去掉
        </Pressable>
      </div>
    ))}
  </div>
);

/** "同城" and "同省" go by the user's own city. */
export const CityMissingView = ({ button, onTap }: { button: string; onTap: () => void }) => (
  <div class={css.empty} data-testid="search-no-city">
    <h2 class={css.emptyTitle}>还不知道你的城市</h2>
    <p class={css.emptyText}>“同城”和“同省”按你的活动城市找例图。</p>
    <div class={css.way}>
      <ActionPillButton label={button} primary compact testId="search-set-city" onTap={onTap} />
    </div>
  </div>
);
