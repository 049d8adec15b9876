/*
 * Shows a loading step until ConsentState has a requirement, then the changed documents with a
 * tick box, an accept button and a way to sign out. A saved acceptance, or a load which finds that
 * no consent is needed, leads to the goOn callback, which closes the page and then opens the
 * waiting route. What is busy, ticked or wrong lives in the signals of the state, so the
 * components keep nothing of their own.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { AuthCheckRow, AuthErrorSlot, AuthPageFrame } from '../auth/auth-pieces.tsx';
import {
  AuthHintText,
  AuthPageTitle,
  AuthPrimaryButton,
  IconActionTile,
  LoadingStep,
} from '../auth/step-pieces.tsx';
import type { ConsentRequirement } from './account-steps-api.ts';
import css from './consent-page.module.css';
import { ConsentState } from './consent-state.ts';

interface ConsentPageProps {
  /** Where the user was going. */
  readonly next?: string;
  /**
   * Takes only true: declining goes through app.logout, not through this callback.
   */
  readonly onClose: (accepted: true) => void;
}

/** Shows which agreements have changed, and goes on once they are accepted. */
export function ConsentPage({ next, onClose }: ConsentPageProps) {
  const app = useAppScope();
  // ConsentState calls this only while the page is shown. With next "/tags/5" the page closes and
  // that route opens; without next, or with "/", it only closes.
  const goOn = () => {
    onClose(true);
    // The start page needs no opening: it lies below this one.
    if (next && next !== '/' && next !== '/account/consent') app.openRoute(next);
  };
  const state = useLoadedState(() => new ConsentState(app, goOn));
  const requirement = state.requirement.value;
  // While no requirement is there, an empty text means that the load is still running, and any
  // other text turns the loading step into one that offers a retry.
  const error = state.errorText.value;
  return (
    <AuthPageFrame testId="consent-update-page">
      <AuthErrorSlot state={state} />
      {requirement ? (
        <ChangedDocuments state={state} requirement={requirement} />
      ) : (
        <LoadingStep failed={error !== ''} onRetry={() => void state.load()} />
      )}
    </AuthPageFrame>
  );
}

interface ChangedDocumentsProps {
  readonly state: ConsentState;
  readonly requirement: ConsentRequirement;
}

function ChangedDocuments({ state, requirement }: ChangedDocumentsProps) {
  const app = useAppScope();
  const { documents } = requirement;
  // While a request runs, the tick box gets no change handler, so the agreement can't change under
  // it.
  const isBusy = state.busy.value;
  // Two documents titled A and B give "我已阅读并同意《A》《B》更新后的内容". The same text stands beside the box
  // and serves as its name.
  const label = `我已阅读并同意${documents.map(({ title }) => `《${title}》`).join('')}更新后的内容`;
  return (
    <>
      <AuthPageTitle text="协议更新" />
      <p class={css.lead}>以下文件有更新。请阅读更新后的内容，同意后继续使用 Tavlo。</p>
      <div class={css.documents}>
        {documents.map(({ slug, title, url, version }) => (
          <IconActionTile
            key={slug}
            icon={icons.document}
            colour={slug === 'privacy' ? '#3b82df' : '#7349d8'}
            title={`《${title}》`}
            subtitle={`版本 ${version}`}
            testId={`consent-doc-${slug}`}
            onTap={() => app.openWebPage(title, url)}
          />
        ))}
      </div>
      <AuthCheckRow
        value={state.agreed.value}
        onChange={isBusy ? undefined : (agreed) => (state.agreed.value = agreed)}
        name={label}
        testId="consent-agree"
      >
        {label}
      </AuthCheckRow>
      <AuthPrimaryButton
        label="同意并继续"
        busy={isBusy}
        testId="consent-accept"
        onTap={() => void state.accept()}
      />
      <p class={css.decline}>
        不同意？
        <TextLinkButton
          label="退出登录"
          weight={800}
          testId="consent-logout"
          onTap={() => void app.logout()}
        />
      </p>
      <AuthHintText text="不同意时可以退出登录，账号和内容不会被删除；下次登录仍会先看到本页。" />
    </>
  );
}
