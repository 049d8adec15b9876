/*
 * Draws a user's notices, reports and appeals as three lists of text lines, with a button below
 * them that leads to a new appeal. The page makes one ModerationState from the app scope and reads
 * its signals while rendering, so a new reply or error redraws it. Each entry of the reply becomes
 * one string before it reaches the shared Section, which therefore knows nothing of the reply's
 * shape. The route behind the button also comes with the reply, so it can be offered only once
 * loading has worked.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { type JsonObject, textOrEmpty } from '../../values/json.ts';
import { appealText, reportText } from './appeal-texts.ts';
import type { ModerationOverview } from './appeals-api.ts';
import css from './moderation-page.module.css';
import { ModerationState } from './moderation-state.ts';

/** "我的举报与申诉", under the shell's own top bar. */
export function ModerationPage() {
  const app = useAppScope();
  const state = useFollowingState(() => new ModerationState(app));
  // A reply, once present, takes precedence over loadError; without one the error view is drawn,
  // whatever its message is at that moment.
  const overview = state.reply.value;
  return (
    <MiniAppPageBody testId="moderation-list">
      <PageTitleRow title="我的举报与申诉" />
      {overview ? (
        <Overview overview={overview} />
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
      )}
    </MiniAppPageBody>
  );
}

const noticeText = (notice: JsonObject): string => {
  // The fallback title stands in only for null or undefined; an empty title from the service stays
  // empty.
  const title = textOrEmpty(notice.title ?? '处理结果');
  // The time is printed as received and merely labelled UTC, with no conversion to the user's
  // zone.
  return `${title}  ${textOrEmpty(notice.created_at)}（UTC）${textOrEmpty(notice.message)}`;
};

function Overview({ overview }: { overview: ModerationOverview }) {
  const { openRoute } = useAppScope();
  return (
    <>
      <Section title="处理结果通知" lines={overview.notices.map(noticeText)} none="暂无通知。" />
      <Section title="我的举报" lines={overview.reports.map(reportText)} none="还没有提交过举报。" />
      <Section title="我的申诉" lines={overview.appeals.map(appealText)} none="还没有提交过申诉。" />
      <div class={css.appeal}>
        <ActionPillButton
          label="提交申诉"
          compact
          testId="moderation-appeal"
          onTap={() => openRoute(overview.appealPath)}
        />
      </div>
    </>
  );
}

interface SectionProps {
  readonly title: string;
  readonly lines: readonly string[];
  readonly none: string;
}

/**
 * Lines are plain strings without ids, so the index serves as key and two equal lines can both
 * show.
 */
function Section({ title, lines, none }: SectionProps) {
  return (
    <section class={css.section}>
      <h2 class={css.title}>{title}</h2>
      {lines.length === 0 && <p class={css.none}>{none}</p>}
      {lines.map((line, index) => (
        <p key={index} class={css.line}>
          {line}
        </p>
      ))}
    </section>
  );
}
