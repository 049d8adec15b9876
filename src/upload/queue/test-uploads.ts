/*
 * Runs a real `UploadQueue` against an upload service held in memory, so that tests can lose,
 * delay or refuse requests at will. `testUploads` connects the two through a test client: each
 * request reaches `answer`, which asks `trouble` what goes wrong and lets `#handle` read or change
 * the maps of drafts, works and replies. Tests steer the service by setting its public fields, and
 * look at its maps and `requests` afterwards. Passing the same service and journal to a second
 * `testUploads` plays a restart of the app. `until` and `addPhotos` move the fake clock on while
 * the queue works.
 */
import { vi } from 'vitest';
import { ArtworkApi } from '../../artwork/artwork-api.ts';
import { testClient, testTokens } from '../../net/test-client.ts';
import type { HttpRequest } from '../../platform/http-client.ts';
import { type TestAnswer, TestJournal } from '../../platform/test-dependencies.ts';
import { Tag, TagTree } from '../../state/tag-catalogue.ts';
import { UploadApi } from '../upload-api.ts';
import { UploadConfig } from '../upload-config.ts';
import type { MakePreview } from './item-files.ts';
import { UploadQueue } from './upload-queue.ts';

const tag = (tag_id: number, parent_tag_id: number | null, name_zh: string, more = {}) =>
  new Tag({ tag_id, parent_tag_id, name_zh, ...more });

/**
 * Three families with the roots 1, 2 and 3, of which only the first is required. Tag 21 has the
 * name that `testUploads` configures as `type_default`.
 */
export const testTags = new TagTree([
  tag(1, null, '场景', { required: true }),
  tag(11, 1, '海边'),
  tag(12, 1, '森林'),
  tag(2, null, '风格'),
  tag(21, 2, '写真'),
  tag(3, null, '颜色'),
  tag(31, 3, '红色'),
  tag(32, 3, '蓝色'),
]);

interface StoredDraft {
  readonly owner: string;
  readonly name: string;
  readonly size: number;
  /**
   * Each save replaces these as a whole, and the list of drafts spreads them into its entry.
   */
  fields: Record<string, unknown>;
  hasLighting?: boolean;
}

interface PublishedWork {
  readonly owner: string;
  readonly name: string;
  readonly form: Readonly<Record<string, unknown>>;
  /**
   * Changes made after publishing are kept apart from `form`, so a test can tell what was sent
   * when.
   */
  edits: Record<string, unknown>;
}

/**
 * 'cut': the request doesn't arrive. 'lost': it arrives, but its reply doesn't. 'late': like 'lost', but the
 * service finishes it only with a later request that changes something, for which `isLateDue`.
 */
export type Trouble = 'cut' | 'lost' | 'late' | TestAnswer | undefined;

const draftMissing: TestAnswer = {
  status: 404,
  json: { ok: false, code: 'upload_draft_not_found', message: '暂存已失效' },
};

/** A small service that keeps drafts and works, and fails as it is told. */
export class TestUploadService {
  readonly drafts = new Map<string, StoredDraft>();
  readonly works = new Map<string, PublishedWork>();
  /**
   * Replies to successful publishing, by owner and idempotency key together. A repeated request
   * gets the same reply from here.
   */
  readonly #replies = new Map<string, TestAnswer>();
  /**
   * Noted before `trouble` is asked, so requests that are cut are listed too.
   */
  readonly requests: string[] = [];
  /** Drafts whose file has been damaged there. */
  readonly unreadable = new Set<string>();
  mostDrafts = Number.POSITIVE_INFINITY;
  refusedFile: (file: File) => TestAnswer | undefined = () => undefined;
  /** Fields that it adds to the reply to a new draft. */
  found: Record<string, unknown> = {};
  autoTags: Record<string, unknown> = { enabled: true };
  storageStatus: Record<string, unknown> = { status: 'ready' };
  /**
   * It may return a promise, which holds the request back until the test resolves it.
   */
  trouble: (request: string) => Trouble | Promise<Trouble> = () => undefined;
  isLateDue = () => true;
  #counter = 0;
  /**
   * Requests still to be carried out, by idempotency key without the owner.
   */
  readonly #late = new Map<string, () => Promise<TestAnswer>>();

  readonly answer = async (request: HttpRequest & { readonly json: unknown }): Promise<TestAnswer> => {
    const what = `${request.method} ${request.url.pathname}`;
    this.requests.push(what);
    const trouble = await this.trouble(what);
    const key = keyOf(request);
    if (trouble === 'late') this.#late.set(key, () => this.#handle(what, request));
    if (trouble === 'cut' || trouble === 'late') return { fault: 'socket' };
    // A ready-made answer takes the place of the service's own: the request changes nothing in the
    // maps.
    if (trouble && trouble !== 'lost') return trouble;
    // A repeat under the key of a late request makes it due even when `isLateDue` says no. Reading
    // requests never do.
    const isDue = request.method !== 'GET' && (this.#late.has(key) || this.isLateDue());
    // Late requests go first: a repeated publishing then finds the recorded reply and makes no
    // second work.
    if (isDue) await this.finishLate();
    const answer = await this.#handle(what, request);
    return trouble === 'lost' ? { fault: 'socket' } : answer;
  };

  async finishLate(): Promise<void> {
    const late = [...this.#late.values()];
    // Emptied before the first one runs, so that a request arriving meanwhile can't carry them out
    // twice.
    this.#late.clear();
    for (const finish of late) await finish();
  }

  async #handle(what: string, request: HttpRequest & { readonly json: unknown }): Promise<TestAnswer> {
    // The authorization header stands for the user, so each user sees only their own drafts.
    const owner = request.headers.authorization ?? '';
    // 'GET /api/upload-drafts/d1/file' splits into 'GET', '', 'api', 'upload-drafts', 'd1' and
    // 'file': the first four are skipped, `id` is 'd1' and `part` is 'file'.
    const [, , , , id = '', part] = what.split(/[ /]/);
    const ok = (reply: Record<string, unknown> = {}): TestAnswer => ({ json: { ok: true, ...reply } });
    if (what === 'POST /api/upload-drafts') return this.#addDraft(owner, await formOf(request));
    if (what === 'GET /api/upload-drafts') {
      const own = [...this.drafts].filter(([, draft]) => draft.owner === owner);
      const readable = own.filter(([id]) => !this.unreadable.has(id));
      return ok({
        unavailable_count: own.length - readable.length,
        items: readable.map(([draft_id, { name, size, fields, hasLighting }]) => ({
          draft_id,
          name,
          size_bytes: size,
          has_lighting: hasLighting,
          ...fields,
        })),
      });
    }
    if (what === 'DELETE /api/upload-drafts') {
      for (const [id, draft] of this.drafts) if (draft.owner === owner) this.drafts.delete(id);
      return ok();
    }
    // Without the check of `part`, deleting a draft's lighting diagram would delete the whole
    // draft.
    if (what.startsWith('DELETE /api/upload-drafts/') && !part) {
      this.drafts.delete(id);
      return ok();
    }
    if (what.endsWith('/auto-tags')) return ok(this.autoTags);
    if (what.endsWith('/file') && this.drafts.has(id)) return { text: 'photo', type: 'image/jpeg' };
    if (what.endsWith('/file')) return draftMissing;
    const draft = this.drafts.get(id);
    if (what.startsWith('POST /api/upload-drafts/') && !part) {
      if (draft) draft.fields = request.json as Record<string, unknown>;
      return ok();
    }
    if (part === 'lighting' && request.method !== 'GET') {
      if (draft) draft.hasLighting = request.method === 'POST';
      return ok();
    }
    if (what === 'POST /api/upload') return this.#publish(owner, request);
    if (what === 'GET /api/upload-idempotency') {
      // The whole parameter is taken as one key, so a test can ask about only one at a time.
      const key = request.url.searchParams.get('keys') ?? '';
      const reply = this.#replies.get(owner + key);
      if (reply && 'json' in reply) return ok({ items: [{ key, state: 'done', response: reply.json }] });
      // A late request shows as running until it is finished. For an unknown key the list is
      // empty.
      return ok({ items: this.#late.has(key) ? [{ key, state: 'running' }] : [] });
    }
    if (what.endsWith('/storage-status')) return ok(this.storageStatus);
    if (what.startsWith('PUT /api/image/')) {
      // Merges the edits: fields that a later request leaves out keep their earlier values.
      Object.assign(this.works.get(id)!.edits, request.json);
      return ok({ image: {} });
    }
    return ok();
  }

  #addDraft(owner: string, form: FormData): TestAnswer {
    const own = [...this.drafts.values()].filter((draft) => draft.owner === owner);
    // Drafts with unreadable files count too, as they are still in the map.
    if (own.length >= this.mostDrafts)
      return { status: 409, json: { ok: false, code: 'full', message: '太多了' } };
    const file = form.get('file') as File;
    const refusal = this.refusedFile(file);
    if (refusal) return refusal;
    const { name, size } = file;
    // Drafts and works share the counter: if the first draft is 'd1' and is published next, its
    // work is 'i2'.
    const draft_id = `d${++this.#counter}`;
    // The place's id is kept with the draft, so the list still shows it when the reply to the
    // upload was lost.
    const { place_id } = (this.found.place ?? {}) as Record<string, unknown>;
    this.drafts.set(draft_id, { owner, name, size, fields: { place_id } });
    return { json: { ok: true, persisted: true, draft_id, ...this.found } };
  }

  async #publish(owner: string, request: HttpRequest): Promise<TestAnswer> {
    const key = owner + request.headers['x-tavlo-idempotency-key'];
    const known = this.#replies.get(key);
    // Has to come before the search for the draft, which the first publishing has deleted: a
    // repeat would get a 404 otherwise.
    if (known) return known;
    const form = Object.fromEntries(await formOf(request));
    const draftId = String(form.upload_draft_id);
    const draft = this.drafts.get(draftId);
    // Covers a missing draft as well as another user's. This refusal isn't recorded, so a later
    // try under the same key is judged anew.
    if (draft?.owner !== owner) return draftMissing;
    this.drafts.delete(draftId);
    const id = `i${++this.#counter}`;
    this.works.set(id, { owner, name: draft.name, form, edits: {} });
    const reply: TestAnswer = { json: { ok: true, image_ids: [id] } };
    this.#replies.set(key, reply);
    return reply;
  }
}

/** Each file that is sent as a draft is an upload of its own. */
const keyOf = ({ headers }: HttpRequest) => headers['x-tavlo-idempotency-key'] ?? crypto.randomUUID();

/**
 * `Response` does the parsing of the form. It needs the request's own content type, which names
 * the boundary between the parts.
 */
const formOf = ({ body, headers }: HttpRequest): Promise<FormData> =>
  new Response(body as Blob, { headers: { 'content-type': headers['content-type']! } }).formData();

const jpegHead = [0xff, 0xd8, 0xff, 0xe0, 0, 0, 0, 0, 0, 0, 0, 0];

/** Without a `size`, photos of different names also differ in size. */
export function testPhoto(
  name: string,
  size = 20 + [...name].reduce((sum, one) => sum + one.charCodeAt(0), 0),
) {
  // Zeros fill the file up to exactly `size`, which must be at least 12. 'a.jpg' gets 20 + 464 =
  // 484 bytes: the head and 472 zeros.
  const blob = new Blob([new Uint8Array(jpegHead), new Uint8Array(size - jpegHead.length)]);
  return { name, size, blob, readBytes: async () => new Uint8Array(await blob.arrayBuffer()) };
}

interface TestRun {
  readonly service?: TestUploadService;
  /** The same one as before: the app was started again on this phone. */
  readonly journal?: TestJournal;
  readonly user?: string;
  readonly makePreview?: MakePreview;
  /** False: the upload page has not been opened yet. */
  readonly isPrepared?: boolean;
}

/** For tests: a queue as it stands when the app has started, over a service that keeps what it is sent. */
export async function testUploads(run: TestRun = {}) {
  const { service = new TestUploadService(), journal = new TestJournal() } = run;
  const { client, phone, tokens } = await testClient(service.answer);
  let user = run.user ?? 'first';
  const signIn = async (name: string) => {
    user = name;
    await tokens.startSession(testTokens(phone, name));
  };
  await signIn(user);
  // Must happen before the queue is created, which gets these same `deps`.
  Object.assign(phone.deps, { journal, random: Math.random });
  const queue = new UploadQueue(new UploadApi(client), {
    phone: phone.deps,
    tokens,
    // Reads the variable at each call, so `signIn` also switches the account of a queue that
    // exists already.
    account: async () => user,
    artworks: new ArtworkApi(client),
    makePreview: run.makePreview ?? (async (file) => file),
  });
  // The limit of 50 drafts is only what the queue is told. The service goes by its own
  // `mostDrafts`, which is unlimited unless a test sets it.
  const config = {
    files: { suffixes: ['.jpg', 'png'], max_bytes: 10_000 },
    drafts: { max_per_user: 50 },
    type_default: '写真',
  };
  if (run.isPrepared !== false) queue.batch.prepare(new UploadConfig(config), testTags, true);
  return { queue, service, journal, phone, tokens, signIn };
}

/** Lets timers and files go on until `test` holds. Needs fake timers. */
export async function until(test: () => boolean): Promise<void> {
  for (let step = 0; !test(); step++) {
    // Gives up after about 40 seconds of fake time, in steps of 20 ms, and shows the source of the
    // condition.
    if (step > 2_000) throw new Error(`It did not come to it: ${test}`);
    await vi.advanceTimersByTimeAsync(20);
    // Gives real work, such as reading blobs, a turn that the fake clock can't give.
    // `setImmediate` itself must not be faked, or this would wait forever.
    await new Promise((resolve) => setImmediate(resolve));
  }
}

/** Adds photos, and waits until the service has stored or refused them. */
export async function addPhotos(queue: UploadQueue, ...names: string[]) {
  const items = queue.addPickedFiles(await queue.keepFiles(names.map((name) => testPhoto(name))));
  // A photo that failed has left 'staging' too, so callers still have to check the stage they
  // expect.
  await until(() => items.every(({ now }) => now.stage !== 'staging'));
  return items;
}
