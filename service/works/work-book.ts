import type { Account } from '../accounts/account.ts';
import { AccountBook } from '../accounts/account-book.ts';
import { tagsOf } from '../catalog/tags.ts';
import { badRequest, notFound, Refusal, type ServiceContext } from '../core/area.ts';
import type { HasLeft } from '../core/leavers.ts';
import { dropFrom } from '../core/lists.ts';
import { nextMoment } from '../core/moments.ts';
import { withdrawFile } from '../core/picture-files.ts';
import { withPresentMark } from './picture.ts';
import { placesOf } from './places.ts';
import { sampleWorks } from './sample-works.ts';
import type { Deed, DeedKind, Work } from './work.ts';

const usual = 156;
const large = 1000;

/** The index of each work in its list, by id. Made anew when a work is no longer where it was. */
const places = new WeakMap<readonly Work[], ReadonlyMap<string, number>>();

/** All works of the service, for every area that shows or names one. */
export class WorkBook {
  readonly #context: ServiceContext;
  readonly #accounts: AccountBook;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#accounts = new AccountBook(context);
  }

  /** The sample works are made at the first use: the switch for their number is set by then. */
  get all(): Work[] {
    const { store, now, switches } = this.#context;
    return store.section('works', () =>
      sampleWorks({
        count: switches.large_gallery ? large : usual,
        now: now().getTime(),
        tags: tagsOf(store),
        places: placesOf(store),
        accounts: this.#accounts.all,
      }),
    );
  }

  /** Whose works are shown. */
  get #owners(): Set<number> {
    return new Set(this.#accounts.all.filter((one) => !one.banned).map(({ id }) => id));
  }

  /** The works that everybody may see. */
  get published(): Work[] {
    const owners = this.#owners;
    return this.all.filter((work) => work.state === 'public' && owners.has(work.ownerId));
  }

  /** Uses an index, as lists of queues look up thousands of works. */
  find(id: string): Work | undefined {
    const { all } = this;
    const known = all[places.get(all)?.get(id) ?? -1];
    if (known?.id === id) return known;
    const found = all.find((work) => work.id === id);
    if (found) places.set(all, new Map(all.map((work, place) => [work.id, place])));
    return found;
  }

  /** A work that the user may open: a public one, or one of their own. */
  get(id: string, userId: number): Work {
    const work = this.find(id);
    const isPublic = work?.state === 'public' && this.#owners.has(work.ownerId);
    if (work && (isPublic || (userId !== 0 && work.ownerId === userId))) return work;
    throw notFound(work?.state === 'taken_down' ? '这张作品已下架。' : '作品不存在或已删除。');
  }

  /** A work of the user's own. */
  own(id: string, userId: number): Work {
    const work = this.get(id, userId);
    if (work.ownerId !== userId) throw new Refusal(403, 'not_owner', '只有作者本人可以修改这张作品。');
    return work;
  }

  /** A work of the user's own that can still be changed. */
  editable(id: string, userId: number): Work {
    const work = this.own(id, userId);
    if (work.state === 'taken_down') throw badRequest('作品已下架，不能再修改。');
    return work;
  }

  /** An id that no work has had. */
  newId(): string {
    const ids = this.#context.store.section('work-ids', () => ({ last: 0 }));
    ids.last = Math.max(ids.last, ...this.all.map((work) => Number(work.id))) + 1;
    return String(ids.last);
  }

  add(work: Work): void {
    const maker = this.#accounts.find(work.ownerId);
    // The maker may have changed their name while the upload was being stored.
    this.all.push(maker ? { ...work, picture: withPresentMark(work.picture, maker) } : work);
  }

  /** Brings the maker's new name or id into the watermarks of their works. */
  renewMarks(maker: Account): void {
    for (const work of this.all) {
      if (work.ownerId === maker.id) work.picture = withPresentMark(work.picture, maker);
    }
  }

  remove(work: Work): void {
    const { store } = this.#context;
    withdrawFile(store, work.lightingUrl);
    for (const name of Object.values(work.picture.files ?? {})) store.removeFile(name);
    this.all.splice(this.all.indexOf(work), 1);
  }

  /** Deletes the works of users who have left, and their likes, favourites and views of other works. */
  forget(hasLeft: HasLeft): void {
    for (const work of this.all.filter(({ ownerId }) => hasLeft(ownerId))) this.remove(work);
    for (const { likes, favorites, views } of this.all) {
      for (const deeds of [likes, favorites, views]) dropFrom(deeds, ({ userId }) => hasLeft(userId));
    }
  }

  /** What texts call the work: its title, or only the id for a work in a private library. */
  titleOf(id: string): string {
    const work = this.find(id);
    return work && work.state !== 'private' ? work.title : id;
  }

  /** The works in a user's private library. */
  keptBy(ownerId: number): Work[] {
    return this.all.filter((work) => work.ownerId === ownerId && work.state === 'private');
  }

  /**
   * A user's works. Others see the public ones; the maker also those that are in review or were taken down.
   */
  madeBy(ownerId: number, userId: number): Work[] {
    if (ownerId !== userId) return this.published.filter((work) => work.ownerId === ownerId);
    const states = ['public', 'in_review', 'taken_down'];
    return this.all.filter((work) => work.ownerId === ownerId && states.includes(work.state));
  }

  /** The works with which the user has done this, and when. What was taken down since is among them. */
  doneBy(userId: number, kind: DeedKind): { work: Work; at: number }[] {
    const takenDown = this.all.filter((work) => work.state === 'taken_down');
    return [...this.published, ...takenDown].flatMap((work) => {
      const deed = deedOf(work, kind, userId);
      return deed ? [{ work, at: deed.at }] : [];
    });
  }

  /**
   * Adds a like, favourite or view of the user, once. A repeated one keeps its first time; of views the last
   * one counts.
   */
  do(work: Work, kind: DeedKind, userId: number): void {
    if (kind === 'views') this.undo(work, kind, userId);
    if (!deedOf(work, kind, userId)) work[kind].push({ userId, at: nextMoment(this.#context) });
  }

  undo(work: Work, kind: DeedKind, userId: number): void {
    const place = work[kind].findIndex((deed) => deed.userId === userId);
    if (place >= 0) work[kind].splice(place, 1);
  }
}

export const deedOf = (work: Work, kind: DeedKind, userId: number): Deed | undefined =>
  work[kind].find((deed) => deed.userId === userId);
