/*
 * Checks how changed focus levels reach a fake service, which keeps one `focus` object and takes
 * over whatever is posted. Fake timers step over the delay before saving.
 */
import { expect, test, vi } from 'vitest';
import { testApp } from '../../../test-app.ts';
import { PublishApi } from '../publish-api.ts';
import { FocusChoice } from './focus-choice.ts';

test('one level leaves those that another phone has set since; a preset sets them all', async () => {
  vi.useFakeTimers();
  let focus: object = { light: 1, place: 1 };
  const { app, phone } = await testApp(({ method, json }) => {
    if (method === 'POST') focus = (json as { focus: object }).focus;
    const presets = [{ code: 'calm', focus: { light: 0, place: 1 } }];
    return { json: { ok: true, aspects: [{ code: 'light' }, { code: 'place' }], presets, focus } };
  });
  const choice = new FocusChoice(new PublishApi(app.api), () => true);
  await choice.load();
  // The choice still holds place 1 from loading. Posting its levels unmerged would turn this 2
  // back into 1.
  focus = { light: 1, place: 2 };
  choice.setLevel('light', 3);
  await vi.advanceTimersByTimeAsync(600);
  expect(focus).toEqual({ light: 3, place: 2 });

  // Equal to the levels of 'calm', so that code is sent along, and place does go from 2 back to 1.
  choice.choose({ light: 0, place: 1 });
  await vi.advanceTimersByTimeAsync(600);
  expect(phone.requests.at(-1)?.json).toEqual({ focus: { light: 0, place: 1 }, focus_preset: 'calm' });
  vi.useRealTimers();
});
