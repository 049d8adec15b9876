/*
 * Drives a RatioState through the methods that the input fields would call and reads the outcome
 * back from its signals. Most tests compare one list of texts: a text for each light in order,
 * then the total. A new state holds two power lights at distance 1.5, with powers 1 and 4, and
 * many of the expected numbers start from there.
 */
import { expect, test } from 'vitest';
import { evOfPower, formatSignedEv, powerOfEv } from './light-ratio.ts';
import { RatioState } from './ratio-state.ts';

/**
 * The total goes last, so `shown(state)[1]` is the second light and, with two lights, `[2]` is the
 * total.
 */
const shown = (state: RatioState) => {
  const { lights, totalEv } = state.result.value;
  return [...lights.map(({ evDiff, ratioText }) => `${formatSignedEv(evDiff)} ${ratioText}`), totalEv].map(
    (one) => (typeof one === 'number' ? formatSignedEv(one) : one),
  );
};

test('light falls off with the square of the distance', () => {
  const state = new RatioState();
  // The second light gives a quarter of the base, so together they give 1.25 times as much:
  // log2(1.25) is about 0.32, shown as +0.3.
  expect(shown(state)).toEqual(['±0.0 1:1', '−2.0 1:4', '+0.3']);
  state.choosePower(1, 1);
  // A full-width digit counts like a plain one. At 3 instead of 1.5, the same power gives (1.5 /
  // 3)² = 1/4 of the light, which is −2 EV.
  state.typeDistance(1, '３');
  expect(shown(state)[1]).toBe('−2.0 1:4');
  state.chooseMode(1, 'ev');
  state.typeDistance(1, '1.5');
  // 2 to the power of 1.5 is about 2.83, hence 1:2.8.
  state.typeEv(1, '−1.5');
  expect(shown(state)[1]).toBe('−1.5 1:2.8');
  // The ratio begins with the darker light, whichever of the two it is.
  state.typeEv(1, '1');
  expect(shown(state)[1]).toBe('+1.0 1:2');
});

test('changing how a light is described keeps it as bright as the steps allow', () => {
  expect([1, 8, 128].map(evOfPower)).toEqual([0, -3, -7]);
  // EV is rounded to the nearest whole step: −2.4 gives 4 and −2.6 gives 8. Anything brighter than
  // full power, the half at −0.5 and a missing number all end at 1.
  expect([-2.4, -2.6, 1, -0.5, Number.NaN].map(powerOfEv)).toEqual([4, 8, 1, 1, 1]);
  const state = new RatioState();
  state.choosePower(1, 8);
  state.chooseMode(1, 'ev');
  expect([state.lights.value[1]!.evText, shown(state)[1]]).toEqual(['-3', '−3.0 1:8']);
});

test('the light of the room counts beside the base light', () => {
  const state = new RatioState();
  // The ambient light adds a quarter, like the second light: log2(1 + 1/4 + 1/4) is about 0.58,
  // shown as +0.6.
  state.typeAmbient('−2');
  expect(state.result.value.ambient).toEqual({ ev: -2, ratioText: '1:4' });
  expect(shown(state)[2]).toBe('+0.6');
  // Text that isn't a number leaves the input incomplete, while a blank field just means no
  // ambient light.
  for (const [text, isIncomplete] of [
    ['暗', true],
    [' ', false],
  ] as const) {
    state.typeAmbient(text);
    expect([state.result.value.ambient, state.isIncomplete.value]).toEqual([undefined, isIncomplete]);
  }
});

test('a lock tells what has changed since, until there are other lights or another base', () => {
  const state = new RatioState();
  const changes = () => state.changes.value?.lights.map(formatSignedEv);
  state.toggleLock();
  state.typeDistance(1, '3');
  expect(changes()).toEqual(['±0.0', '−2.0']);
  // The order matters: the added light is what allows the deletion at the end, as two lights can't
  // become fewer. Each round locks again, so that the next one has a lock to lose.
  for (const end of [() => state.addLight(), () => state.chooseBase(1), () => state.deleteLight(0)]) {
    end();
    expect(changes()).toBe(undefined);
    state.toggleLock();
  }
});

test('two to four lights, and the base stays the same one while it is there', () => {
  const state = new RatioState();
  for (let more = 0; more < 3; more++) state.addLight();
  expect([state.lights.value.length, state.canAdd.value]).toEqual([4, false]);
  state.chooseBase(2);
  const base = state.lights.value[2]!.id;
  state.deleteLight(0);
  expect(state.lights.value[state.baseIndex.value]!.id).toBe(base);
  // The base has moved from index 2 to 1, so this deletes the base itself and index 0 takes over.
  // The deletion after it is refused, as only two lights are left.
  state.deleteLight(1);
  state.deleteLight(0);
  expect([state.baseIndex.value, state.lights.value.length]).toEqual([0, 2]);
});

test('a light that lacks a number counts for nothing, and without the base there is no comparing', () => {
  const state = new RatioState();
  state.typeDistance(1, '');
  expect([shown(state), state.isIncomplete.value]).toEqual([['±0.0 1:1', '— ', '±0.0'], true]);
  state.addLight();
  // Adding a light writes all texts anew from their numbers, so the empty field now shows a dash.
  expect(state.lights.value[1]!.distanceText).toBe('—');
  state.typeAmbient('0');
  // A distance of 0 is no usable number. As this light is the base, even the complete ones lose
  // their comparison.
  state.typeDistance(0, '0');
  expect(shown(state)).toEqual(['— ', '— ', '— ', '—']);
  expect(state.result.value.ambient).toBe(undefined);
});
