/*
 * Shows one queue: its name and facts, the actions on it, pills that filter by type, and a section
 * of pictures for each type shown. QueueDetailState loads the queue and derives items, sections
 * and filter; the components here read those signals and send choices back. The viewer and the
 * editor open as pages on top of this one and get the items as they are at the tap. Leaving a
 * shared queue goes back to the list of queues.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { pushPage, usePageTitleId } from '../../ui/layers/layers.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { InfoCard } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { formatServerDateYmdSlash } from '../../values/server-time.ts';
import { ReferenceCompareViewer } from '../compare/reference-compare-viewer.tsx';
import { ReferenceQueueEditor } from '../editor/reference-queue-editor.tsx';
import { showQueueShareSheet } from '../members/queue-share-sheet.tsx';
import { tellQueueChanged } from '../queue-news.ts';
import type { QueueWithItems } from '../queues-api.ts';
import {
  type QueueItem,
  queueListPath,
  queuePath,
  type ReferenceQueue,
  type ReferenceType,
  typeLooks,
} from '../reference-queue.ts';
import { SharingBadge } from '../sharing-badge.tsx';
import { TypeChip } from '../type-chip.tsx';
import { QueueDetailState, type QueueFilter } from './queue-detail-state.ts';
import { QueueItemGrid } from './queue-item-grid.tsx';
import css from './reference-queue-detail-screen.module.css';

const play = ['p:M8 5l11 7-11 7z'];
const addPerson = ['c:10,8,4', 'p:M3 20c.8-3.9 3.6-5.8 7-5.8s6.2 1.9 7 5.8M19 8v6M16 11h6'];

/** Holds the pictures up against the scene, from the one at that place on. */
const compare = (items: readonly QueueItem[], start: number) =>
  void pushPage((close) => <ReferenceCompareViewer items={items} start={start} onClose={() => close()} />);

/** The page of one queue. */
export function ReferenceQueueDetailScreen({ queueId }: { queueId: number }) {
  const app = useAppScope();
  const state = useFollowingState(() => new QueueDetailState(app, queueId));
  // While there is no reply, the load view stands in with the error text and the retry.
  const reply = state.reply.value;
  return (
    <MiniAppPageBody ofPictures testId="rq-detail" onRefresh={() => state.load()}>
      {reply ? (
        <Queue reply={reply} state={state} />
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={state.retry.value} />
      )}
    </MiniAppPageBody>
  );
}

/**
 * The count in the facts line is that of the whole reply, whatever the filter shows.
 */
function Queue({ reply: { queue, items }, state }: { reply: QueueWithItems; state: QueueDetailState }) {
  const titleId = usePageTitleId();
  // When this gives an empty text, the separating dot goes with it.
  const date = formatServerDateYmdSlash(queue.updatedAt);
  // A tap on a picture opens the viewer on the whole queue, not just on the section or the filter.
  // The place is found by object identity, which works because the sections are filtered from the
  // same items. With two poses ahead of three compositions, a tap on the second composition starts
  // at index 3.
  return (
    <>
      <h1 class={css.title} id={titleId}>
        {queue.name}
      </h1>
      <p class={css.facts}>
        {items.length} 张图片{date && ` · ${date}`}
        {state.isShared.value && <SharingBadge />}
      </p>
      <Actions queue={queue} state={state} />
      {items.length > 0 ? (
        <>
          <Pills state={state} />
          {state.shownSections.value.map(({ type, items }) => (
            <Section
              key={type}
              type={type}
              items={items}
              onTap={(item) => compare(state.items.peek(), state.items.peek().indexOf(item))}
            />
          ))}
        </>
      ) : (
        <div class={css.empty}>
          <InfoCard title="队列里还没有图片" body="点“编辑队列”，在动作、构图、灯光分类里添加图片。" />
        </div>
      )}
    </>
  );
}

function Actions({ queue, state }: { queue: ReferenceQueue; state: QueueDetailState }) {
  const { openRoute } = useAppScope();
  // "开始对照" goes through just the sections in view, from their first picture, unlike a tap on a
  // picture. With nothing shown the button gets no handler.
  const shown = state.shownSections.value.flatMap(({ items }) => items);
  // These items become the version that the editor takes as opened, against which it later works
  // out what the user has changed.
  const edit = () =>
    void pushPage((close) => (
      <ReferenceQueueEditor queue={queue} items={state.items.peek()} onClose={() => close()} />
    ));
  // The sheet's answer tells whether the user has left the queue. If not, this page stays and no
  // news goes out.
  const share = async () => {
    const hasLeft = await showQueueShareSheet(state.queueId);
    if (!hasLeft) return;
    // First leaves this page, which would otherwise hear of the change and load a queue that is gone.
    openRoute(queueListPath, { replace: true });
    tellQueueChanged(state.queueId);
  };
  return (
    <ChipWrap>
      <ActionPillButton label="编辑队列" compact icon={icons.edit} testId="rq-edit" onTap={edit} />
      <ActionPillButton label="共享" compact icon={addPerson} testId="rq-share" onTap={() => void share()} />
      <ActionPillButton
        label="生成策划单"
        compact
        icon={icons.document}
        testId="rq-plan"
        onTap={() => openRoute(`${queuePath(state.queueId)}/plan`)}
      />
      <ActionPillButton
        label="开始对照"
        compact
        primary
        icon={play}
        testId="rq-compare"
        onTap={shown.length > 0 ? () => compare(shown, 0) : undefined}
      />
    </ChipWrap>
  );
}

function Pills({ state }: { state: QueueDetailState }) {
  // Lit by the filter in force, not by the last choice: when the chosen type has lost its last
  // picture, the pill for all lights up.
  const pill = (value: QueueFilter, label: string, count: number, colour: string) => (
    <TypeChip
      key={value}
      label={`${label} ${count}`}
      colour={colour}
      isOn={state.filter.value === value}
      testId={`rq-pill-${value}`}
      onTap={() => state.choose(value)}
    />
  );
  // The counts come from all sections, not from those shown, so they stay the same when a filter
  // is chosen. A type without pictures has no pill.
  return (
    <div class={css.pills}>
      <ChipWrap>
        {pill('all', '全部', state.items.value.length, '#24212A')}
        {state.sections.value.map(({ type, items }) =>
          pill(type, typeLooks[type].label, items.length, typeLooks[type].colour),
        )}
      </ChipWrap>
    </div>
  );
}

interface SectionProps {
  readonly type: ReferenceType;
  readonly items: readonly QueueItem[];
  /**
   * Gets the picture itself, since its index in the section is not its index in the queue.
   */
  readonly onTap: (item: QueueItem) => void;
}

function Section({ type, items, onTap }: SectionProps) {
  const { title, colour } = typeLooks[type];
  // The grid reports an index within this section's items, which is turned back into the picture
  // here.
  return (
    <section class={css.section} data-testid={`rq-section-${type}`}>
      <h2 class={css.head}>
        <span class={css.mark} style={{ background: colour }} />
        {title} · {items.length}
      </h2>
      <QueueItemGrid items={items} onTap={(index) => onTap(items[index]!)} />
    </section>
  );
}
