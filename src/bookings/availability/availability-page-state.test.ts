/*
 * Runs the availability page state against a scripted service and checks picking days, filling the
 * form, saving marks and the settings for full days. openAvailability loads a page from a reply
 * that a test can replace later, which plays the part of a change made on another phone. Messages
 * land in a shared array and the question about dropping input is answered with yes, so the tests
 * need no interface.
 */
import { expect, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { AvailabilityPageState } from './availability-page-state.ts';

/**
 * Vitest moves vi.mock calls above the imports, so the array that the mock's factory uses has to
 * be hoisted as well.
 */
const said = vi.hoisted((): string[] => []);
vi.mock('../../ui/layers/messages.tsx', () => ({
  showSnackMessage: (text: string) => void (text && said.push(text)),
}));

// Agrees at once, but through a promise: whatever follows the question happens after the tap has
// returned, and tests have to wait for it.
vi.mock('../../ui/layers/dialogs.tsx', () => ({ confirmDropInput: async () => true }));

/**
 * The only marked day at first. Its state, city and note differ from those of an unmarked day, so
 * a test can see where the form's values came from.
 */
const days = [{ day: '2026-05-08', state: 2, manual: true, city: '杭州', slot_note: '上午' }];
const reply = {
  range: { start: '2026-05-03', end: '2026-05-20' },
  days,
  settings: { auto: true, full_at: 4 },
};

/**
 * The changes replace whole top-level fields of the reply: a new range or limits object is not
 * merged with the old one.
 */
async function openAvailability(changes: JsonObject = {}) {
  said.length = 0;
  // Read anew at each request, so assigning reply or answerSave later alters the next answer
  // without opening another page.
  const service = {
    reply: { ok: true, ...reply, ...changes },
    answerSave: undefined as TestAnswer | undefined,
  };
  const { app, phone } = await testApp(({ method }) =>
    method === 'GET' ? { json: service.reply } : (service.answerSave ?? { json: { ok: true } }),
  );
  const page = new AvailabilityPageState(app);
  await page.load();
  // The bodies of the saves, in the order sent; loads are GET requests and are left out.
  const sent = () => phone.requests.filter(({ method }) => method === 'PUT').map(({ json }) => json);
  return { page, service, sent };
}

const day = (number: number) => `2026-05-${String(number).padStart(2, '0')}`;
/**
 * Turns '2026-05-08' into 8 and sorts by number, so the order of tapping plays no part in the
 * comparisons.
 */
const picked = ({ selection }: AvailabilityPageState) =>
  [...selection.days.value].map((one) => Number(one.slice(8))).sort((a, b) => a - b);

// The window ends on the 20th, so a stretch from 19 to 25 keeps only 19 and 20.
test.each([
  ['forwards', 5, 7, [5, 6, 7]],
  ['backwards', 7, 5, [5, 6, 7]],
  ['up to the end of the window', 19, 25, [19, 20]],
  ['on the same day: it is taken back', 5, 5, []],
])('a long press and a tap pick a stretch %s', async (_, from, to, expected) => {
  const { page } = await openAvailability();
  page.selection.longPressDay(day(from));
  page.tapDay(day(to));
  expect(picked(page)).toEqual(expected);
  // A further tap adds just the 10th: the long press has been used up and starts no second
  // stretch.
  page.tapDay(day(10));
  expect(picked(page)).toEqual([...expected, 10].sort((a, b) => a - b));
});

test('a single day brings what is said of it into the form', async () => {
  const { page } = await openAvailability();
  const { selection } = page;
  page.tapDay(day(8));
  expect([selection.state.value, selection.city.value, selection.note.value]).toEqual([2, '杭州', '上午']);
  page.tapDay(day(8));
  selection.city.value = '上海';
  // The 9th has no mark, so the city typed while nothing was picked is kept.
  page.tapDay(day(9));
  expect(selection.city.value).toBe('上海');
});

test('what was changed for a day stays when it is tapped off and on, and is asked about by another day', async () => {
  const { page } = await openAvailability({
    days: [...days, { ...days[0]!, day: day(9), slot_note: '晚上' }],
  });
  const { note } = page.selection;
  page.tapDay(day(8));
  note.value = '下午';
  for (const tapped of [8, 8]) page.tapDay(day(tapped));
  expect(note.value).toBe('下午');
  // Taking out the 8th leaves its changed note in the form, so picking the 9th asks first. The
  // note is therefore unchanged right after the tap and turns into that of the 9th once the answer
  // is in.
  for (const tapped of [8, 9]) page.tapDay(day(tapped));
  expect(note.value).toBe('下午');
  await vi.waitFor(() => expect(note.value).toBe('晚上'));
});

test('what was given up on the way back is not said of the next day', async () => {
  const { page } = await openAvailability();
  const { selection } = page;
  page.tapDay(day(10));
  selection.pickState(3);
  selection.note.value = '下午';
  selection.answerBack();
  // Giving up the picked days waits for the same question, hence the poll.
  await expect.poll(() => picked(page)).toEqual([]);
  page.tapDay(day(11));
  expect([selection.state.value, selection.note.value]).toEqual([1, '']);
});

test('picked days are marked together, in order; days picked meanwhile wait', async () => {
  const { page, sent, service } = await openAvailability();
  const { selection } = page;
  page.tapDay(day(9));
  page.tapDay(day(6));
  selection.city.value = ' 杭州 ';
  // Holds the first save open, so that the second call and the tap on the 12th fall into the time
  // it runs.
  const answer = deferred<TestAnswer>();
  service.answerSave = answer.promise as unknown as TestAnswer;
  const applying = selection.applyToSelection();
  await selection.applyToSelection();
  page.tapDay(day(12));
  answer.resolve({ json: { ok: true } });
  await applying;
  const mark = { days: [day(6), day(9)], state: 1, city: '杭州', slot_note: '', today: '2026-05-01' };
  // One request shows that the second call sent nothing. The days go out sorted though the 9th was
  // tapped first, the city is trimmed, and the 12th stays picked because it was not part of that
  // save.
  expect([sent(), picked(page), said]).toEqual([[mark], [12], ['已设为“可约”']]);

  service.answerSave = undefined;
  selection.pickState(0);
  await selection.applyToSelection();
  // State 0 deletes the mark, so the city is expected to be empty.
  expect(sent()[1]).toEqual({ ...mark, days: [day(12)], state: 0, city: '' });
});

test('one day keeps what the other phone has said of it since; several take what the form says', async () => {
  const { page, sent, service } = await openAvailability();
  const { selection } = page;
  const mark = { day: day(8), state: 3, manual: true, city: '杭州', slot_note: '上午' };
  page.tapDay(day(8));
  selection.note.value = '下午';
  // The other phone has moved the 8th from state 2 to 3. The user touched only the note, so the
  // save must carry the new state together with the typed note.
  service.reply = { ...service.reply, days: [mark, { ...mark, day: day(9) }] };
  await selection.applyToSelection();
  expect(sent()[0]).toMatchObject({ days: [day(8)], state: 3, city: '杭州', slot_note: '下午' });
  expect(said).toEqual(['已设为“已满”']);

  // The form still has the values of the day before, and they are meant for this day too.
  page.tapDay(day(9));
  await selection.applyToSelection();
  expect(sent()[1]).toMatchObject({ days: [day(9)], state: 2, slot_note: '下午' });

  page.tapDay(day(8));
  page.tapDay(day(9));
  selection.pickState(1);
  await selection.applyToSelection();
  // With two days picked there is no single mark to keep to, so both get the picked state.
  expect(sent()[2]).toMatchObject({ days: [day(8), day(9)], state: 1 });
});

test('a picked day shows what another phone says of it now, around what is being typed', async () => {
  const { page, service } = await openAvailability();
  const { selection } = page;
  page.tapDay(day(8));
  selection.note.value = '下午 ';
  service.reply = { ...service.reply, days: [{ ...days[0]!, state: 3, slot_note: '晚上' }] };
  await page.load();
  // State comes from the new reply; the typed note survives, even with its trailing space.
  expect([selection.state.value, selection.city.value, selection.note.value]).toEqual([3, '杭州', '下午 ']);
});

// After a refusal the days remain picked and busy is off, so the user can correct the text and try
// again.
test('a refused mark says why and keeps the days', async () => {
  const { page, service } = await openAvailability();
  page.tapDay(day(9));
  service.answerSave = { status: 400, json: { ok: false, message: '备注太长。' } };
  await page.selection.applyToSelection();
  expect([page.selection.errorText.value, picked(page), page.selection.busy.value]).toEqual([
    '备注太长。',
    [9],
    false,
  ]);
});

test('the number that makes a day full is checked, and typing it outlives a load', async () => {
  const { page, sent } = await openAvailability({ limits: { full_at_max: 20 } });
  expect(page.fullAt.value).toBe('4');
  // Empty, below 1, above the limit of 20, not a digit, not whole: each gets the same message,
  // built from the service's limit.
  for (const typed of ['', '0', '21', '七', '2.5']) {
    page.fullAt.value = typed;
    expect(page.saveFullAt()).toBe('请填 1–20 的整数');
  }
  page.fullAt.value = ' 7 ';
  await page.load();
  // The typed text differs from the loaded '4', so the load leaves it alone; the spaces go only
  // when it is parsed for saving.
  expect([page.fullAt.value, page.saveFullAt()]).toEqual([' 7 ', undefined]);
  await vi.waitFor(() => expect(sent()).toEqual([{ full_at: 7, today: '2026-05-01' }]));
  // The first save has to end before the second begins.
  await vi.waitFor(() => expect(page.busy.value).toBe(false));
  // The limit itself is still allowed.
  page.fullAt.value = '20';
  expect(page.saveFullAt()).toBeUndefined();
  await vi.waitFor(() => expect(sent()[1]).toMatchObject({ full_at: 20 }));
});

test('without an end the window reaches half a year', async () => {
  const { page } = await openAvailability({ range: {} });
  // An empty range starts today, and 179 days after 1 May is 27 October.
  expect(page.range.value).toEqual({ start: '2026-05-01', end: '2026-10-27' });
});
