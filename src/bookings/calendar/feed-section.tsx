/*
 * Lets the user create, copy, reset or stop the calendar subscription. The feed object holds the
 * settings and does the requests; this component reads its signals and offers either the create
 * button or the address with its three actions, depending on `isEnabled`. While a request runs,
 * the buttons lose their tap actions, so a second one cannot be started from here.
 */
import { useAppScope } from '../../app-scope.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { copyTextWithSnack, NoticeBanner } from '../../ui/layers/messages.tsx';
import type { CalendarFeed } from './calendar-feed.ts';
import css from './drawer-sections.module.css';

/** The address for subscribing to the user's days in the phone's own calendar. */
export function FeedSection({ feed }: { feed: CalendarFeed }) {
  const { deps } = useAppScope();
  // Nothing is drawn until the feed has its settings, so a create button does not flash up for
  // someone who already subscribes.
  if (!feed.settings.value) return null;
  const busy = feed.busy.value;
  const copy = () => {
    // The promise is handed over without being awaited, so the copying starts within the tap
    // itself; some browsers refuse the clipboard later.
    const url = feed.present().then(deps.linkForOthers);
    return copyTextWithSnack(deps.clipboard, url, '已复制，到手机日历里“添加订阅日历”粘贴', feed.closed);
  };
  // Serves both creating the first link and resetting an existing one.
  const renew = busy ? undefined : () => void feed.renew();
  return (
    <section class={css.section} data-testid="cal-feed">
      <h3 class={css.title}>订阅到手机日历</h3>
      {feed.isEnabled ? (
        <>
          <p class={css.url} data-testid="cal-feed-url">
            {deps.linkForOthers(feed.settings.value.url)}
          </p>
          <ChipWrap>
            <ActionPillButton
              label="复制链接"
              primary
              compact
              testId="cal-feed-copy"
              onTap={busy ? undefined : () => void copy()}
            />
            <ActionPillButton label="重置链接" compact testId="cal-feed-reset" onTap={renew} />
            <ActionPillButton
              label="停用订阅"
              compact
              danger
              testId="cal-feed-disable"
              onTap={busy ? undefined : () => void feed.stop()}
            />
          </ChipWrap>
        </>
      ) : (
        <ActionPillButton
          label="生成订阅链接"
          primary
          compact
          busy={busy}
          testId="cal-feed-create"
          onTap={renew}
        />
      )}
      <div class={css.notes}>
        <NoticeBanner message="订阅内容只有你的拍摄时间（标题“正片 · 角色名”或“漫展 · 角色名”）和交片截止，不含对方 CN 与联系方式。" />
        <NoticeBanner message="拿到链接的人都能看到这些时间，请不要发给别人；担心泄露时点“重置链接”。" />
      </div>
    </section>
  );
}
