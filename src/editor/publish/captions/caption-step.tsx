import { useEffect } from 'preact/hooks';
import { useMissing } from '../../../state/use-screen-state.ts';
import { useIsInFront } from '../../../ui/layers/layers.tsx';
import { useDrawingSteps } from '../../../ui/pages/use-drawing-steps.ts';
import { ignoreTapsOnGrowth } from '../../../ui/touch/ignore-taps.ts';
import type { PublishAssistantState } from '../publish-assistant-state.ts';
import { PublishOrderStrip } from '../publish-order-strip.tsx';
import { CaptionResults } from './caption-results.tsx';
import { CaptionSettingsCard } from './caption-settings-card.tsx';

/** The third step of the publishing assistant: the texts that go with the pictures. */
export function CaptionStep({ state }: { state: PublishAssistantState }) {
  const { captions } = state;
  const [texts, session] = [captions.texts.value, state.session.value];
  const step = useDrawingSteps(3);
  const isInFront = useIsInFront();
  useEffect(() => {
    captions.setSeen(isInFront);
    return () => captions.setSeen(false);
  }, [captions, isInFront]);
  useMissing(() => captions.loadMissing());
  // Draw nothing in the frame that removes the editor.
  if (!texts || step === 0) return null;
  return (
    <>
      {session && <PublishOrderStrip session={session} />}
      {step > 1 && (
        // Late replies move the button below, and can turn a free text into a paid one: ignore taps then.
        <div ref={ignoreTapsOnGrowth}>
          <CaptionSettingsCard
            captions={captions}
            texts={texts}
            config={state.config.value!}
            noteMax={state.limits.value.noteMax}
          />
        </div>
      )}
      {step > 2 && <CaptionResults captions={captions} texts={texts} />}
    </>
  );
}
