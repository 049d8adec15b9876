/*
 * Draws the filter panel: the region, a section for each root of the tag catalogue, and two
 * switches. Data comes down from `TagFilterState`, whose signals are read while rendering, so a
 * change redraws what depends on it; choices go back up through the callbacks. Until there is a
 * tree, the load view takes the place of the sections, while the region and the switches stay
 * usable. The only state kept here is whether each family is unfolded.
 */
import { useEffect, useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { TagFamilyName, TagLevel } from '../../artwork/tags/tag-family.tsx';
import type { Tag, TagTree } from '../../state/tag-catalogue.ts';
import { Pressable, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceChip } from '../../ui/inputs/choices.tsx';
import { ToggleSwitch } from '../../ui/inputs/switches.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { parseHexColorOrInk } from '../../ui/look/colours.ts';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import type { RegionChoice } from './region-choice.ts';
import { RegionSection } from './region-section.tsx';
import css from './tag-filter-panel.module.css';
import type { TagFilterState } from './tag-filter-state.ts';

interface TagFilterPanelProps {
  readonly filter: TagFilterState;
  readonly lighting: boolean;
  readonly region: RegionChoice;
  readonly onToggleTag: (tagId: number) => void;
  /**
   * Called by the chip "全部" of a family, with the id of that family's root.
   */
  readonly onClearRoot: (rootId: number) => void;
  readonly onReset: () => void;
  readonly onClose: () => void;
  readonly onLighting: (isOnly: boolean) => void;
  readonly onRegion: (region: RegionChoice) => void;
  /** Loads the catalogue again after a failure. */
  readonly onRetry: () => void;
}

/** "筛选": it changes only "省流量" itself, and tells its owner of all other taps. */
export function TagFilterPanel(props: TagFilterPanelProps) {
  const { filter, onRetry } = props;
  // This setting belongs to the whole app and not to the filter. Its switch shows what the signal
  // holds, not what was tapped, and a change that fails is told in a message.
  const { lowDataMode, setLowDataMode } = useAppScope();
  // Reading `value` subscribes the panel, so the sections replace the load view as soon as the
  // catalogue arrives.
  const tree = filter.tree.value;
  // Opening the panel retries a load that has failed.
  useEffect(() => {
    // The empty dependency list runs this once for each mount. A failure that comes later isn't
    // retried from here but waits for a tap in the load view.
    if (filter.loadError.peek()) onRetry();
  }, []);
  return (
    <div class={css.panel} data-testid="filter-panel">
      <header class={css.header}>
        <h2 class={css.title}>筛选</h2>
        <Pressable class={css.reset!} testId="filter-reset" onTap={props.onReset}>
          清空
        </Pressable>
        <TopIconButton icon={icons.close} label="关闭筛选" testId="filter-close" onTap={props.onClose} />
      </header>
      <div class={css.body} data-testid="filter-body">
        <RegionSection region={props.region} onChoose={props.onRegion} />
        {tree ? (
          tree.roots.map((root) => <RootSection key={root.tagId} {...props} tree={tree} root={root} />)
        ) : (
          <div class={css.waiting}>
            <LoadErrorView message={filter.loadError.value} onRetry={onRetry} />
          </div>
        )}
        <SwitchRow
          label="只看带灯位图的"
          icon={icons.lightBulb}
          value={props.lighting}
          onChange={props.onLighting}
          testId="filter-lighting"
        />
        <SwitchRow
          label="省流量"
          value={lowDataMode.value}
          onChange={(isOn) =>
            void setLowDataMode(isOn).catch((error: Error) => showSnackMessage(error.message))
          }
          testId="filter-lowdata"
        />
      </div>
    </div>
  );
}

interface SwitchRowProps {
  readonly label: string;
  readonly icon?: IconCommands;
  readonly value: boolean;
  readonly onChange: (value: boolean) => void;
  readonly testId: string;
}

/**
 * The label is used twice because the visible text is a plain `span`, which isn't tied to the
 * switch; the switch needs its own name.
 */
const SwitchRow = ({ label, icon, ...props }: SwitchRowProps) => (
  <div class={css.switch}>
    {icon && <PathIcon commands={icon} size={18} />}
    <span class={css.switchLabel}>{label}</span>
    <ToggleSwitch {...props} size="small" label={label} />
  </div>
);

/**
 * Picked from the panel's props under the same names, so that the panel can spread its own into
 * each section.
 */
type RootSectionProps = Pick<TagFilterPanelProps, 'filter' | 'onToggleTag' | 'onClearRoot'> & {
  readonly tree: TagTree;
  readonly root: Tag;
};

/** One family of tags: its first level, and the deeper levels below the chosen tags. */
function RootSection({ filter, tree, root, onToggleTag, onClearRoot }: RootSectionProps) {
  // Folding is lost when the section unmounts. The chosen tags aren't, as they live in `filter`.
  const [isOpen, setOpen] = useState(true);
  const { tagId, colorText } = root;
  // Counts the most specific tags only: a play chosen together with two of its characters shows 2,
  // not 3.
  const count = filter.countUnderRoot(tagId);
  // Draws the children of one tag as chips in the family's colour. It serves the first level, with
  // the root as parent, and each opened level below.
  const pills = (parentId: number) =>
    tree
      .childrenOf(parentId)
      .map((tag) => (
        <ChoiceChip
          key={tag.tagId}
          label={tag.displayName}
          colour={colorText}
          selected={filter.selectedTagIds.value.has(tag.tagId)}
          testId={`opt-${tag.tagId}`}
          onTap={() => onToggleTag(tag.tagId)}
        />
      ));
  // The path begins below the root and ends at the deepest chosen tag. If 111 below 11 is chosen,
  // it is [11, 111]; 111 has no children, so only 11 adds a level. A family without a choice has
  // no path and shows its first level alone.
  const levels = (filter.expandedPathByRoot.value.get(tagId) ?? []).filter(
    (id) => tree.childrenOf(id).length > 0,
  );
  // "全部" is marked while nothing under this root is chosen, so it shows the lack of a choice and
  // is no tag itself.
  return (
    <section class={css.root} style={{ '--family': parseHexColorOrInk(colorText) }}>
      <Pressable class={css.head!} testId={`filter-root-${tagId}`} onTap={() => setOpen(!isOpen)}>
        <TagFamilyName name={root.displayName} />
        {count > 0 && <span class={css.count}>{count}</span>}
        <span class={`${css.chevron} ${isOpen ? css.turned : ''}`}>
          <PathIcon commands={icons.chevronRight} size={16} />
        </span>
      </Pressable>
      {isOpen && (
        <>
          <div class={css.pills}>
            <ChoiceChip
              label="全部"
              selected={!filter.hasSelectionUnderRoot(tagId)}
              testId={`opt-all-${tagId}`}
              onTap={() => onClearRoot(tagId)}
            />
            {pills(tagId)}
          </div>
          {levels.map((id) => (
            <TagLevel key={id}>
              <p class={css.caption}>{tree.tagById(id)?.displayName} · 非必选</p>
              <div class={css.pills}>{pills(id)}</div>
            </TagLevel>
          ))}
        </>
      )}
    </section>
  );
}
