/*
 * Fills a journal with three pictures and a deletion as a former run left them, then checks what
 * the queue makes of each. Asking for the pending drafts settles the records: the picture without
 * choices and the one with a draft are offered and taken into the queue, while the one already
 * being stored is followed as a work and gets its late changes. The stored names are spelled out
 * here instead of being taken from the code that reads them, so the test doesn't follow a rename.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { TestJournal } from '../../platform/test-dependencies.ts';
import { UploadConfig } from '../upload-config.ts';
import { TestUploadService, testPhoto, testTags, testUploads, until } from './test-uploads.ts';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));

const place = { placeId: 7, name: '外滩', cityName: '上海', cityCode: 'sh', isPending: false };
const suggestion = { ...place, isNew: false, isOfBatch: true, raw: { place_id: 7 } };
const sent = {
  tagIds: [11, 21],
  isAiArtwork: false,
  watermark: true,
  shootingParamsPublic: true,
  placeId: 7,
  rotationDegrees: 0,
};

/** As the journals on users' phones have them: none of these names may change. */
const storedFields = {
  replacedDraftId: undefined,
  isDraftSaved: false,
  stage: 'failed',
  errorMessage: '请绑定',
  errorCode: 'gate',
  restageOnRetry: false,
  submitRequested: true,
  usingBackupRoute: false,
  tagSuggestion: { automatic: new Map([[1, 12]]), guesses: new Map([[3, 31]]), multi: new Map([[3, [31]]]) },
  handledGuesses: new Set([31]),
  draftEdited: true,
  rootsSetByHand: new Set([1]),
  carriedTags: new Map([[3, [32]]]),
  isAiArtwork: true,
  aiLabelDetected: true,
  aiFlagSetByHand: true,
  watermark: false,
  trainingOptOut: true,
  originalArchive: true,
  shootingParamsPublic: false,
  rotationDegrees: 90,
  pose: { pose_summary: '回眸' },
  poseOnDraft: false,
  place,
  placeAutoSet: true,
  placeSetByHand: true,
  placeSuggestions: [suggestion],
  lightingOnDraft: true,
  sendAttempts: 1,
  sent: [sent],
  imageIds: [],
  reviewPending: false,
  reviewMessage: '',
  idempotencyKey: 'app-1',
};

test('what an earlier version of the app has written down is taken up as it was described', async () => {
  const journal = new TestJournal();
  const service = new TestUploadService();
  const { blob } = testPhoto('a.jpg', 60);
  const lighting = { picture: testPhoto('', 70).blob, fileName: 'lamp.jpg' };
  // At this stage the service isn't asked whether publishing succeeded: the picture is followed at
  // once as the work `i1`, and isn't offered.
  const sending = { ...storedFields, isDraftSaved: true, stage: 'processing', imageIds: ['i1'] };
  // The sizes have to match the blobs: for a record with a `draftId`, a file of another size is
  // dropped as a cut that was never recorded.
  const entries = {
    'item/a': {
      order: 1,
      name: 'a.jpg',
      size: 60,
      tagIds: [21, 12],
      fields: { ...storedFields, draftId: 'd1' },
    },
    'file/a': blob,
    'lighting/a': lighting,
    'item/b': { order: 0, name: 'b.jpg', size: 60, fields: {} },
    'file/b': blob,
    'item/c': { order: 2, name: 'c.jpg', size: 60, tagIds: [21, 11], fields: { ...sending, draftId: 'd3' } },
    'file/c': blob,
    'delete/d4': true,
  };
  for (const [key, value] of Object.entries(entries)) journal.entries.set(`first ${key}`, value);
  const draft = { owner: 'Bearer access-first', name: 'a.jpg', size: 60, fields: {} };
  for (const id of ['d1', 'd4']) service.drafts.set(id, draft);
  service.works.set('i1', { ...draft, form: {}, edits: {} });

  const { queue } = await testUploads({ journal, service });
  queue.batch.prepare(new UploadConfig({ watermark_default: false }), testTags, true);
  const { uploads } = await queue.left.pendingDrafts(await queue.left.listDrafts());
  // Sorted by `order`, 0 before 1, although the journal lists `a` first.
  const [b, a, ...others] = queue.addFromDrafts(uploads);
  expect(others).toEqual([]);
  expect(b!.now.source).toMatchObject({ name: 'b.jpg', size: 60, isKept: true });
  // Its record has no choices: it follows the account's settings.
  expect(b!.now.watermark).toBe(false);
  // These four are not restored: `a` failed, but its draft `d1` makes it `ready` again, without
  // the old error.
  const { errorCode, errorMessage, stage, submitRequested, ...described } = storedFields;
  // Not stored in the journal: it always follows the account's settings.
  const trainingOptOut = false;
  expect(a!.now).toMatchObject({
    ...described,
    trainingOptOut,
    lighting,
    poseOnDraft: false,
    draftId: 'd1',
    stage: 'ready',
  });
  expect([...a!.tags.ids.value]).toEqual([21, 12]);
  // The work that was being stored gets the changes made since it was sent.
  await until(() => ![...journal.entries.keys()].includes('first item/c'));
  // The tags are the same in any order, 21 and 11 against 11 and 21, but they go out in one
  // request with the watermark, which changed from true to false. The place is 7 in both, so it
  // isn't sent.
  expect(service.works.get('i1')!.edits).toMatchObject({ tags: [11, 21], watermark: false, public: false });
  // Settling starts this deletion without waiting for it, hence the polling.
  await until(() => !service.drafts.has('d4'));
});
