/*
 * Loads a card with a function from the caller and shows it in the preview page. `LoadedCard` puts
 * that function behind the common page state, whose reply, error and retry are read here on each
 * drawing and passed on. The remaining props go to the page untouched.
 */
import type { ComponentChildren } from 'preact';
import { useAppScope } from '../../../app-scope.ts';
import { PageState } from '../../../state/page-state.ts';
import { useLoadedState } from '../../../state/use-screen-state.ts';
import type { CardView } from '../../model/card-view.ts';
import { platformIcons } from '../../service/platform-icons.ts';
import { CardPreviewPage } from './card-preview-page.tsx';

class LoadedCard extends PageState<CardView> {
  readonly #load: (signal: AbortSignal) => Promise<CardView>;

  constructor(load: (signal: AbortSignal) => Promise<CardView>) {
    super();
    this.#load = load;
  }

  protected fetch(signal: AbortSignal): Promise<CardView> {
    // The signal has to reach the caller's function, or its request would run on after being
    // aborted.
    return this.#load(signal);
  }
}

interface LoadedCardPreviewProps {
  readonly title: string;
  readonly load: (signal: AbortSignal) => Promise<CardView>;
  readonly onClose: () => void;
  readonly bottom?: ComponentChildren;
}

/** The preview of a card that has to be loaded first, such as one in another style or an earlier version. */
export function LoadedCardPreview({ load, ...page }: LoadedCardPreviewProps) {
  const { api } = useAppScope();
  const state = useLoadedState(() => {
    // Not awaited: the icons load beside the card, and slow ones don't hold it back.
    void platformIcons.loadPlatformIconsOnce(api);
    return new LoadedCard(load);
  });
  return (
    <CardPreviewPage
      {...page}
      card={state.reply.value}
      failure={state.loadError.value}
      onRetry={state.retry.value}
    />
  );
}
