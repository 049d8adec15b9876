/*
 * Runs `ScheduleDrafts` against a service held in memory, with phone storage that outlives each
 * start of the app. The tests follow the order that the class needs: load a day, show it as the
 * base for merging, then save changes. They compare what the service holds with what is left on
 * the phone.
 */
import { expect, test } from 'vitest';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { ScheduleApi } from './schedule-api.ts';
import { ScheduleDrafts } from './schedule-drafts.ts';

const date = '2026-05-02';
const slot = (start: string, end: string) => ({ start, end });
const [first, second, third] = [slot('10:00', '10:20'), slot('10:20', '10:40'), slot('10:40', '11:00')];

/** A service with the plan of one day, and a phone whose app may end at any time. */
async function openPhone() {
  // A PUT replaces `plan`, and each answered request returns it as a saved draft. With `isThere`
  // false, each request fails like a lost connection.
  const service = { plan: { slots: [first], choices: { 1: [0] } } as JsonObject, isThere: true };
  const { app, phone } = await testApp(({ method, json }) => {
    if (!service.isThere) return { fault: 'socket' };
    if (method === 'PUT') service.plan = json as JsonObject;
    return { json: { ok: true, draft: { ...service.plan, saved: true } } };
  });
  const closed = new AbortController().signal;
  let starts = 0;
  /** Starts the app anew: the earlier run sends nothing more. */
  const start = async () => {
    // A later start raises `starts` past this number, so the earlier run counts as signed out.
    const mine = ++starts;
    const api = new ScheduleApi(app.api);
    const drafts = new ScheduleDrafts({
      api,
      phone: phone.deps,
      eventId: 9,
      isSignedIn: () => starts === mine,
    });
    return { drafts, day: await drafts.load(date, closed) };
  };
  const left = () => [...phone.storage.values.keys()].filter((key) => key.includes('schedule'));
  return { service, start, left };
}

test('times planned without a network go out after a restart, around what another phone has planned', async () => {
  const { service, start, left } = await openPhone();
  const { drafts, day } = await start();
  drafts.show(day);
  service.isThere = false;
  drafts.saveSoon({ date, slots: [first, second], choices: { 1: [0, 1] } });
  await drafts.flush();
  expect([drafts.state.value, left().length]).toEqual(['failed', 1]);
  // Both phones began with `first` alone. This one added `second`, the other added `third` and
  // guest 2. Merged by time, `third` comes last, so guest 2's pick moves from place 1 to 2.
  service.plan = { slots: [first, third], choices: { 1: [0], 2: [1] } };
  service.isThere = true;
  const { drafts: next, day: kept } = await start();
  expect(kept.slots).toEqual([first, second]);
  await next.flush();
  expect(service.plan).toMatchObject({ slots: [first, second, third], choices: { 1: [0, 1], 2: [2] } });
  // Polls because `flush` does not wait for the stored copy to be deleted.
  await expect.poll(left).toEqual([]);
});

test('slots that overlap wait on the phone until they are put right', async () => {
  const { service, start, left } = await openPhone();
  const { drafts, day } = await start();
  drafts.show(day);
  // The second slot starts at 10:10, before the first ends at 10:20, so the queue holds the draft
  // back.
  const overlapping = [first, slot('10:10', '10:40')];
  drafts.saveSoon({ date, slots: overlapping, choices: { 1: [0] } });
  await drafts.flush();
  const { drafts: next, day: kept } = await start();
  await next.flush();
  // One copy, not two: the restart stores the draft anew and then removes the old copy.
  expect([kept.slots, service.plan.slots, left().length]).toEqual([overlapping, [first], 1]);
  next.saveSoon({ date, slots: [first, second], choices: { 1: [0] } });
  await next.flush();
  expect(service.plan.slots).toEqual([first, second]);
  await expect.poll(left).toEqual([]);
});
