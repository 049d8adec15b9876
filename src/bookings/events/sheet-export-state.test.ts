/*
 * Checks the state behind the schedule text with replies that the test releases by hand: which
 * texts may appear after a change of mode or day, and which day is chosen at the start.
 */
import { expect, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { readLedgerEvent } from '../common/ledger-event.ts';
import { EventsApi } from './events-api.ts';
import { BookingSheetExportState } from './sheet-export-state.ts';

const event = readLedgerEvent({ event_id: 4, dates: ['2026-05-02', '2026-05-03'] });

test('a text with names never shows after names were switched off', async () => {
  // Holds the resolver of each request under its `mode`, so the test decides when each one is
  // answered.
  const answers = new Map<string, (answer: TestAnswer) => void>();
  const { app } = await testApp(({ url }) => {
    const answer = deferred<TestAnswer>();
    answers.set(url.searchParams.get('mode')!, answer.resolve);
    return answer.promise;
  });
  const sheet = new BookingSheetExportState(new EventsApi(app.api), event, 'all');
  sheet.setMode('cn');
  const first = sheet.generateText();
  // The request must have reached the stub before the mode changes, or there would be no late
  // reply to test.
  await vi.waitFor(() => expect(answers.has('cn')).toBe(true));
  sheet.setMode('busy');
  answers.get('cn')!({ json: { ok: true, text: '09:30 小白' } });
  await first;
  // The dropped reply leaves no text, no busy mark and no error message.
  expect([sheet.text.value, sheet.busy.value, sheet.errorText.value]).toEqual([undefined, false, '']);

  const second = sheet.generateText();
  await vi.waitFor(() => expect(answers.has('busy')).toBe(true));
  answers.get('busy')!({ json: { ok: true, text: '09:30 已约' } });
  await second;
  expect(sheet.text.value).toBe('09:30 已约');
  sheet.setDay('2026-05-03');
  expect(sheet.text.value).toBeUndefined();
});

test('the sheet opens on the chosen day of the event, else on its first', async () => {
  const { app } = await testApp();
  const dayFor = (chosen: string, dates = event.dates) =>
    new BookingSheetExportState(new EventsApi(app.api), { ...event, dates }, chosen).day.value;
  // A listed day is kept, an unknown one falls back to the first date, and an event without dates
  // gives an empty string.
  expect([dayFor('2026-05-03'), dayFor('none'), dayFor('all', [])]).toEqual(['2026-05-03', '2026-05-02', '']);
});
