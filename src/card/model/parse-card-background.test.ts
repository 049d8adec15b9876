/*
 * Checks which layers come out of a CSS background, with small builders for the expected ones.
 * Pieces that can't be read must vanish without an error, so many rows expect an empty list.
 */
import { expect, test } from 'vitest';
import { parseCardBackground } from './parse-card-background.ts';

const solid = (color: string) => ({ type: 'solid', color });
const linear = (angle: number, ...stops: [color: string, pos: number][]) => ({
  type: 'linear',
  angle,
  stops: stops.map(([color, pos]) => ({ color, pos })),
});
const dots = (spacing: number) => ({ type: 'dots', color: '#D8CFC0', radius: 1.2, spacing });

// Alpha becomes two hex digits: 0.5 * 255 is 127.5, written as 80, and values beyond the range end
// at FF. Stops without a position are spread evenly, so the middle one of three lies at 50. Two
// stops of the same colour, whatever their case, make a solid layer, and dots without a size are
// 16 apart.
test.each([
  ['#f6f1e7 fixed', [solid('#F6F1E7')]],
  ['#F6F1, #F6F1E7CC, url(paper.png), red, ,', []],
  ['rgba(0, 0, 0, 0.5)', [solid('#00000080')]],
  ['rgba(300,20,5,2)', [solid('#FF1405FF')]],
  ['linear-gradient(135deg, #FFF6E0 0%, #FDE2E4 100%)', [linear(135, ['#FFF6E0', 0], ['#FDE2E4', 100])]],
  [
    'linear-gradient(#AABBCC, #BBCCDD, #CCDDEE)',
    [linear(180, ['#AABBCC', 0], ['#BBCCDD', 50], ['#CCDDEE', 100])],
  ],
  ['linear-gradient(#AABBCC 30%, #BBCCDD)', [linear(180, ['#AABBCC', 30], ['#BBCCDD', 100])]],
  ['linear-gradient(90deg, #abcdef, #ABCDEF 80%)', [solid('#ABCDEF')]],
  [
    'linear-gradient(90deg, rgba(255,255,255,0.6), transparent)',
    [linear(90, ['#FFFFFF99', 0], ['#00000000', 100])],
  ],
  ['linear-gradient(to right, #000000, #FFFFFF)', []],
  ['linear-gradient(90deg, red, #FFFFFF)', []],
  ['linear-gradient(90deg)', []],
  ['linear-gradient(#000000 1.2.3%, #FFFFFF)', []],
  ['linear-gradient (90deg, #000000, #FFFFFF)', []],
  [
    'radial-gradient(#D8CFC0 1.2px, transparent 1.4px) 0 0 / 18px 18px, #F7F3EA',
    [dots(18), solid('#F7F3EA')],
  ],
  ['radial-gradient(#D8CFC0 1.2px, transparent 1.4px)', [dots(16)]],
  ['radial-gradient(circle, #D8CFC0 1px, transparent 1px)', []],
])('%s', (text, layers) => {
  expect(parseCardBackground(text)).toEqual(layers);
});
