/*
 * Looks in the background for near copies of a user's drafts among that user's own works and other
 * drafts. `start` files a status under a random token and returns at once, while the run goes
 * through the ids one after another and updates that same status object. `find` hands the object
 * out, so asking again shows the progress. Candidates are sorted out by their proportions first,
 * and the remaining ones are read as grey pictures, through a map of promises that the checks
 * share.
 */
import { randomUUID } from 'node:crypto';
import type { Json } from '../../core/area.ts';
import { pictureUrl } from '../../samples/pictures.ts';
import { type Picture, sampleKey } from '../../works/picture.ts';
import { drawSize } from '../../works/uploaded-picture.ts';
import type { UploadDesk } from '../desk.ts';
import { draftFileUrl } from '../draft-routes.ts';
import type { Draft } from '../drafts.ts';
import { areProportionsAlike, type GreyPicture, isSamePicture, readGrey } from './grey-picture.ts';

interface Check {
  readonly userId: number;
  readonly status: {
    state: 'running' | 'complete';
    done: number;
    readonly total: number;
    failed: number;
    missing: number;
    readonly results: Json[];
  };
}

const mostChecks = 100;

/** The picture as it was uploaded, before its rotation and watermark. */
function beforeTurns(picture: Picture): Picture {
  // An odd number of quarter turns has swapped the sides, so they are swapped back: 2000 × 3000
  // with 3 turns becomes 3000 × 2000. Drafts are compared unturned, so works must be too.
  const { turns = 0, width, height } = picture;
  const size = turns % 2 ? { width: height, height: width } : { width, height };
  return { ...picture, ...size, turns: 0, mark: '' };
}

/** Finds drafts that look like a work or another draft of the same user. */
export class SimilarityChecks {
  readonly #desk: UploadDesk;
  readonly #checks = new Map<string, Check>();
  /** Pictures that were read already, by file. */
  readonly #known = new Map<string, Promise<GreyPicture>>();

  constructor(desk: UploadDesk) {
    this.#desk = desk;
  }

  start(userId: number, ids: readonly string[]): string {
    const token = randomUUID();
    const status = {
      state: 'running' as const,
      done: 0,
      total: ids.length,
      failed: 0,
      missing: 0,
      results: [],
    };
    const check: Check = { userId, status };
    this.#checks.set(token, check);
    // A Map keeps the order of insertion, so its first key is the oldest check: the 101st pushes
    // out the first. If that one is still running, it goes on unseen.
    if (this.#checks.size > mostChecks) this.#checks.delete(this.#checks.keys().next().value!);
    void this.#run(check, ids);
    return token;
  }

  find(userId: number, token: unknown): Check['status'] | undefined {
    const check = this.#checks.get(String(token));
    // A foreign token gets the same answer as an unknown one.
    return check?.userId === userId ? check.status : undefined;
  }

  async #run({ userId, status }: Check, ids: readonly string[]): Promise<void> {
    for (const id of ids) {
      // Looked up again for each id, because a draft can be deleted while earlier ones are
      // compared.
      const draft = this.#desk.drafts.of(userId).find((one) => one.id === id);
      if (!draft) status.missing++;
      else
        try {
          const matches = await this.#matchesOf(draft);
          if (matches.length > 0) status.results.push({ draft_id: id, url: draftFileUrl(id), matches });
        } catch {
          status.failed++;
        }
      // Missing and failed drafts count as done too, so that `done` reaches `total`.
      status.done++;
    }
    status.state = 'complete';
  }

  async #matchesOf(draft: Draft): Promise<Json[]> {
    const { drafts, works } = this.#desk;
    // Outside the `catch` below: if the draft itself is unreadable, it counts as failed.
    const own = await this.#ofDraft(draft);
    // An unreadable picture matches nothing.
    const isSame = async (size: Pick<Picture, 'width' | 'height'>, read: () => Promise<GreyPicture>) => {
      const grey = areProportionsAlike(draft.photo, size) ? await read().catch(() => undefined) : undefined;
      return grey !== undefined && isSamePicture(own, grey);
    };
    const matches: Json[] = [];
    for (const work of works.all) {
      if (work.ownerId !== draft.userId || work.state === 'taken_down') continue;
      const upright = beforeTurns(work.picture);
      if (await isSame(upright, () => this.#ofWork(upright)))
        matches.push({ kind: 'library', url: pictureUrl(work.picture.id, 'thumb') });
    }
    for (const other of drafts.of(draft.userId))
      if (other !== draft && (await isSame(other.photo, () => this.#ofDraft(other))))
        matches.push({ kind: 'draft', draft_id: other.id, url: draftFileUrl(other.id) });
    return matches;
  }

  #ofDraft(draft: Draft): Promise<GreyPicture> {
    return this.#read(draft.file, async () => this.#desk.drafts.fileOf(draft).path);
  }

  #ofWork(picture: Picture): Promise<GreyPicture> {
    return this.#read(picture.files?.standard ?? sampleKey(picture), async () => {
      const drawn = await drawSize(this.#desk.context.store, picture, 'standard');
      if (!drawn) throw new Error('The picture is gone.');
      return drawn.content instanceof Uint8Array ? drawn.content : drawn.content.path;
    });
  }

  #read(file: string, open: () => Promise<string | Uint8Array>): Promise<GreyPicture> {
    // The promise is kept, not its result, so that requests for a file that is still being read
    // share one reading.
    const known = this.#known.get(file) ?? open().then(readGrey);
    this.#known.set(file, known);
    // A failed reading is forgotten, so that a later check tries again.
    known.catch(() => this.#known.delete(file));
    return known;
  }
}
