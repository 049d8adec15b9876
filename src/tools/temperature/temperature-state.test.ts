/*
 * Checks the temperature state through its public calls, together with the gel table and the light
 * colours it builds on. Most expected numbers follow from 1,000,000 / kelvin plus the shifts of
 * the gels.
 */
import { expect, test } from 'vitest';
import { hexColorText } from '../../images/pixels/rgb.ts';
import { gelById } from './gels.ts';
import { kelvinToRgb } from './light-colour.ts';
import { TemperatureState } from './temperature-state.ts';

function lit(kelvin: number, ...gels: string[]) {
  const state = new TemperatureState();
  state.setKelvin(kelvin);
  for (const id of gels) state.addGel(gelById.get(id)!);
  return state;
}

const texts = (state: TemperatureState) => [state.kelvinText.value, state.miredText.value];

test('lights have the colours that people know', () => {
  // At 6600 K red and blue are both at 255, hence the pure white; at 1500 K blue is 0.
  const kelvins = [1500, 2700, 3200, 5600, 6500, 6600, 12_000];
  expect(kelvins.map((kelvin) => hexColorText(kelvinToRgb(kelvin)))).toEqual([
    ...['#FF6C00', '#FFA757', '#FFB87B', '#FFEFE1', '#FFFEFA', '#FFFFFF', '#BFD3FF'],
  ]);
});

test('gels add up in mired, and the result is coloured as the light would be', () => {
  // One of the two shifts is 0, so || picks the other. The order is that of the table: family by
  // family, weakest first.
  expect([...gelById.values()].map((gel) => gel.miredShift || gel.ccShift)).toEqual([
    ...[20, 40, 80, 159, -16, -33, -66, -131, 3.75, 7.5, 15, 30, -3.75, -7.5, -15, -30],
  ]);
  const warm = lit(5600, 'cto-full').result.value;
  expect([warm.shift, warm.resultMired.toFixed(1), warm.resultKelvin.toFixed()]).toEqual([
    ...[159, '337.6', '2962'],
  ]);
  // 178.6 − 131 leaves 47.6 mired, or 21021 K. Its swatch is limited to 12000 K, the same colour
  // as for the impossible light below.
  const cold = lit(5600, 'ctb-full');
  expect([cold.result.value.resultKelvin.toFixed(), cold.result.value.inRange]).toEqual(['21021', false]);
  // An impossibly blue light is shown as blue, not in the orange of an unknown one.
  const beyond = lit(5600, 'ctb-full', 'ctb-full');
  expect([cold, beyond].map((state) => hexColorText(state.resultColour.value))).toEqual([
    ...['#BFD3FF', '#BFD3FF'],
  ]);
  const green = lit(5600, 'plusgreen-1/8', 'plusgreen-1/8');
  expect([green.result.value.cc, green.result.value.shift]).toEqual([7.5, 0]);
  // The tint weakens red and blue, then all channels are scaled until the brightest, here green,
  // is 255.
  const [red, strongest] = green.resultColour.value;
  expect([strongest, red < 255]).toEqual([255, true]);
});

test('the other field follows what is typed, and text that is no temperature changes nothing', () => {
  const state = new TemperatureState();
  expect(texts(state)).toEqual(['5600', '178.6']);
  state.typeMired('２００');
  expect(texts(state)).toEqual(['5000', '２００']);
  // The typed text stays, but neither the temperature nor the mired field moves.
  for (const text of ['', '0', '−5', '暖']) {
    state.typeKelvin(text);
    expect([state.kelvin.value, ...texts(state)]).toEqual([5000, text, '２００']);
  }
  // A valid number outside the range is still taken; only the slider stops at its end.
  state.typeKelvin('1000');
  expect([state.isInRange.value, state.sliderKelvin.value, state.miredText.value]).toEqual([
    ...[false, 1500, '1000'],
  ]);
});

test('a gel is there up to nine times, and goes piece by piece', () => {
  // The tenth piece has no effect, and the gel added first keeps its place.
  const state = lit(5600, 'ctb-1/2', ...Array.from({ length: 10 }, () => 'cto-full'));
  expect(state.gels.value).toEqual([
    { id: 'ctb-1/2', count: 1 },
    { id: 'cto-full', count: 9 },
  ]);
  state.removeGel('cto-full');
  state.removeGel('ctb-1/2');
  expect(state.gels.value).toEqual([{ id: 'cto-full', count: 8 }]);
});
