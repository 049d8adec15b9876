/*
 * Draws the appeal page from one AppealState, which holds the inputs and makes the requests.
 * Content picks one of three views by the state's signals: the login form, the account's status
 * with the appeal form, or a loading step that offers another try after an error. The views write
 * input straight into the state's signals and call its methods; results come back through signals
 * too. The error and the notice sit above the views, so they remain when one view replaces
 * another.
 */
import type { Signal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { TextButton } from '../../ui/inputs/buttons.tsx';
import { DropDownField, FormSectionLabel } from '../../ui/inputs/form-rows.tsx';
import { MultilineInputField, PasswordInput } from '../../ui/inputs/text-inputs.tsx';
import { AppWordmark } from '../../ui/look/wordmark.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { textOrEmpty } from '../../values/json.ts';
import { AccountNameField, AuthErrorSlot } from '../auth/auth-pieces.tsx';
import { AuthPrimaryButton, AuthTextField, LoadingStep, StepForm } from '../auth/step-pieces.tsx';
import type { LabeledOption } from '../profile/account-steps-api.ts';
import css from './appeal-page.module.css';
import { AppealState, imageOptions, restrictionOptions } from './appeal-state.ts';
import { appealText, restrictionText } from './appeal-texts.ts';
import type { AccountStatus } from './appeals-api.ts';

/** Why an account is limited, and how to appeal. Open to people who can't sign in, too. */
export function AppealPage({ onClose }: { onClose: () => void }) {
  const app = useAppScope();
  const state = useLoadedState(() => new AppealState(app));
  return (
    <FeaturePage title="申诉" onBack={onClose} testId="appeal-page">
      <ScrollArea class={css.page}>
        <AppWordmark height={28} />
        <h2 class={css.title}>申诉</h2>
        <AuthErrorSlot state={state} />
        <Notice text={state.notice.value} busy={state.busy.value} />
        <Content state={state} />
      </ScrollArea>
    </FeaturePage>
  );
}

/**
 * Scrolls into view when it appears, and again when the request has ended and the page has its final height.
 */
function Notice({ text, busy }: { text: string; busy: boolean }) {
  const card = useRef<HTMLParagraphElement>(null);
  // An appeal sets the text before it reloads the status, so `busy` is still true at that moment;
  // its change to false runs the effect a second time. With `nearest`, a card that is already in
  // full view causes no scrolling.
  useEffect(() => {
    if (text) card.current?.scrollIntoView({ block: 'nearest' });
  }, [text, busy]);
  // This return has to stay below the hooks, since Preact expects the same hooks in the same order
  // on each render.
  if (!text) return null;
  return (
    <p ref={card} class={css.notice} role="status" data-testid="appeal-notice">
      {text}
    </p>
  );
}

/**
 * The login form is tested first because a lapsed appeal login leaves the old status in place: the
 * state sets `showsLogin` without clearing `status`. In the other order, the page would keep
 * showing the old status instead of asking for the login.
 */
function Content({ state }: { state: AppealState }) {
  const status = state.status.value;
  if (state.showsLogin.value) return <LoginForm state={state} />;
  if (status) return <StatusSection state={state} status={status} />;
  // With neither, the first load is under way or has failed; the error text tells which.
  return <LoadingStep failed={state.errorText.value !== ''} onRetry={() => void state.load()} />;
}

/**
 * The reply period in the text is the state's default of 3 days until the service names another: a
 * refusal with `reply_days` 5 shows 5. The inputs are disabled during a request, so that they keep
 * showing what was sent.
 */
function LoginForm({ state }: { state: AppealState }) {
  const isBusy = state.busy.value;
  return (
    <StepForm>
      <p class={css.text}>
        图片被下架或账号被停用，可以在这里提交申诉，我们会在 {state.replyDays.value}{' '}
        个工作日内答复。账号被停用时无法正常登录，请在下面用原账号密码登录申诉页（只能查看与提交申诉）。账号正常的用户请先登录。
      </p>
      <FormSectionLabel label="手机号、邮箱或用户名">
        <AccountNameField
          account={state.account}
          dialCode={state.dialCode}
          disabled={isBusy}
          testId="appeal"
        />
      </FormSectionLabel>
      <FormSectionLabel label="密码">
        <PasswordInput
          purpose="current"
          value={state.password}
          disabled={isBusy}
          faulty={state.isFaulty(state.password)}
          testId="appeal-password"
        />
      </FormSectionLabel>
      <AuthPrimaryButton
        label="登录申诉"
        busy={isBusy}
        testId="appeal-login"
        onTap={() => void state.login()}
      />
    </StepForm>
  );
}

interface StatusProps {
  readonly state: AppealState;
  readonly status: AccountStatus;
}

/**
 * The parts don't exclude one another: a banned account with restrictions gets both texts. Whether
 * the form appears depends on the kinds that the service offers, not on the ban or the
 * restrictions themselves. Leaving is offered to an appeal-only login alone, and its button has no
 * tap handler while a request runs.
 */
function StatusSection({ state, status }: StatusProps) {
  const { restrictions, appeals, notices } = status;
  return (
    <>
      {status.banned && (
        <p class={css.text}>你的账号目前处于停用状态。可以提交“账号被停用”的申诉；处理结果会显示在本页。</p>
      )}
      {restrictions.length > 0 && (
        <p class={css.text}>你的账号目前被限制：{restrictions.map(restrictionText).join('；')}。</p>
      )}
      {status.kinds.length > 0 ? (
        <AppealForm state={state} status={status} />
      ) : (
        <p class={css.text}>你目前没有被下架的图片，账号也没有被停用，不需要申诉。</p>
      )}
      <History title="我的申诉" lines={appeals.map(appealText)} />
      <History
        title="处理结果通知"
        lines={notices.map(
          (notice) => `${textOrEmpty(notice.created_at)}（UTC）${textOrEmpty(notice.message)}`,
        )}
      />
      {status.appealOnly && (
        <div class={css.leave}>
          <TextButton
            label="退出申诉页"
            testId="appeal-logout"
            onTap={state.busy.value ? undefined : () => void state.leave()}
          />
        </div>
      )}
    </>
  );
}

function AppealForm({ state, status }: StatusProps) {
  const isBusy = state.busy.value;
  useChangeUnderFinger(isBusy);
  const kind = state.kind.value;
  // Draws one labelled choice, bound to a signal of the state, so that a selection reaches
  // `submit` without being copied. While busy it has no handler, and the choice can't drift away
  // from the appeal that is being sent.
  const choice = (label: string, options: readonly LabeledOption[], chosen: Signal<string>, key: string) => (
    <FormSectionLabel label={label}>
      <DropDownField
        options={options}
        value={chosen.value}
        onSelect={isBusy ? undefined : (value) => (chosen.value = value)}
        testId={`appeal-${key}`}
      />
    </FormSectionLabel>
  );
  // The conditions here follow the same kinds as the targets in `AppealState.submit`, so a new
  // kind with a choice of its own needs an entry in both. The kind 'ban' shows neither choice and
  // has no target. With an empty list the choice is left out; its signal is then '' and the appeal
  // goes without a target.
  return (
    <StepForm>
      {choice('申诉对象', status.kinds, state.kind, 'kind')}
      {kind === 'restriction' &&
        status.restrictions.length > 0 &&
        choice('被限制的功能', restrictionOptions(status), state.restrictionId, 'restriction')}
      {kind === 'takedown' &&
        status.images.length > 0 &&
        choice('被下架的图片', imageOptions(status), state.imageId, 'image')}
      <FormSectionLabel label="申诉说明">
        <MultilineInputField
          value={state.statement}
          hint="请说明理由，例如作品为本人原创、已获得授权等"
          lines={5}
          maxLength={status.statementMax}
          disabled={isBusy}
          faulty={state.isFaulty(state.statement)}
          testId="appeal-statement"
        />
      </FormSectionLabel>
      <FormSectionLabel label="附件链接（选填）">
        <AuthTextField
          value={state.attachment}
          hint="https://… 授权书、原图等的网盘链接"
          keyboard="url"
          maxLength={status.attachmentMax}
          disabled={isBusy}
          testId="appeal-attachment"
        />
      </FormSectionLabel>
      <AuthPrimaryButton
        label="提交申诉"
        busy={isBusy}
        testId="appeal-submit"
        onTap={() => void state.submit()}
      />
    </StepForm>
  );
}

function History({ title, lines }: { title: string; lines: readonly string[] }) {
  // An empty list takes its heading away too.
  if (lines.length === 0) return null;
  return (
    <section>
      <h2 class={css.sectionTitle}>{title}</h2>
      {lines.map((line) => (
        <p key={line} class={css.line}>
          · {line}
        </p>
      ))}
    </section>
  );
}
