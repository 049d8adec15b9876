/*
 * Draws the page on which pictures from a search, the favourites or the user's own works are
 * picked and added to a queue. One `ReferencePickerState` holds what changes; the components read
 * its signals and pass taps back to it. The filter panel sits in a drawer around the page and
 * works on the same state. The components are divided by the signals they read, so that a pick
 * redraws the count and the line about the queue, but not the grid.
 */
import { computed } from '@preact/signals';
import { useAppScope } from '../../app-scope.ts';
import { FilteredScreen } from '../../feed/tag-filter/filter-drawer.tsx';
import { anyRegion } from '../../feed/tag-filter/region-choice.ts';
import { TagFilterPanel } from '../../feed/tag-filter/tag-filter-panel.tsx';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup, type Options } from '../../ui/inputs/choices.tsx';
import { DropDownField } from '../../ui/inputs/form-rows.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { InfoCard } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { MasonryImageGrid } from '../../ui/pictures/masonry-image-grid.tsx';
import type { QueueWithItems } from '../queues-api.ts';
import { type ReferenceType, readReferenceType, referenceTypes, typeLooks } from '../reference-queue.ts';
import { PickerMark, PickerPicture } from './picker-tile.tsx';
import css from './reference-picker-screen.module.css';
import { type PickerSource, ReferencePickerState } from './reference-picker-state.ts';

const sources: Options<PickerSource> = [
  ['search', '搜索'],
  ['favorites', '收藏'],
  ['works', '我的作品'],
];

/** What the user can do when a source has no pictures. */
const hints: Readonly<Record<PickerSource, string>> = {
  search: '换几个 Tag 试试。',
  favorites: '当前账号还没有收藏图片。',
  works: '还没有公开的作品。',
};

const types: Options<ReferenceType> = referenceTypes.map((type) => [type, typeLooks[type].label]);

interface PickerScreenProps {
  readonly queueId: number;
  /** The source and the type from the link. Unknown ones open a search for poses. */
  readonly source: string | undefined;
  readonly type: string | undefined;
}

const readSource = (name: string | undefined): PickerSource =>
  name === 'favorites' || name === 'works' ? name : 'search';

/** Chooses pictures for a queue. */
export function ReferencePickerScreen({ queueId, source, type }: PickerScreenProps) {
  const app = useAppScope();
  // The link only sets where the state starts. Afterwards the chips and the drop-down change the
  // state's own source and type.
  const state = useLoadedState(
    () => new ReferencePickerState(app, queueId, readSource(source), readReferenceType(type)),
  );
  // This is the queue, not the pictures. Without it there is nothing to add to, so the choice and
  // the bar at the bottom both wait for it.
  const reply = state.reply.value;
  return (
    <FilteredScreen drawer={state.drawer} dimTestId="rq-filter-dim" panel={<Filters state={state} />}>
      <MiniAppPageBody ofPictures testId="rq-picker" bottom={reply && <AddBar state={state} />}>
        <PageTitleRow title="选择图片" />
        {reply ? (
          <Choice state={state} reply={reply} />
        ) : (
          <LoadErrorView message={state.loadError.value} onRetry={state.retry.value} />
        )}
      </MiniAppPageBody>
    </FilteredScreen>
  );
}

/**
 * Changes to the tags and the lighting go into the state at once, but new pictures are asked for
 * only when the drawer closes. `onClose` goes through `closeFilter`, which also mixes the random
 * order anew; closing the drawer directly keeps the order.
 */
function Filters({ state }: { state: ReferencePickerState }) {
  const { filter, lighting } = state;
  return (
    <TagFilterPanel
      filter={filter}
      lighting={lighting.value}
      region={anyRegion}
      onToggleTag={(tagId) => filter.toggle(tagId)}
      onClearRoot={(rootId) => filter.clearRoot(rootId)}
      onReset={() => filter.clear()}
      onClose={() => state.closeFilter()}
      onLighting={(isOnly) => {
        lighting.value = isOnly;
      }}
      // The picker has no choice of a region: it searches the pictures of all regions.
      onRegion={() => {}}
      onRetry={() => void filter.ready()}
    />
  );
}

function Choice({ state, reply }: { state: ReferencePickerState; reply: QueueWithItems }) {
  // Counts tags, not the lighting: with one tag selected the button says 筛选 1, and with the
  // lighting alone just 筛选.
  const chosen = state.filter.selectedTagIds.value.size;
  return (
    <>
      <QueueLine state={state} name={reply.queue.name} />
      <div class={css.sources}>
        <ChoiceChipGroup
          options={sources}
          value={state.source.value}
          onSelect={(source) => state.chooseSource(source)}
          keyPrefix="rq-source"
          label="图片来源"
        />
        {state.source.value === 'search' && state.filter.tree.value && (
          <ActionPillButton
            label={chosen > 0 ? `筛选 ${chosen}` : '筛选'}
            compact
            icon={icons.filter}
            testId="rq-picker-filter"
            onTap={() => state.drawer.openFilterPanel()}
          />
        )}
      </div>
      <Pictures state={state} />
    </>
  );
}

/** A component of its own, so that a pick doesn't redraw the pictures. */
function QueueLine({ state, name }: { state: ReferencePickerState; name: string }) {
  // Zero is a real answer and is shown, hence the comparison with `undefined` instead of a test
  // for truth.
  const room = state.room.value;
  return (
    <p class={css.queue}>
      添加到 {name}
      {room !== undefined && ` · 还能加 ${room} 张`}
    </p>
  );
}

function Pictures({ state }: { state: ReferencePickerState }) {
  const list = state.list.value;
  // `undefined` means that the first page is still loading or has failed; an empty array is an
  // answer without pictures. The two must be told apart, and in this order, because only the
  // second deserves the hint.
  const items = list.items.value;
  // Shown in one of two places: instead of the pictures when the first page fails, or above the
  // button for more when a later page fails, where the pictures loaded so far stay.
  const error = list.loadError.value;
  if (!items) return <LoadErrorView message={error} onRetry={() => void state.showChosen()} />;
  if (items.length === 0) return <InfoCard title="没有符合条件的图片。" body={hints[state.source.value]} />;
  return (
    <>
      <MasonryImageGrid
        items={items}
        idOf={({ id }) => id}
        ratioOf={({ aspectRatio }) => aspectRatio}
        labelOf={({ isInQueue }) => (isInQueue ? '已在队列' : '选择图片')}
        isPickedOf={({ id, isInQueue }) => {
          // The signal is handed on without reading it here, or a pick would redraw the whole
          // grid.
          const number = state.picks.numberOf(id);
          // `undefined` marks a picture that can't be picked because it is in the queue, `false`
          // one that is free. A plain `computed` is used, since this runs in a callback for an
          // item, where hooks are not allowed.
          return computed(() => (isInQueue ? undefined : number.value !== undefined));
        }}
        columns={2}
        onTap={(item) => state.togglePick(item)}
        picture={(item) => <PickerPicture item={item} />}
        overlay={(item) => <PickerMark item={item} picks={state.picks} />}
      />
      {list.hasMore.value && (
        <div class={css.more}>
          <InlineMessageBox message={error} />
          <ActionPillButton
            label="加载更多"
            busy={list.loading.value !== ''}
            testId="rq-picker-more"
            onTap={() => void list.loadMore(true)}
          />
        </div>
      )}
    </>
  );
}

/**
 * The count includes picks from the other sources, as a change of the source keeps them.
 */
function AddBar({ state }: { state: ReferencePickerState }) {
  return (
    <>
      <InlineMessageBox message={state.errorText.value} testId="rq-picker-error" />
      <div class={css.bar}>
        <span class={css.count}>已选 {state.picks.ids.value.length} 张</span>
        <span class={css.to}>加到</span>
        <div class={css.type}>
          <DropDownField
            options={types}
            value={state.type.value}
            label="加到"
            testId="rq-picker-type"
            onSelect={(type) => {
              // Picks have no type of their own, so a change here also applies to pictures picked
              // earlier.
              state.type.value = type;
            }}
          />
        </div>
        <ActionPillButton
          label="确定加入"
          primary
          compact
          busy={state.busy.value}
          testId="rq-picker-add"
          onTap={state.canAdd.value ? () => void state.confirmAdd() : undefined}
        />
      </div>
    </>
  );
}
