import { PageState } from '../../state/page-state.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { asJsonMap, type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { Work } from '../work.ts';
import type { Step } from './row-swipe.ts';

/** Which file of the picture is wanted. */
export type ViewerQuality = 'display' | 'high' | 'original';

/** One work as the viewer shows it: its picture in several sizes, and what stands beside it in its list. */
export class ViewedWork extends PageState<JsonObject> {
  readonly work: Work;
  readonly #fetch: (signal: AbortSignal) => Promise<JsonObject>;
  #ahead: Promise<void> | undefined;

  constructor(work: Work, fetch: (signal: AbortSignal) => Promise<JsonObject>, recover: ErrorRecovery) {
    super(recover);
    this.work = work;
    this.#fetch = fetch;
  }

  protected fetch(signal: AbortSignal): Promise<JsonObject> {
    return this.#fetch(signal);
  }

  /** Waits for a load that `ask` has begun; what has loaded isn't loaded again. */
  override async load(): Promise<void> {
    await this.#ahead;
    if (!this.reply.peek()) await super.load();
  }

  /** Loads the work before it comes into view, or again. A failure is told only when the work is in view. */
  ask(): void {
    this.#ahead ??= this.follow().finally(() => {
      this.#ahead = undefined;
    });
  }

  get isTakenDown(): boolean {
    return this.reply.value?.state === 'taken_down';
  }

  get canUnfavorite(): boolean {
    return this.reply.value?.can_unfavorite === true;
  }

  /** Empty at the end of the list. */
  idBeside(step: Step): string {
    const { prev_id: before, next_id: after } = this.reply.value ?? {};
    return textOrEmpty(step === 1 ? after : before);
  }

  /** The link of the picture in this quality, or in the next best there is. */
  imageUrl(quality: ViewerQuality, isLowData: boolean): string {
    const image = asJsonMap(this.reply.value?.image);
    const [original, high, display, thumb, lowView] = [
      image.original_url,
      image.high_url,
      image.display_url,
      image.thumb_url,
      asJsonMap(image.media_sources).low_view,
    ].map(textOrEmpty) as [string, string, string, string, string];
    switch (quality) {
      case 'original':
        return original || high || display;
      case 'high':
        return high || display;
      case 'display':
        return (isLowData && lowView) || display || thumb;
    }
  }
}
