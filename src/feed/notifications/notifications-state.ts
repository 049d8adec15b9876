import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { hearingOfFollows } from '../../artwork/follows.ts';
import { ApiError } from '../../net/api-error.ts';
import { generalFailure } from '../../state/page-state.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { WallClock } from '../../state/wall-clock.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { type JsonObject, textOrEmpty } from '../../values/json.ts';
import { actorIdOf, hasFollowState } from './notification-content.ts';
import { groupNotificationItems, groupServerRows, type NotificationGroup } from './notification-groups.ts';
import { categoriesOf, notificationTabBadgeCount } from './notification-tabs.ts';
import { parseNotificationTime } from './notification-times.ts';
import { type EventsReply, NotificationsApi } from './notifications-api.ts';
import { freshCountsText, type UnreadSummary } from './unread-summary.ts';

type NotificationsApp = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery'>;

/** The events of one category, with those among them that are new to the user. */
interface LoadedEvents extends EventsReply {
  readonly fresh: readonly JsonObject[];
}

const newestTimeOf = ({ items, rows = [] }: EventsReply): string => {
  const times = [...items, ...rows].map(({ created_at }) => textOrEmpty(created_at));
  const newest = (one: string, other: string) =>
    (parseNotificationTime(other) ?? 0) > (parseNotificationTime(one) ?? 0) ? other : one;
  return times.reduce(newest, '');
};

/** The user's notifications. Opening a tab marks its events as read; each category loads once. */
export class NotificationsState extends ScreenState {
  readonly #app: NotificationsApp;
  readonly #api: NotificationsApi;
  readonly #clock: WallClock;
  /**
   * The summary from when the page opened. Marking events as read lowers the numbers, but new ones stay
   * highlighted.
   */
  #opening: Promise<UnreadSummary> | undefined;
  readonly #summary = signal<UnreadSummary | undefined>(undefined);
  readonly #asked = new Map<string, Promise<LoadedEvents>>();
  readonly #loaded = signal<ReadonlyMap<string, LoadedEvents>>(new Map());
  readonly #tab = signal('all');
  readonly tab: ReadonlySignal<string> = this.#tab;
  readonly #isLoading = signal(true);
  readonly isLoading: ReadonlySignal<boolean> = this.#isLoading;
  readonly #loadError = signal('');
  /** Why something of the tab is missing. */
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  #openings = 0;

  constructor(app: NotificationsApp) {
    super();
    this.#app = app;
    this.#api = new NotificationsApi(app.api);
    this.#clock = new WallClock(app.deps);
    this.register(() => this.#clock.stop());
  }

  /** The present time. It changes each minute, for texts such as "3 分钟前". */
  readonly now = computed(() => {
    void this.#clock.today.value;
    void this.#clock.minute.value;
    return this.#app.deps.clock.now();
  });

  readonly #groups = computed<readonly NotificationGroup[]>(() => {
    const loaded = categoriesOf(this.#tab.value).flatMap((key) => this.#loaded.value.get(key) ?? []);
    if (loaded.length > 0 && loaded.every(({ rows }) => rows)) {
      return groupServerRows(loaded.flatMap(({ rows }) => rows ?? []));
    }
    const items = loaded.flatMap((events) => events.items);
    return groupNotificationItems(items, new Set(loaded.flatMap(({ fresh }) => fresh)), this.now.value);
  });
  readonly today = computed(() => this.#groups.value.filter((group) => group.today));
  readonly earlier = computed(() => this.#groups.value.filter((group) => !group.today));
  /** The announcements wait for the events, which would otherwise push them down under the finger. */
  readonly announcements = computed(() => {
    const belongs = ['all', 'announcements'].includes(this.#tab.value);
    const isEarly = this.#isLoading.value && this.#groups.value.length === 0;
    return (belongs && !isEarly && this.#summary.value?.announcements) || [];
  });

  unreadIn(tabKey: string): number {
    return notificationTabBadgeCount(this.#summary.value, tabKey);
  }

  load(): Promise<void> {
    return this.selectTab(this.#tab.peek());
  }

  /** Shows a tab and loads what it lacks; also the way to try again. */
  async selectTab(key: string): Promise<void> {
    const mine = ++this.#openings;
    batch(() => {
      this.#tab.value = key;
      this.#loadError.value = '';
      this.#isLoading.value = true;
    });
    const failures = await this.#loadMissing(categoriesOf(key), mine === 1);
    if (!this.isShown) return;
    const failure = failures.find((one) => !(one instanceof ApiError)) ?? failures[0];
    if (mine === this.#openings) {
      batch(() => {
        this.#isLoading.value = false;
        if (failure) this.#loadError.value = failure instanceof ApiError ? failure.message : generalFailure;
      });
      if (failure instanceof ApiError) await this.#app.handleApiErrorWithRecovery(failure);
    }
    if (failure && !(failure instanceof ApiError)) throw failure;
  }

  /**
   * Loads the categories that are missing, and gives the errors. One that fails doesn't hold back the others.
   */
  async #loadMissing(categories: readonly string[], isFirst: boolean): Promise<unknown[]> {
    const failures: unknown[] = [];
    const opening = await this.#openingSummary().catch((error: unknown) => {
      failures.push(error);
      return undefined;
    });
    // Without the summary nobody can tell which events are new: the first load ends here. Another try loads
    // the events all the same.
    if (!opening && isFirst) return failures;
    const missing = categories.filter((category) => !this.#loaded.peek().has(category));
    const results = await Promise.allSettled(missing.map((category) => this.#eventsOf(category, opening)));
    const loaded = new Map(this.#loaded.peek());
    for (const [index, result] of results.entries()) {
      if (result.status === 'rejected') failures.push(result.reason);
      else loaded.set(missing[index]!, result.value);
    }
    // Loaded events count as read, even if the summary with their numbers has come after them.
    const read = Object.fromEntries([...loaded.keys()].map((category) => [category, 0]));
    batch(() => {
      this.#loaded.value = loaded;
      const { counts, announcements = [] } = this.#summary.peek() ?? {};
      this.#summary.value = { stats: {}, counts: { ...counts, ...read }, announcements };
    });
    return failures;
  }

  /** The tabs share one request for the summary; after a failure the next tab sends it again. */
  #openingSummary(): Promise<UnreadSummary> {
    if (this.#opening) return this.#opening;
    const asked = this.#api.fetchSummary({ signal: this.closed }).then((summary) => {
      this.#summary.value = summary;
      return summary;
    });
    this.#opening = asked;
    asked.catch(() => {
      this.#opening = undefined;
    });
    return asked;
  }

  #eventsOf(category: string, opening: UnreadSummary | undefined): Promise<LoadedEvents> {
    const known = this.#asked.get(category);
    if (known) return known;
    const asked = this.#fetchEvents(category, opening);
    this.#asked.set(category, asked);
    asked.catch(() => this.#asked.delete(category));
    return asked;
  }

  async #fetchEvents(category: string, opening: UnreadSummary | undefined): Promise<LoadedEvents> {
    // Before the events load, so that one that happens in between stays unread.
    await this.#api.markRead(category);
    const hearFollow = hearingOfFollows(this.#app.api);
    const fresh = opening ? freshCountsText(category, opening.stats) : '';
    const reply = await this.#api.fetchEvents(category, fresh, this.closed);
    const shownRows = groupServerRows(reply.rows ?? []).map(({ lead }) => lead);
    for (const event of [...reply.items, ...shownRows]) {
      const userId = hasFollowState(event) ? actorIdOf(event) : undefined;
      if (userId !== undefined) hearFollow(userId, { isFollowing: event.followed_back === true });
    }
    return { ...reply, fresh: reply.items.slice(0, opening?.counts[category] ?? 0) };
  }

  /** Marks what is shown as read: events that happened after the load stay unread. */
  async markAllRead(): Promise<void> {
    const read = async () => {
      for (const [category, events] of this.#loaded.peek()) {
        const newest = newestTimeOf(events);
        if (newest) await this.#api.markRead(category, newest);
      }
    };
    await this.run(read, async (error) => {
      if (!(await this.#app.handleApiErrorWithRecovery(error)) && this.isShown)
        showSnackMessage(error.message);
      return true;
    });
  }
}
