/*
 * Plays 150 random walks in which three photos are edited, cut, removed and sent while replies get
 * lost and the app restarts. `Uploading` acts as the user and notes in `wishes` what should become
 * of each photo. `walk` then mends the line, lets everything finish and returns what the service
 * holds, to be compared with the wishes. All chance in a walk comes from one `dice(start)`, so the
 * number in a failure message tells which walk to repeat.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { dice } from '../../test-dice.ts';
import { TestUploadService, type Trouble, testPhoto, testUploads } from './test-uploads.ts';
import { isOpenItem, type UploadQueueItem } from './upload-item.ts';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

const refusals = [429, 500, 400].map((status) => ({ status, json: { ok: false, message: '不行' } }));

/** Every third request gets no reply or a refusal, the small questions beside an upload too. */
const badLine =
  (roll: () => number) =>
  (what: string): Trouble => {
    // Below 0.1 the request is cut, below 0.25 late or lost, below 0.33 refused. A fate of 0.2 for
    // a file upload takes a second roll: 0.5 makes it late, 0.7 lost.
    const fate = roll();
    if (fate < 0.1) return 'cut';
    // The service needs a while for files: it may still store one when the line has broken.
    if (fate < 0.25) return /^POST .*upload(-drafts)?$/.test(what) && roll() < 0.6 ? 'late' : 'lost';
    return fate < 0.33 ? refusals[Math.floor(roll() * refusals.length)] : undefined;
  };

/**
 * Goes in steps of two seconds, so `pass(1)` also moves the clock by two. `setImmediate` isn't
 * faked; its real turns let replies and what follows from them settle between the steps.
 */
async function pass(seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second += 2) {
    await vi.advanceTimersByTimeAsync(2_000);
    for (let turn = 0; turn < 4; turn++) await new Promise((resolve) => setImmediate(resolve));
  }
}

/** What the user has chosen last for a photo. */
interface Wish {
  readonly file: string;
  readonly isAi: boolean;
  readonly isRemoved?: boolean;
  /** It was removed while nobody knew whether it was published. */
  readonly isUnclear?: boolean;
}

/** Somebody uploads three photos, in an app that is closed and opened now and then. */
class Uploading {
  readonly service = new TestUploadService();
  readonly wishes = new Map<string, Wish>();
  #run: Awaited<ReturnType<typeof testUploads>> | undefined;

  get queue() {
    return this.#run!.queue;
  }

  /** The app starts, and the user goes on with what it offers. */
  async start(): Promise<number> {
    const former = this.#run;
    if (former) {
      // The closed app must hear nothing more, so its requests stay unanswered from here on,
      // before it is disposed of. Only the service and the journal pass to the next app.
      former.phone.service = () => new Promise(() => {});
      former.journal.forgetWindow();
      former.queue.dispose();
    }
    this.#run = await testUploads({ service: this.service, journal: former?.journal });
    await this.queue.followFormerUploads();
    return this.takeUp();
  }

  /**
   * Gives the number of uploads taken up from drafts. When the list can't be fetched, that is
   * none, and a later call may find them.
   */
  async takeUp(): Promise<number> {
    const { left } = this.queue;
    const listed = await left.listDrafts().catch(() => undefined);
    const { uploads } = listed ? await left.pendingDrafts(listed) : { uploads: [] };
    return this.queue.addFromDrafts(uploads).length;
  }

  async addPhotos(): Promise<void> {
    const photos = ['a', 'b', 'c'].map((name) => testPhoto(`${name}.jpg`, 60));
    const items = this.queue.addPickedFiles(await this.queue.keepFiles(photos));
    for (const item of items) this.wish(item, { file: item.now.source.name, isAi: false });
    this.queue.tags.toggleItemTag(items[0]!, 11);
  }

  /**
   * The first letter of the file name is the key. A cut changes "a.jpg" to a name like "a63.png",
   * but the letter stays.
   */
  wish({ now }: UploadQueueItem, change: Partial<Wish>): void {
    const [name] = now.source.name;
    this.wishes.set(name!, { ...this.wishes.get(name!)!, ...change });
  }

  /**
   * The roll picks the action: a quarter switches the AI mark, then 15 % cut, 5 % remove, 35 %
   * send and the last 20 % retry everything. A wish changes only when the queue has accepted the
   * change.
   */
  async act(item: UploadQueueItem, roll: number, size: number): Promise<void> {
    const { queue } = this;
    const { isAiArtwork, sendAttempts, source } = item.now;
    if (roll < 0.25) {
      if (!isOpenItem(item.now)) return;
      this.wish(item, { isAi: !isAiArtwork });
      queue.editItem(item, { isAiArtwork: !isAiArtwork });
    } else if (roll < 0.4) {
      // The size differs in each step, so the name tells which cut was published.
      const file = `${source.name[0]}${size}.png`;
      const isCut = await queue.replaceItemImage(item, testPhoto('', size).blob, file).catch(() => false);
      if (isCut) this.wish(item, { file });
    } else if (roll < 0.45) {
      queue.removeItem(item);
      // The queue may keep the picture, and then the wish stands. After an attempt to send, the
      // photo may already be published.
      if (!queue.batch.holds(item)) this.wish(item, { isRemoved: true, isUnclear: sendAttempts > 0 });
    } else if (roll < 0.8) queue.requestSubmit(item);
    else for (const one of queue.items.value) queue.retryItem(one);
  }
}

async function walk(start: number) {
  const roll = dice(start);
  const uploading = new Uploading();
  const { service, wishes } = uploading;
  await uploading.start();
  // Set after the first start, so that each walk begins with a working app.
  service.trouble = badLine(roll);
  service.isLateDue = () => roll() < 0.2;
  await uploading.addPhotos();
  for (let step = 1; step <= 12; step++) {
    await pass(roll() < 0.5 ? 1 : 20);
    const { value: items } = uploading.queue.items;
    const item = items[Math.floor(roll() * items.length)];
    // Without any picture left, a restart is the one thing to do.
    if (!item || roll() < 0.1) await uploading.start();
    else await uploading.act(item, roll(), 60 + step);
  }
  await pass(1);

  // From here on each request gets through. Files that were still late are stored first, so that
  // the restarted app has to cope with them.
  service.trouble = () => undefined;
  await service.finishLate();
  await uploading.start();
  // Drafts taken up at the end of a round are sent in the next one.
  for (let round = 0; round < 3; round++) {
    uploading.queue.requestSubmitAll();
    await pass(10);
    for (const item of uploading.queue.items.value) uploading.queue.retryItem(item);
    await uploading.takeUp();
  }
  // One more start shows whether anything finished is offered again.
  const offered = await uploading.start();
  await pass(5);

  const works = [...service.works.values()].map(({ name, form, edits }) => {
    // A change made after publishing counts more than the form that was sent.
    const isAi = edits.is_ai_artwork ?? form.is_ai_artwork === '1';
    return `${name} ${isAi}`;
  });
  return { works, wishes, drafts: service.drafts.size, offered };
}

const starts = Array.from({ length: 150 }, (_, start) => start + 1);

test('on a bad line each photo becomes one work with what was chosen last, and is not offered again', async () => {
  for (const start of starts) {
    const { works, wishes, drafts, offered } = await walk(start);
    for (const [photo, { file, isAi, isRemoved, isUnclear }] of wishes) {
      const made = works.filter((work) => work.startsWith(photo));
      const wanted = isRemoved ? [] : [`${file} ${isAi}`];
      // A photo removed while its fate was unclear may exist once or not at all, but two works
      // from it are an error.
      if (!isUnclear || made.length !== 1) expect(made, `start ${start}`).toEqual(wanted);
    }
    expect([drafts, offered], `start ${start}`).toEqual([0, 0]);
  }
});
