/*
 * Draws a shared plan for whoever opens its link, with nothing on the page that edits it.
 * `SharedPlanState` loads the plan by the token, and until there is a reply the page shows the
 * state's error text and its way to retry. After that `Plan` lays out the title, the fields that
 * are filled in and the pictures, whose cards all use the same `PictureColours` of the state.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { CardBox, PillTag } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow, SectionHeading } from '../../ui/pages/page-frames.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import type { PictureColours } from '../picture-colours.ts';
import { ShootPlanReferenceCard } from '../plan-reference-card.tsx';
import type { PlanFields, SharedPlan } from '../shoot-plan.ts';
import css from './shared-plan-screen.module.css';
import { SharedPlanState } from './shared-plan-state.ts';

/** The page that a plan's link opens, for everybody who has the link. */
export function SharedPlanScreen({ token }: { token: string }) {
  const app = useAppScope();
  const state = useFollowingState(() => new SharedPlanState(app, token));
  // The reply decides alone which view is drawn: while there is one, `loadError` is not shown.
  const reply = state.reply.value;
  return (
    <MiniAppPageBody testId="plan-share">
      <PillTag text="拍摄策划单" fill="var(--soft-pink)" colour="var(--ink)" height={22} />
      {reply ? (
        <Plan plan={reply} colours={state.colours} />
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={state.retry.value} />
      )}
    </MiniAppPageBody>
  );
}

function Plan({ plan, colours }: { plan: SharedPlan; colours: PictureColours }) {
  const { queueName, fields, items } = plan;
  return (
    <>
      <PageTitleRow title={queueName} />
      <Fields fields={fields} />
      <SectionHeading title={`例图 ${items.length} 张`} />
      <RowBlocks rows={items} rowHeight={34}>
        {(item) => <ShootPlanReferenceCard key={item.index} item={item} colours={colours} />}
      </RowBlocks>
      <div class={css.note}>
        <NoticeBanner message="只读分享 · 链接到期后自动失效" />
      </div>
    </>
  );
}

function Fields({ fields }: { fields: PlanFields }) {
  const { shootDate, place, character, costume, props, notes } = fields;
  // Props become one text with a line for each, such as `伞（已备）` above `灯（未备）`. Without props the
  // join gives an empty text, so the filter drops that row just like a field that was left empty.
  const rows = [
    ['拍摄日期', shootDate],
    ['拍摄地点', place?.name ?? ''],
    ['角色', character],
    ['服装', costume],
    ['道具清单', props.map(({ text, done }) => `${text}${done ? '（已备）' : '（未备）'}`).join('\n')],
    ['注意事项', notes],
  ].filter(([, text]) => text !== '');
  // A plan without any filled field would otherwise get an empty card.
  if (rows.length === 0) return null;
  return (
    <CardBox>
      <dl class={css.fields}>
        {rows.map(([label, text]) => (
          <div key={label} class={css.row}>
            <dt>{label}</dt>
            <dd>{text}</dd>
          </div>
        ))}
      </dl>
    </CardBox>
  );
}
