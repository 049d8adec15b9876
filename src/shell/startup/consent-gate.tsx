/*
 * Covers the app with the agreement until the user accepts or leaves. One flag chooses between two
 * cards: declining leads to the second, which offers a way back or out. Accepting runs the
 * caller's action, and this code does not close the gate itself: the caller has to stop drawing it
 * once the action has succeeded.
 */
import { useLayoutEffect, useState } from 'preact/hooks';
import { ScreenState } from '../../state/screen-state.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { BlockButton, TextButton } from '../../ui/inputs/buttons.tsx';
import { AgreementLinksText, DialogCard } from '../../ui/layers/dialogs.tsx';
import { useBack } from '../../ui/layers/layers.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { BrandSplash } from '../../ui/look/brand-splash.tsx';
import css from './consent-gate.module.css';
import { openLegalDocument } from './legal-document-page.tsx';

class ConsentGateState extends ScreenState {
  async accept(acceptAction: () => Promise<void>): Promise<void> {
    // A failure ends here as a message in the card, so the caller may drop the promise and the
    // user can try again.
    await this.run(acceptAction).catch(() =>
      this.showError('没有保存成功，请确认手机还有存储空间，再试一次。'),
    );
  }
}

interface ConsentGateProps {
  readonly onAccept: () => Promise<void>;
  readonly onExit: () => void;
}

/** Before the first request of all: the user agrees, or leaves. */
export function ConsentGate({ onAccept, onExit }: ConsentGateProps) {
  const [declined, setDeclined] = useState(false);
  // Back on the second card returns to the agreement. The result is the flag as it was drawn,
  // unchanged by the line before: true there, and false on the first card, where this has nothing
  // to undo.
  useBack(() => {
    setDeclined(false);
    return declined;
  });
  // A layout effect runs before the browser paints, so the gate does not show first in another
  // font.
  useLayoutEffect(() => {
    // A class on the root element: the browser would check a `:has()` there at each change of the whole app.
    const { classList } = document.documentElement;
    classList.add(css.phoneFont!);
    // The class sits outside the gate's own elements, so it would outlast the gate if not removed
    // here.
    return () => classList.remove(css.phoneFont!);
  }, []);
  return (
    <div class={css.gate}>
      <BrandSplash />
      <div class={css.scrim}>
        {declined ? (
          <DeclinedCard onReturn={() => setDeclined(false)} onExit={onExit} />
        ) : (
          <AgreementCard onAccept={onAccept} onDecline={() => setDeclined(true)} />
        )}
      </div>
    </div>
  );
}

/**
 * Both cards link to the same documents.
 */
const documentLinks = {
  onTerms: () => void openLegalDocument('terms'),
  onPrivacy: () => void openLegalDocument('privacy'),
};

function AgreementCard({ onAccept, onDecline }: { onAccept: () => Promise<void>; onDecline: () => void }) {
  const state = useScreenState(() => new ConsentGateState());
  // While the consent is being saved the decline button has no action, so the two answers cannot
  // cross.
  const isBusy = state.busy.value;
  return (
    <DialogCard
      title="用户协议与隐私政策"
      testId="firstrun-dialog"
      mainButton={
        <BlockButton
          label="同意"
          busy={isBusy}
          testId="firstrun-accept"
          onTap={() => void state.accept(onAccept)}
        />
      }
      secondaryButton={
        <TextButton
          label="不同意"
          tone="muted"
          testId="firstrun-decline"
          onTap={isBusy ? undefined : onDecline}
        />
      }
    >
      <AgreementLinksText
        lead="欢迎使用 Tavlo！使用前请阅读"
        tail="。我们会按协议处理你的账号信息和你上传的内容；相机、相册、通知等权限只在你用到相关功能时单独询问，可以拒绝。"
        termsTestId="firstrun-terms"
        privacyTestId="firstrun-privacy"
        {...documentLinks}
      />
      <InlineMessageBox message={state.errorText.value} testId="firstrun-error" />
    </DialogCard>
  );
}

function DeclinedCard({ onReturn, onExit }: { onReturn: () => void; onExit: () => void }) {
  return (
    <DialogCard
      title="温馨提示"
      testId="firstrun-declined"
      mainButton={<BlockButton label="返回查看" testId="firstrun-back" onTap={onReturn} />}
      secondaryButton={<TextButton label="退出应用" tone="muted" testId="firstrun-exit" onTap={onExit} />}
    >
      <AgreementLinksText
        lead="需要你同意"
        tail="后，Tavlo 才能为你提供服务。你可以返回再看看，或者先退出，之后随时回来。"
        termsTestId="firstrun-declined-terms"
        privacyTestId="firstrun-declined-privacy"
        {...documentLinks}
      />
    </DialogCard>
  );
}
