import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onWorkDeleted } from '../../artwork/delete-work.ts';
import { onFollowsChanged } from '../../artwork/follows.ts';
import { listPageOf } from '../../artwork/image-page.ts';
import { onWorksPublished } from '../../artwork/published-works.ts';
import { onFavoriteChanged, setFavorite } from '../../artwork/reactions.ts';
import type { Work } from '../../artwork/work.ts';
import { WorkList } from '../../artwork/work-list.ts';
import type { WorkSource } from '../../artwork/work-origin.ts';
import { onMembershipChange } from '../../billing/on-membership-change.ts';
import { onSignIn } from '../../state/on-sign-in.ts';
import { PageState } from '../../state/page-state.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { ProfileApi } from '../profile-api.ts';
import type { ProfileRecord } from './profile-record.ts';

type ProfileApp = Pick<
  AppScope,
  | 'account'
  | 'api'
  | 'billingAccount'
  | 'handleApiErrorWithRecovery'
  | 'isGuest'
  | 'openPath'
  | 'refreshBillingAccount'
  | 'requireSignedIn'
>;

/** One tab of a profile, with its own works and its own failure. */
export class ProfileTab extends WorkList<ProfileRecord> {
  readonly name: string;

  constructor(api: ProfileApi, name: string, recover: ErrorRecovery) {
    super({
      fetch: async ({ lists }, cursor, signal) => {
        const path = lists.get(name);
        return path ? listPageOf(await api.fetchListPage(path, cursor, signal)) : { items: [] };
      },
      recover,
    });
    this.name = name;
  }
}

/** The order of the tabs on the user's own page; any others follow these. */
const ownOrder = ['works', 'history', 'favorites'];

/** A user's page: who they are, and their works in tabs. */
export class ProfileState extends PageState<ProfileRecord> {
  /** The path of this page, for what leads away from it and back. */
  readonly path: string;
  readonly #app: ProfileApp;
  readonly #api: ProfileApi;
  readonly #userId: number | undefined;
  readonly #tabs: ProfileTab[] = [];
  /** The user's works have changed: their lists load again after the next successful load of the profile. */
  #lacksWorks = false;
  readonly #shown: Signal<ProfileTab>;
  readonly shown: ReadonlySignal<ProfileTab>;
  /** Loaded also while another tab is open, as the page's head shows them. */
  readonly works: ProfileTab;
  readonly favorites: ProfileTab;
  /** The user's own page, not the one that others see of them. */
  readonly isOwnView = computed(() => this.#userId === undefined && this.reply.value?.isOwn === true);
  readonly orderedTabs = computed(() => {
    const tabs = this.reply.value?.tabs ?? [];
    if (!this.isOwnView.value) return tabs;
    return [...new Set([...ownOrder.filter((name) => tabs.includes(name)), ...tabs])];
  });

  /** Without an id it is the page of whoever is signed in. */
  constructor(app: ProfileApp, userId?: number, tab = 'works') {
    const path = userId === undefined ? '/profile' : `/profile/${userId}`;
    super((error) => app.handleApiErrorWithRecovery(error, { returnTo: path }));
    this.path = path;
    this.#app = app;
    this.#api = new ProfileApi(app.api);
    this.#userId = userId;
    this.works = this.#tabNamed('works');
    this.favorites = this.#tabNamed('favorites');
    this.#shown = signal(this.#tabNamed(tab));
    this.shown = this.#shown;
    this.register(onSignIn(app.isGuest, () => void this.load()));
    this.register(app.account.subscribe(() => this.#renewOwn()));
    this.register(onMembershipChange(app.billingAccount, () => this.#renewOwn()));
    this.register(onFollowsChanged(() => this.#renewOwn()));
    this.register(onWorkDeleted(() => this.#renewCounts()));
    this.register(onFavoriteChanged((work) => this.#takeFavorite(work)));
    this.register(onWorksPublished(() => this.#renewWorks()));
  }

  /** Loads the profile again after a change that only the user's own page shows; the lists of works stay. */
  #renewOwn(): Promise<void> | undefined {
    return this.isOwnView.peek() ? this.follow() : undefined;
  }

  /** Loads the profile again for its number of works, also on the page of the user as others see it. */
  #renewCounts(): Promise<void> | undefined {
    return this.reply.peek()?.isOwn ? this.follow() : undefined;
  }

  /** Loads the profile again, and then the lists of works. */
  #renewWorks(): Promise<void> | undefined {
    this.#lacksWorks = true;
    return this.#renewCounts();
  }

  /** The newest favourite comes first, as in the service's list. */
  #takeFavorite(work: Work): void {
    const profile = this.reply.peek();
    if (!profile?.isOwn) return;
    this.favorites.update((works) => [
      ...(work.favorite.peek() ? [work] : []),
      ...works.filter((one) => one !== work),
    ]);
    // A load that is under way may have begun before the change.
    if (this.favorites.loading.peek() === 'list') void this.favorites.renew(profile);
  }

  #tabNamed(name: string): ProfileTab {
    const held = this.#tabs.find((tab) => tab.name === name);
    if (held) return held;
    const tab = new ProfileTab(this.#api, name, this.recover);
    this.#tabs.push(tab);
    this.register(() => tab.close());
    return tab;
  }

  protected async fetch(signal: AbortSignal): Promise<ProfileRecord> {
    const app = this.#app;
    if (this.#userId === undefined && !app.billingAccount.peek()) void app.refreshBillingAccount();
    return this.#api.fetchProfile(this.#userId ?? (await this.#api.fetchOwnUserId(signal)), signal);
  }

  protected override accept(profile: ProfileRecord): void {
    const shown = this.shown.peek();
    if (!profile.tabs.includes(shown.name)) this.selectTab('works');
    else if (this.#lacksWorks) {
      void shown.renew(profile);
      if (shown !== this.works && this.works.items.peek()) void this.works.renew(profile);
    }
    this.#lacksWorks = false;
  }

  /** The page, and the works of the tab that is shown. */
  override async load(): Promise<void> {
    await super.load();
    if (this.#isOutdated) await this.loadList();
  }

  /** Opens the service's page of the own works, which may be deleted there. */
  readonly manage = (): void => {
    this.#app.openPath('/profile?manage=1');
  };

  /** The user is back from another screen, or from a page of the service: there the works may have changed. */
  override comeBack(): Promise<void> | undefined {
    return this.reply.peek()?.isOwn ? this.#renewWorks() : undefined;
  }

  selectTab(name: string): void {
    this.#shown.value = this.#tabNamed(name);
    const profile = this.reply.peek();
    if (profile && this.#isOutdated) void this.shown.peek().renew(profile);
    // The history grows with each work that the user looks at.
    else if (name === 'history') void this.shown.peek().comeBack();
  }

  /** Whether the profile has loaded again since the works of the open tab were loaded. */
  get #isOutdated(): boolean {
    const { loading, query } = this.shown.peek();
    return loading.peek() !== 'list' && query.peek() !== this.reply.peek();
  }

  async loadList(): Promise<void> {
    const profile = this.reply.peek();
    if (profile) await this.shown.peek().load(profile);
  }

  /** What a tap on a work opens: the work, in a row with the others of its tab that can be shown. */
  openingOf(work: Work) {
    const all = this.shown.peek().works.peek() ?? [];
    const works = all.filter((one) => !one.takenDown.peek());
    const source = this.#sourceOfWorks;
    const uid = String(this.reply.peek()?.userId);
    const query: Record<string, string> = source === 'profile' ? { uid } : {};
    return { works, index: works.indexOf(work), source, query };
  }

  get #sourceOfWorks(): WorkSource {
    const isOwn = this.reply.peek()?.isOwn === true;
    const { name } = this.shown.peek();
    if (name === 'history') return 'history';
    if (name === 'favorites') return isOwn ? 'favorites' : 'single';
    return isOwn ? 'works' : 'profile';
  }

  /** On their own page users can remove favourites that were taken down, though these can't be opened. */
  get canUnfavorite(): boolean {
    return this.#sourceOfWorks === 'favorites';
  }

  async unfavorite(work: Work): Promise<void> {
    await setFavorite(this.#app, work, false, this.path);
  }
}
