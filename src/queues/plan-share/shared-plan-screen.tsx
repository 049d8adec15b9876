import { useAppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, textOrEmpty } from '../../net/json.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { CardBox, PillTag } from '../../ui/pages/cards.tsx';
import { LoadErrorView, MiniAppPageBody, PageTitleRow, SectionHeading } from '../../ui/pages/page-frames.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import type { PictureColours } from '../picture-colours.ts';
import { ShootPlanReferenceCard } from '../plan-reference-card.tsx';
import { readPlanFields } from '../shoot-plan.ts';
import css from './shared-plan-screen.module.css';
import { SharedPlanState } from './shared-plan-state.ts';

/** What stands behind the link to a plan, for everybody who has it. */
export function SharedPlanScreen({ token }: { token: string }) {
  const app = useAppScope();
  const state = useFollowingState(() => new SharedPlanState(app, token));
  const reply = state.reply.value;
  return (
    <MiniAppPageBody testId="plan-share">
      <PillTag text="拍摄策划单" fill="var(--soft-pink)" colour="var(--ink)" height={22} />
      {reply ? (
        <SharedPlan reply={reply} colours={state.colours} />
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={state.retry.value} />
      )}
    </MiniAppPageBody>
  );
}

function SharedPlan({ reply, colours }: { reply: JsonObject; colours: PictureColours }) {
  const plan = asJsonMap(reply.plan);
  const items = asJsonMapList(plan.items);
  const labels = asJsonMap(reply.tag_labels);
  return (
    <>
      <PageTitleRow title={textOrEmpty(plan.queue_name)} />
      <Fields fields={plan.fields} />
      <SectionHeading title={`例图 ${items.length} 张`} />
      <RowBlocks rows={items} rowHeight={34}>
        {(item) => (
          <ShootPlanReferenceCard
            key={textOrEmpty(item.index)}
            item={item}
            colours={colours}
            tagLabels={labels}
          />
        )}
      </RowBlocks>
      <div class={css.note}>
        <NoticeBanner message="只读分享 · 链接到期后自动失效" />
      </div>
    </>
  );
}

function Fields({ fields }: { fields: unknown }) {
  const { shootDate, place, character, costume, props, notes } = readPlanFields(fields);
  const rows = [
    ['拍摄日期', shootDate],
    ['拍摄地点', place?.name ?? ''],
    ['角色', character],
    ['服装', costume],
    ['道具清单', props.map(({ text, done }) => `${text}${done ? '（已备）' : '（未备）'}`).join('\n')],
    ['注意事项', notes],
  ].filter(([, text]) => text !== '');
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
