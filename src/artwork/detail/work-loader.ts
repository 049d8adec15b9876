import { signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { generalFailure } from '../../state/page-state.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { ArtworkApi, type UploaderSummary } from '../artwork-api.ts';
import { hearingOfFollows } from '../follows.ts';
import type { Work } from '../work.ts';

export type LoaderApp = Pick<AppScope, 'api' | 'session' | 'isGuest' | 'handleApiErrorWithRecovery'>;

/**
 * Loads what lists don't tell of a work, each thing once while the page is open. What failed is loaded again
 * the next time.
 */
export class WorkLoader extends ScreenState {
  readonly #app: LoaderApp;
  readonly #api: ArtworkApi;
  readonly #isInFront: (work: Work) => boolean;
  readonly #loading = new Map<Work, Promise<boolean>>();
  readonly #asked = new Map<string, Promise<void>>();
  readonly #uploaders = signal<ReadonlyMap<number, UploaderSummary | null>>(new Map());
  /** How loading a work's details ended: the error message, or an empty text for success. */
  readonly #outcomes = signal<ReadonlyMap<Work, string>>(new Map());
  /** Works whose details nobody needs to load again: deleted, or no longer shown to this user. */
  readonly #gone = new WeakSet<Work>();
  readonly #wasGuest: boolean;

  constructor(app: LoaderApp, isInFront: (work: Work) => boolean) {
    super();
    this.#app = app;
    this.#api = new ArtworkApi(app.api);
    this.#isInFront = isInFront;
    this.#wasGuest = app.isGuest.peek();
  }

  /**
   * Guests see every button, and sign in when they use one. The buttons stay until the details tell what this
   * user may do.
   */
  offers(work: Work, capability: string): boolean {
    const isToldToGuest = this.#wasGuest && !this.isLoaded(work);
    return this.#app.isGuest.value || isToldToGuest || work.can(capability);
  }

  uploaderOf(work: Work): UploaderSummary | undefined {
    const { value: id } = work.uploaderId;
    return (id !== undefined && this.#uploaders.value.get(id)) || undefined;
  }

  /** The work's details are there. */
  isLoaded(work: Work): boolean {
    return this.#outcomes.value.get(work) === '';
  }

  /** Why the work's details are missing; empty while they load. */
  failureOf(work: Work): string {
    return this.#outcomes.value.get(work) ?? '';
  }

  /** Loads the details again; `undefined` when the work is gone. */
  retryOf(work: Work): (() => void) | undefined {
    return this.failureOf(work) && this.#gone.has(work) ? undefined : () => void this.load(work);
  }

  /**
   * True once the work's details have loaded. Calls made meanwhile share the request and its error message.
   * `isKnown`: the details are on display already, and stay when the request fails.
   */
  load(work: Work, isKnown = this.isLoaded(work)): Promise<boolean> {
    const running = this.#loading.get(work);
    if (running) return running;
    const loading = this.#load(work, isKnown).finally(() => {
      if (this.#loading.get(work) === loading) this.#loading.delete(work);
    });
    this.#loading.set(work, loading);
    return loading;
  }

  async #load(work: Work, isKnown: boolean): Promise<boolean> {
    if (work.takenDown.peek()) return false;
    const session = this.#app.session.peek();
    const { imageId } = work;
    if (this.failureOf(work)) this.#tell(work, undefined);
    try {
      await this.#once(`detail ${imageId}`, () => this.#api.fetchImageDetail(imageId));
    } catch (error) {
      // The request belonged to a session that is over: the page loads again for the new one.
      if (error instanceof ApiError && session !== this.#app.session.peek()) return false;
      if (isKnown && error instanceof ApiError && !error.isGone && !error.isSessionEnded) return true;
      await this.#fail(work, error);
      return false;
    }
    if (session !== this.#app.session.peek()) return false;
    this.#tell(work, '');
    void this.#loadAround(work);
    return true;
  }

  /**
   * Another phone may have changed the works: each is loaded once more. Details on display stay when that
   * fails.
   */
  async follow(work: Work): Promise<void> {
    this.#asked.clear();
    await this.load(work);
  }

  /** Asks anew for the work's details, which have changed. */
  async reload(work: Work): Promise<void> {
    this.#loading.delete(work);
    this.#asked.delete(`detail ${work.imageId}`);
    await this.load(work, false);
  }

  /** After a sign-in everything has to load again. */
  forget(): void {
    this.#loading.clear();
    this.#asked.clear();
    this.#outcomes.value = new Map();
  }

  /** Loads who made the work, and where. The page can do without it: a failure is not told. */
  async #loadAround(work: Work): Promise<void> {
    const { imageId } = work;
    const requests = [this.#once(`place ${imageId}`, () => this.#api.fetchImagePlace(work))];
    const userId = work.uploaderId.peek();
    if (userId !== undefined) requests.push(this.#loadUploader(userId), this.#loadFollow(userId));
    for (const { reason } of await Promise.allSettled(requests).then(failed)) {
      if (!(reason instanceof ApiError)) throw reason;
      if (reason.isSessionEnded) await this.#app.handleApiErrorWithRecovery(reason);
    }
  }

  #loadUploader(userId: number): Promise<void> {
    return this.#once(`uploader ${userId}`, async () => {
      const uploader = await this.#api.fetchUploaderSummary(userId);
      this.#uploaders.value = new Map(this.#uploaders.peek()).set(userId, uploader);
    });
  }

  #loadFollow(userId: number): Promise<void> {
    return this.#once(`follow ${userId}`, async () => {
      const hear = hearingOfFollows(this.#app.api);
      hear(userId, await this.#api.fetchFollowInfo(userId));
    });
  }

  async #fail(work: Work, error: unknown): Promise<void> {
    const isKnown = error instanceof ApiError;
    if (isKnown && error.isGone) this.#gone.add(work);
    else this.#gone.delete(work);
    this.#tell(work, isKnown ? error.message : generalFailure);
    if (!isKnown) throw error;
    // Lists leave it out. A guest may see it after signing in.
    if (error.isGone && !this.#app.isGuest.peek()) work.delete();
    // After the user has swiped on, only the end of the session is told.
    if (!error.isSessionEnded && !(this.isShown && this.#isInFront(work))) return;
    const options = { returnTo: work.path };
    const isHandled = await this.#app.handleApiErrorWithRecovery(error, options);
    // A work without a picture shows the message in the picture's place.
    if (!isHandled && work.thumbUrl.peek()) showSnackMessage(error.message);
  }

  #tell(work: Work, outcome: string | undefined): void {
    if (this.#outcomes.peek().get(work) === outcome) return;
    const outcomes = new Map(this.#outcomes.peek());
    if (outcome === undefined) outcomes.delete(work);
    else outcomes.set(work, outcome);
    this.#outcomes.value = outcomes;
  }

  #once(what: string, ask: () => Promise<void>): Promise<void> {
    const known = this.#asked.get(what);
    if (known) return known;
    const asking = ask().catch((error: unknown) => {
      if (this.#asked.get(what) === asking) this.#asked.delete(what);
      throw error;
    });
    this.#asked.set(what, asking);
    return asking;
  }
}

const failed = (results: readonly PromiseSettledResult<void>[]) =>
  results.filter((result) => result.status === 'rejected');
