/*
 * Shows the alerts with their filters for scope and group, and opens an alert or the subscription
 * editor from there. The data lives in one `AlertListState`: the controls call its methods, and
 * the signals that these change render the page again. The group chips depend on the options,
 * which load apart from the alerts, so the list works without them.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState, useMissing } from '../../state/use-screen-state.ts';
import { pushPage } from '../../ui/layers/layers.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { AlertDetailPage } from './alert-detail-page.tsx';
import { AlertListState } from './alert-list-state.ts';
import css from './alert-pages.module.css';
import {
  PhotoAlertCard,
  PhotoNewsButton,
  PhotoNewsChips,
  PhotoNewsEmptyBox,
  PhotoNewsPage,
  PhotoNewsSegments,
} from './news-parts.tsx';
import { openSubscriptionEditor } from './subscription-editor-page.tsx';

const scopes = [
  ['mine', '我的订阅'],
  ['all', '全部城市'],
] as const;

/** "资讯": what is worth photographing soon, in the user's cities or anywhere. */
export function AlertListPage({ onClose }: { onClose: () => void }) {
  const app = useAppScope();
  const state = useFollowingState(() => new AlertListState(app));
  // `loadMissing` returns at once when the options are there, so calling it again costs no
  // request.
  useMissing(() => void state.loadMissing());
  const options = state.options.value;
  const { scope, group } = state.wanted.value;
  const groups = options?.groups.map(({ code, name }) => [code, name] as const) ?? [];
  // The chips need a value for "no group", which is 'all'; group codes are numbers. Choosing 'all'
  // passes `group: undefined` explicitly, because `choose` spreads the change over the former
  // query and a key left out would keep the old group.
  return (
    <PhotoNewsPage testId="photo-alerts-list" onClose={onClose} onRefresh={() => state.refresh()}>
      {options?.feedNotice && <NoticeBanner message={options.feedNotice} />}
      <div class={css.choices}>
        <PhotoNewsSegments
          options={scopes}
          value={scope}
          onSelect={(next) => void state.choose({ scope: next })}
          keyPrefix="pa-scope"
          label="城市"
        />
        <PhotoNewsButton label="订阅管理" outlined testId="pa-manage" onTap={openSubscriptionEditor} />
      </div>
      {groups.length > 0 && (
        <PhotoNewsChips
          options={[['all', '全部'], ...groups]}
          value={group ?? 'all'}
          onSelect={(next) => void state.choose({ group: typeof next === 'number' ? next : undefined })}
          keyPrefix="pa-group"
          label="类型"
        />
      )}
      <Alerts state={state} />
    </PhotoNewsPage>
  );
}

/**
 * The error doesn't replace the cards: both show when alerts of the present choice are held.
 * Undefined alerts mean that nothing has loaded for this choice, while an empty array is a real
 * answer and gets the empty box.
 */
function Alerts({ state }: { state: AlertListState }) {
  const alerts = state.alerts.value;
  const problem = state.loadError.value;
  // While anything loads, the button for more has no tap handler.
  const isLoading = state.loading.value !== '';
  return (
    <>
      {problem && (
        <div data-testid="pa-error">
          <LoadErrorView message={problem} onRetry={() => void state.retry()} />
        </div>
      )}
      {!alerts && !problem && <LoadErrorView />}
      {alerts?.length === 0 && !problem && <NoAlerts state={state} />}
      {alerts?.map((alert) => (
        <PhotoAlertCard
          key={alert.id}
          alert={alert}
          onTap={() =>
            void pushPage((close) => <AlertDetailPage id={alert.id} known={alert} onClose={close} />)
          }
        />
      ))}
      {alerts && state.hasMore.value && (
        <div class={css.more}>
          <PhotoNewsButton
            label="加载更多"
            outlined
            testId="pa-more"
            onTap={isLoading ? undefined : () => void state.loadMore(true)}
          />
        </div>
      )}
    </>
  );
}

/**
 * `isSubscribed` starts as true, so the invitation to subscribe waits until a page has denied it.
 */
function NoAlerts({ state }: { state: AlertListState }) {
  if (state.wanted.value.scope !== 'mine' || state.isSubscribed.value)
    return <PhotoNewsEmptyBox text="暂时没有资讯。" />;
  return (
    <PhotoNewsEmptyBox text="还没有订阅城市。订阅后，所选城市和周边出现奇景、花季时会在通知的“资讯”里提醒你。">
      <PhotoNewsButton label="去订阅" testId="pa-subscribe" onTap={openSubscriptionEditor} />
    </PhotoNewsEmptyBox>
  );
}
