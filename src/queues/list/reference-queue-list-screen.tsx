/*
 * Shows the user's own queues, which he can sort, above those shared with him, along with his
 * quota and a form for a new queue. `QueueListState` holds the lists, the order and the quota,
 * `NewQueueState` the form; neither knows the other, and a new queue reaches the list through the
 * queue news. A drag and Shift with an arrow key both end in `moveQueue`, whose new order comes
 * back through `own` and draws the cards again.
 */
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState, useScreenState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap, Pressable } from '../../ui/inputs/buttons.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { useBorrowedFocus } from '../../ui/layers/own-focus.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { CardBox, InfoCard } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow, SectionHeading } from '../../ui/pages/page-frames.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import { followTileDrag } from '../../ui/touch/tile-drag.ts';
import { QueueNameField } from '../queue-name-field.tsx';
import type { ReferenceQueue } from '../reference-queue.ts';
import { NewQueueState } from './new-queue-state.ts';
import { QueueListState } from './queue-list-state.ts';
import type { QueueQuota } from './queue-quota.ts';
import { ReferenceQueueCard } from './reference-queue-card.tsx';
import css from './reference-queue-list-screen.module.css';

/** The height of a card, in rem. Two cards share a row, so that each counts for half of it. */
const cardHeight = 8;
/** The height of the part above the user's own queues, in rem. */
const headHeight = 12;

/** The home of reference queues: the user's own in his order, and those that others share with him. */
export function ReferenceQueueListScreen() {
  const app = useAppScope();
  const state = useFollowingState(() => new QueueListState(app));
  const form = useScreenState(() => new NewQueueState(app));
  // Empty until the first reply, which leaves out the whole section with its heading.
  const shared = state.reply.value?.shared ?? [];
  return (
    <MiniAppPageBody testId="rq-list" onRefresh={() => state.load()}>
      <PageTitleRow title="例图队列" />
      <NewQueue form={form} />
      <ArrivingContent>{state.quota.value && <QuotaCard quota={state.quota.value} />}</ArrivingContent>
      <OwnQueues state={state} />
      {shared.length > 0 && (
        <>
          <SectionHeading title="共享给我的队列" />
          <RowBlocks rows={shared} rowHeight={cardHeight} class={css.grid!}>
            {(queue) => <ReferenceQueueCard key={queue.id} queue={queue} />}
          </RowBlocks>
        </>
      )}
    </MiniAppPageBody>
  );
}

function NewQueue({ form }: { form: NewQueueState }) {
  const box = useRef<HTMLDivElement>(null);
  const isOpen = form.isOpen.value;
  // The input exists only while the form is open, so it is looked up by a function through the
  // box, which stays in the page.
  useBorrowedFocus(() => box.current!.querySelector('input'), isOpen);
  return (
    <div ref={box}>
      {/* The button stays in the page, to get the focus back from the form. */}
      <div hidden={isOpen}>
        <ActionPillButton
          label="新建队列"
          icon={icons.add}
          primary
          compact
          testId="rq-create-open"
          onTap={() => form.open()}
        />
      </div>
      {isOpen && <NewQueueForm form={form} />}
    </div>
  );
}

/**
 * Submitting from the name field and tapping the button take the same way through `create`, so
 * both get the same check and error message.
 */
function NewQueueForm({ form }: { form: NewQueueState }) {
  return (
    <CardBox testId="rq-create-form">
      <div class={css.form}>
        <QueueNameField
          name={form.name}
          hint="不超过 20 个字符"
          faulty={form.isFaulty(form.name)}
          onSubmit={() => void form.create()}
        />
        <InlineMessageBox message={form.errorText.value} testId="rq-name-error" />
        <ChipWrap>
          <ActionPillButton label="取消" compact onTap={() => form.cancel()} />
          <ActionPillButton
            label="创建"
            compact
            primary
            busy={form.busy.value}
            testId="rq-create-submit"
            onTap={() => void form.create()}
          />
        </ChipWrap>
      </div>
    </CardBox>
  );
}

/**
 * The share runs from 0 to 1 and becomes the width of the bar: 0.5 gives 50%, and a user over his
 * limit gets 100%, as the share is capped. An empty offer leaves out the link to the membership.
 */
function QuotaCard({ quota }: { quota: QueueQuota }) {
  const { openRoute } = useAppScope();
  return (
    <div class={css.quota} data-testid="rq-quota">
      <div class={css.used}>
        <span>{quota.text}</span>
        <span class={css.bar}>
          <span style={{ width: `${quota.share * 100}%` }} />
        </span>
      </div>
      {quota.offer && (
        <Pressable class={css.offer!} testId="rq-quota-offer" onTap={() => openRoute('/billing/vip')}>
          {quota.offer}
          <PathIcon commands={icons.chevronRight} size={16} />
        </Pressable>
      )}
    </div>
  );
}

/**
 * Tells three cases apart: `undefined` means that no load has succeeded yet and shows the load
 * error view, an empty list shows how to begin, and a filled one the cards. The hint about sorting
 * needs at least two queues.
 */
function OwnQueues({ state }: { state: QueueListState }) {
  const queues = state.own.value;
  return (
    <>
      <SectionHeading title="我的例图队列" note={queues && `${queues.length} 个队列`} />
      {!queues && <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />}
      {queues?.length === 0 && (
        <InfoCard title="还没有例图队列" body="新建一个队列，再从收藏或搜索结果中加入固定例图。" />
      )}
      {queues && queues.length > 0 && <SortableQueues queues={queues} state={state} />}
      {queues && queues.length > 1 && <p class={css.hint}>长按队列卡片后拖动排序，松手自动保存。</p>}
    </>
  );
}

/**
 * Steps through the list for each key. Two cards share a row, so up and down go two places.
 */
const steps: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -2, ArrowDown: 2 };

function SortableQueues({ queues, state }: { queues: readonly ReferenceQueue[]; state: QueueListState }) {
  const grid = useRef<HTMLDivElement>(null);
  // Depends on `state` alone, so a new order of the cards does not set up the drag again. The ids
  // stand in `data-tile` as text, hence `Number`.
  useEffect(
    () => followTileDrag(grid.current!, (from, to) => state.moveQueue(Number(from), Number(to))),
    [state],
  );
  // The id of the queue last moved by key, until its card has the focus again. A ref, because
  // changing it must not cause another render.
  const moved = useRef<number | undefined>(undefined);
  // The browser takes the focus from a card that changes its place in the page.
  useLayoutEffect(() => {
    if (moved.current === undefined) return;
    // By now the cards stand in their new order, so the button is found by the queue's id and not
    // by its place.
    grid.current!.querySelector<HTMLElement>(`[data-tile="${moved.current}"] > button`)?.focus();
    // Cleared so that a later change of the list, such as a reload, does not pull the focus back
    // to this card.
    moved.current = undefined;
  }, [queues]);
  /** Shift and an arrow key move a queue, like dragging it with a finger. */
  const moveWithKey = (event: KeyboardEvent, index: number) => {
    // From index 3, the up key leads to index 1. From index 0, the left key leads to -1, where
    // there is no queue. Other keys give a step of 0 and so the card itself; the next line ends
    // both cases.
    const target = queues[index + (steps[event.key] ?? 0)];
    if (!event.shiftKey || !target || target === queues[index]) return;
    // Comes after the check, so keys that move nothing keep their usual effect in the browser.
    event.preventDefault();
    // Set before `moveQueue`, because the new order leads to the render whose layout effect reads
    // it.
    moved.current = queues[index]!.id;
    state.moveQueue(moved.current, target.id);
  };
  return (
    <div ref={grid}>
      <RowBlocks rows={queues} rowHeight={cardHeight} above={headHeight} class={css.grid!}>
        {(queue) => (
          // biome-ignore lint/a11y/noStaticElementInteractions: the keys are pressed on the card's own button.
          <div
            key={queue.id}
            data-tile={queue.id}
            onKeyDown={(event) => moveWithKey(event, queues.indexOf(queue))}
          >
            <ReferenceQueueCard queue={queue} />
          </div>
        )}
      </RowBlocks>
    </div>
  );
}
