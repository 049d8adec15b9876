import { computed, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onSignIn } from '../../state/on-sign-in.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { ContentApi } from '../content-api.ts';
import { FeedTabs } from './feed-tabs.ts';
import { HighlightsState } from './highlights-state.ts';
import { SectionsState } from './sections-state.ts';

type HomeApp = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery' | 'isGuest' | 'lowDataMode'>;

/** The home page: its parts load side by side, and each keeps what it shows until it has something new. */
export class HomeFeedState extends ScreenState {
  readonly searchText = signal('');
  readonly sections: SectionsState;
  readonly tabs: FeedTabs;
  readonly highlights: HighlightsState;

  /** Neither the sections nor the works have loaded: one message is enough for both. */
  readonly hasNothing = computed(() => {
    const { loadError, reply } = this.sections;
    const works = this.tabs.list.value;
    return !reply.value && !!loadError.value && !works.items.value && !!works.loadError.value;
  });

  constructor(app: HomeApp) {
    super();
    const recover = askOnce((error) => app.handleApiErrorWithRecovery(error, { returnTo: '/' }));
    this.sections = new SectionsState(app.api, recover);
    this.tabs = new FeedTabs(app, recover);
    this.highlights = new HighlightsState(new ContentApi(app.api), this.tabs);
    for (const part of [this.sections, this.tabs, this.highlights]) this.include(part);
    this.register(onSignIn(app.isGuest, () => void this.load()));
  }

  async load(): Promise<void> {
    const works = this.tabs.load();
    await Promise.all([works, this.sections.load(), this.highlights.load(works)]);
  }

  /** Called when the network is back: loads only what is still missing. */
  loadMissing(): void {
    if (!this.tabs.list.peek().items.peek()) void this.load();
    else if (!this.sections.reply.peek()) void this.sections.load();
  }
}

/** Requests that run side by side often fail with the same error: the user is asked about it once. */
function askOnce(recover: ErrorRecovery): ErrorRecovery {
  const open = new Map<string, Promise<boolean>>();
  return (error) => {
    const answer =
      open.get(error.code) ?? Promise.resolve(recover(error)).finally(() => open.delete(error.code));
    open.set(error.code, answer);
    return answer;
  };
}
