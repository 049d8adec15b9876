/*
 * Draws the bottom sheet in which a user makes, copies, sends and revokes the read-only link to a
 * plan. The parts share one `PlanShareSheetState`: they read its signals and call its methods, so
 * a new link, end or error text shows up without props of its own. The address is on display only
 * while `link` holds it; an active link without an address gets the advice to make a new one.
 * Buttons that start a request go through `whenIdle`.
 */
import type { AppScope } from '../../app-scope.ts';
import { shareLink } from '../../artwork/share-link.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { ChoicePill } from '../../ui/inputs/choices.tsx';
import { copyTextWithSnack, InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { SheetBody, SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import type { OpenPlan } from '../shoot-plan.ts';
import css from './plan-share-sheet.module.css';
import { PlanShareSheetState } from './plan-share-sheet-state.ts';

type ShareSheetScope = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery'>;

/** Makes the link by which others can read the plan. Resolves when the sheet closes. */
export async function showPlanShareSheet(app: ShareSheetScope, plan: OpenPlan): Promise<void> {
  await showStyledBottomSheet(() => <PlanShareSheet app={app} plan={plan} />, { testId: 'sp-share-sheet' });
}

function PlanShareSheet({ app, plan }: { app: ShareSheetScope; plan: OpenPlan }) {
  const state = useScreenState(() => new PlanShareSheetState(app, plan));
  // `expiry` is `undefined` without an active link, and also after a lost reply, when it is open
  // which link works. An active link without an end gives an empty text instead, so the test below
  // has to be for `undefined` and not for an empty text.
  const { isActive, expiry, link } = state;
  return (
    <SheetBody footer={<Actions state={state} />}>
      <div class={css.column}>
        <SheetTitle text="只读分享链接" />
        <NoticeBanner message="对方不用登录也能看；只显示现在仍公开的图，其余显示“这张图不可见”。" />
        {expiry.value !== undefined && <p class={css.state}>分享中 · {expiry.value} 到期</p>}
        {link.value && <Link app={app} state={state} />}
        {!link.value && isActive.value && (
          <NoticeBanner message="链接只在生成时显示一次；找不到了就重新生成，旧链接会失效。" />
        )}
        <DaysChoice state={state} />
        <InlineMessageBox message={state.errorText.value} testId="sp-share-error" />
      </div>
    </SheetBody>
  );
}

/**
 * Reads `busy` while the caller renders, so the buttons are drawn anew when it changes. A busy
 * state leaves them without a handler, and a second tap can't start another change.
 */
const whenIdle = (state: PlanShareSheetState, action: () => Promise<unknown>) =>
  state.busy.value ? undefined : () => void action();

function Link({ app, state }: { app: ShareSheetScope; state: PlanShareSheetState }) {
  // The promise itself is handed over, not awaited here: `present` first asks the service whether
  // this link is still the active one.
  const copy = () => copyTextWithSnack(app.deps.clipboard, state.present());
  const send = async () => {
    const link = await state.present();
    // The link may have been replaced elsewhere since it was drawn; the text is empty then, and
    // nothing must be sent.
    if (link) await shareLink(app, link);
  };
  return (
    <>
      <p class={css.link} data-testid="sp-share-link">
        {state.link.value}
      </p>
      <ChipWrap>
        <ActionPillButton label="复制" compact testId="sp-share-copy" onTap={whenIdle(state, copy)} />
        <ActionPillButton label="发给朋友" compact testId="sp-share-send" onTap={whenIdle(state, send)} />
      </ChipWrap>
    </>
  );
}

/**
 * A period that isn't allowed stays visible but has no handler and is not drawn as selected. With
 * 30 days it reads `30 天 · 会员`, or `30 天` when it is allowed.
 */
function DaysChoice({ state }: { state: PlanShareSheetState }) {
  return (
    <fieldset class={css.days}>
      <legend class={css.label}>有效期</legend>
      <div class={css.chips}>
        {state.choices.value.map(({ days, isAllowed }) => (
          <ChoicePill
            key={days}
            label={`${days ?? ''} 天${isAllowed ? '' : ' · 会员'}`}
            selected={isAllowed && days === state.days.value}
            testId={`sp-days-${days}`}
            onTap={isAllowed ? () => state.chooseDays(days) : undefined}
          />
        ))}
      </div>
    </fieldset>
  );
}

/**
 * Making a link and replacing one are the same call, so only the label differs. `createLink`
 * itself checks that the active link is the one on display before it is replaced.
 */
function Actions({ state }: { state: PlanShareSheetState }) {
  const isActive = state.isActive.value;
  return (
    <div class={css.actions}>
      {isActive && (
        <ActionPillButton
          label="撤销链接"
          compact
          danger
          fillWidth
          testId="sp-share-revoke"
          onTap={whenIdle(state, () => state.revokeLink())}
        />
      )}
      <ActionPillButton
        label={isActive ? '重新生成链接' : '生成链接'}
        compact
        primary
        fillWidth
        testId="sp-share-create"
        onTap={whenIdle(state, () => state.createLink())}
      />
    </div>
  );
}
