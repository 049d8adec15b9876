/*
 * Draws the bottom sheet for sharing a queue, as a view of one `QueueShareSheetState`. Once the
 * state has its reply, `isOwner` decides between a search over the fans with a button in the rows,
 * and a plain list of the members with a button to leave. Taps call methods of the state, and its
 * signals bring the redraw, so the components keep no copies. Leaving is the one result handed
 * out: it closes the sheet with `true`.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { SearchTextInput } from '../../ui/inputs/text-inputs.tsx';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import type { QueueMembers, QueueUser } from './queue-members.ts';
import css from './queue-share-sheet.module.css';
import { QueueShareSheetState } from './queue-share-sheet-state.ts';
import { shareQuotaLine, shareQuotaState } from './share-quota.ts';
import { ShareUserRow } from './share-user-row.tsx';

/** Shows who uses a queue together; true when the user has left it. */
export const showQueueShareSheet = (queueId: number): Promise<true | undefined> =>
  showStyledBottomSheet((close) => <QueueShareSheet queueId={queueId} onLeft={() => close(true)} />, {
    testId: 'rq-share-sheet',
  });

function QueueShareSheet({ queueId, onLeft }: { queueId: number; onLeft: () => void }) {
  const app = useAppScope();
  const state = useLoadedState(() => new QueueShareSheetState(app, queueId));
  const members = state.reply.value;
  // `OwnerView` shows the error in place of the fans then.
  const lacksFans = members?.isOwner && !state.found.value;
  return (
    <div class={css.column}>
      <h2 class={css.title} id={useLayerTitleId()}>
        共享队列
      </h2>
      {!members && <LoadErrorView message={state.loadError.value} onRetry={state.retry.value} />}
      {members &&
        (members.isOwner ? (
          <OwnerView state={state} members={members} />
        ) : (
          <MemberView state={state} members={members} onLeft={onLeft} />
        ))}
      {members && !lacksFans && <InlineMessageBox message={state.errorText.value} testId="rq-share-error" />}
    </div>
  );
}

/**
 * `members` is the reply once it is there, so the views need not deal with a sheet that is still
 * loading.
 */
interface ViewProps {
  readonly state: QueueShareSheetState;
  readonly members: QueueMembers;
}

function OwnerView({ state, members }: ViewProps) {
  const found = state.found.value;
  // Read from the answer on display, not from the text field. While a new search is under way, the
  // heading and the text for an empty list still fit the fans that are shown.
  const isSearch = !!found?.search;
  return (
    <>
      <SearchTextInput
        value={state.keyword}
        onInput={(text) => state.onSearchChanged(text)}
        maxLength={40}
        label="搜索识别码或昵称"
        hint="搜索识别码或昵称"
        testId="rq-share-search"
      />
      <h3 class={css.heading}>{isSearch ? '搜索结果' : '我的粉丝'}</h3>
      <div class={css.people}>
        {!found && <LoadErrorView message={state.errorText.value} onRetry={() => void state.loadFans()} />}
        {found?.fans.length === 0 && (
          <NoticeBanner
            message={isSearch ? '粉丝里没有找到。' : '还没有人关注你，暂时没有可以共享的对象。'}
          />
        )}
        {state.listed.value.map((user) => (
          <FanRow key={user.id} user={user} state={state} members={members} />
        ))}
      </div>
      <Quota members={members} />
    </>
  );
}

function FanRow({ user, state, members }: ViewProps & { user: QueueUser }) {
  // The button is there for followers and for those shared with now. A member who no longer
  // follows can thus be removed, but not added again afterwards.
  const { id, isShared, isFollower } = user;
  // The quota bars additions only, otherwise a full queue could not be made smaller. With two
  // members and a limit of three people, 2 + 1 < 3 is false: rows not shared yet lose their tap,
  // while shared ones keep it.
  const isBarred = !isShared && shareQuotaState(members).blocked;
  return (
    <ShareUserRow
      user={user}
      tag={isFollower ? '' : '未关注你'}
      trailing={
        (isShared || isFollower) && (
          <ActionPillButton
            label={isShared ? '已共享' : '共享'}
            compact
            primary={!isShared}
            busy={state.changing.value === id}
            testId={`rq-fan-${id}`}
            onTap={isBarred ? undefined : () => void state.toggleFanShare(user)}
          />
        )
      }
    />
  );
}

function Quota({ members }: Pick<ViewProps, 'members'>) {
  const { openRoute } = useAppScope();
  // `needsVip` takes at least one member and `isVip` false. Without members the same owner still
  // sees the line about pairs, such as 0 / 1, because the first partner needs no membership.
  if (!shareQuotaState(members).needsVip) return <p class={css.quota}>{shareQuotaLine(members)}</p>;
  return (
    <div class={css.offer}>
      <NoticeBanner message="共享给更多人是高级会员功能" />
      <ActionPillButton label="开通" compact testId="rq-share-vip" onTap={() => openRoute('/billing/vip')} />
    </div>
  );
}

function MemberView({ state, members, onLeft }: ViewProps & { onLeft: () => void }) {
  // Without an account the button gets no handler, since `leaveQueue` needs the `uid` to say who
  // leaves.
  const { account } = useAppScope();
  const leave = async () => {
    // False stands for a question answered with no as well as for a failed request. Both keep the
    // sheet open, where the error text has its place.
    if (await state.leaveQueue()) onLeft();
  };
  return (
    <>
      <h3 class={css.heading}>共享中</h3>
      <div class={css.partners}>
        {members.owner && <ShareUserRow user={members.owner} tag="创建者" />}
        {members.members.map((user) => (
          <ShareUserRow key={user.id} user={user} suffix={state.isMe(user) ? '（我）' : ''} />
        ))}
      </div>
      <div>
        <ActionPillButton
          label="退出共享"
          compact
          danger
          busy={state.busy.value}
          testId="rq-leave"
          onTap={account.value && (() => void leave())}
        />
      </div>
    </>
  );
}
