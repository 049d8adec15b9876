/*
 * Draws the page on which the user marks days as open or taken: notices, the automatic marks, the
 * calendar and sharing. All cards get the same AvailabilityPageState, so a day tapped in the
 * calendar brings up the selection bar at the bottom, and the chosen number of months serves both
 * the picture and the text. The cards appear once a reply is there; until then the load view
 * stands in their place and offers another try.
 */
import { useAppScope } from '../../app-scope.ts';
import { showGeneratedImageSheet } from '../../images/render-sheet.tsx';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { ToggleSwitch } from '../../ui/inputs/switches.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { useBack } from '../../ui/layers/layers.tsx';
import { copyTextWithSnack, NoticeBanner, showSnackMessage } from '../../ui/layers/messages.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { BookingsShell } from '../frame/bookings-shell.tsx';
import css from './availability-page.module.css';
import { AvailabilityPageState } from './availability-page-state.ts';
import { dayStates } from './day-states.ts';
import { MonthGrids } from './month-grids.tsx';
import { SelectionBar } from './selection-bar.tsx';

/** The section "档期": which of the coming days are open for shoots. */
export function AvailabilityPage() {
  const app = useAppScope();
  const state = useFollowingState(() => new AvailabilityPageState(app));
  // The raw reply, not known: known falls back to defaults, which would draw an empty calendar as
  // if the service had sent it.
  const reply = state.reply.value;
  return (
    <BookingsShell section="availability" title={<span data-testid="bk-title">档期</span>}>
      <BackFromSelection state={state} />
      <MiniAppPageBody
        testId="av-page"
        onRefresh={() => state.load()}
        bottom={state.selection.days.value.size > 0 && <SelectionBar state={state} />}
      >
        {reply ? (
          <div class={css.cards}>
            <div class={css.notices}>
              <NoticeBanner
                message={reply.notice || '档期会显示在你的创作者卡片上，只是展示，不能在 Tavlo 里预约。'}
              />
              {reply.isCardPaused && <NoticeBanner message="你的卡片已暂停，档期暂时不会显示。" />}
            </div>
            <AutoFillCard state={state} />
            <CalendarCard state={state} />
            <SharingCard state={state} />
          </div>
        ) : (
          <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
        )}
      </MiniAppPageBody>
    </BookingsShell>
  );
}

interface PartProps {
  readonly state: AvailabilityPageState;
}

/** Back drops the picked days before it leaves the page. Inside the frame, so that the drawer is asked first. */
function BackFromSelection({ state }: PartProps) {
  // A hook can't be called on a condition, so it runs even with nothing picked and answerBack
  // decides what happens.
  useBack(() => state.selection.answerBack());
  return null;
}

function AutoFillCard({ state }: PartProps) {
  // Taken from the reply, not from the tap, so the switch shows what the service last reported
  // rather than what was just asked for.
  const isOn = state.known.value.isAutoFillOn;
  const busy = state.busy.value;
  // saveFullAt returns a message only for a number out of range, and then nothing is sent. The
  // refusal is shown as a snack, while isFaulty marks the input itself.
  const save = () => {
    const refusal = state.saveFullAt();
    if (refusal) showSnackMessage(refusal);
  };
  // While a change is running the switch and the save button get no handler, so a second one can't
  // be started from here. The number is shown only with automatic marks on, since it has no
  // meaning without them.
  return (
    <CardBox testId="av-auto">
      <div class={css.row}>
        <ToggleSwitch
          value={isOn}
          label="按排单表自动填"
          testId="av-auto-box"
          onChange={busy ? undefined : (next) => void state.setAutoFill(next)}
        />
        <span class={css.switchLabel}>按排单表自动填</span>
      </div>
      {isOn && (
        <div class={css.row}>
          一天
          <span class={css.number}>
            <AppTextInput
              value={state.fullAt}
              keyboard="whole"
              maxLength={4}
              faulty={state.isFaulty(state.fullAt)}
              label="一天多少单算已满"
              testId="av-full-at"
            />
          </span>
          <span class={css.grow}>单及以上算“已满”</span>
          <ActionPillButton label="保存" compact testId="av-full-save" onTap={busy ? undefined : save} />
        </div>
      )}
      <div class={css.hint}>
        <NoticeBanner
          message={
            isOn
              ? '有单的日子自动标“少量”，达到上限标“已满”（虚线框）；你手动设置过的日期不会被覆盖，选“清除”可以交回自动。'
              : '默认关闭。打开后按排单表里每天的单子数自动标“少量 / 已满”，你手动设置过的日期不会被覆盖。'
          }
        />
      </div>
    </CardBox>
  );
}

/**
 * The legend is built from dayStates, so a state added there shows up here with its colour. The
 * ring is a separate entry because an automatic mark is not a state: it tells who set the day,
 * whichever state it has.
 */
function CalendarCard({ state }: PartProps) {
  return (
    <CardBox testId="av-calendar">
      <h2 class={css.title}>选日期</h2>
      <div class={css.hint}>
        <NoticeBanner message="点一天选中，再点取消；长按一天后再点另一天，可以一次选一段；选好后在下方设置状态、城市和备注。" />
      </div>
      <ul class={css.legend}>
        {[...dayStates].map(([value, { label, colour }]) => (
          <li key={value}>
            <span class={css.dot} style={{ background: colour }} />
            {label}
          </li>
        ))}
        <li>
          <span class={`${css.dot} ${css.ring}`} />
          自动填
        </li>
      </ul>
      <MonthGrids state={state} />
    </CardBox>
  );
}

/**
 * The keys are numbers of months and go to the service as they are. The state starts with 1, so
 * that key has to stay for a chip to be selected at first.
 */
const spans: ReadonlyMap<number, string> = new Map([
  [1, '1 个月'],
  [2, '2 个月'],
  [3, '3 个月'],
]);

function SharingCard({ state }: PartProps) {
  const app = useAppScope();
  // shareParams is read when the button is tapped, so the picture uses the span chosen at that
  // moment and the current day.
  const openPicture = () =>
    showGeneratedImageSheet(app, {
      title: '空档分享图',
      note: '图片由 Tavlo 生成，只有你自己能取到。',
      renderKind: 'availability-share',
      params: state.shareParams,
      fileBase: 'tavlo-availability',
    });
  // Passes on the promise without awaiting it, so copying begins within the tap; browsers may
  // refuse the clipboard to code that runs later. The text is empty when no day is open, the
  // request failed or the page is no longer shown, and fetchShareText itself tells the user when
  // there are no open days.
  const copyText = () =>
    copyTextWithSnack(app.deps.clipboard, state.fetchShareText(), '已复制空档文字', state.closed);
  // Only the text button depends on busy; the picture is made in a sheet of its own, outside this
  // state.
  return (
    <CardBox testId="av-share">
      <h2 class={css.title}>分享空档</h2>
      <div class={css.hint}>
        <NoticeBanner message="生成一张月历图（带卡片二维码）或一段文字，自己拿去发。别人想约请通过你卡片上的联系方式联系，Tavlo 里不能预约。" />
      </div>
      <div class={css.spans}>
        <ChoiceChipGroup
          keyPrefix="av-months"
          label="分享多久"
          options={spans}
          value={state.shareMonths.value}
          onSelect={(months) => state.setShareMonths(months)}
        />
      </div>
      <ChipWrap>
        <ActionPillButton
          label="生成图片"
          primary
          compact
          testId="av-share-image"
          onTap={() => void openPicture()}
        />
        <ActionPillButton
          label="复制文字"
          compact
          testId="av-share-text"
          onTap={state.busy.value ? undefined : () => void copyText()}
        />
      </ChipWrap>
    </CardBox>
  );
}
