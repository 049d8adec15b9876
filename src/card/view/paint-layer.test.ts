/*
 * Checks the CSS that `paintLayer` makes of layers without a picture, above all that odd or
 * hostile values are replaced and not copied.
 */
import { expect, test } from 'vitest';
import { paintLayer } from './paint-layer.ts';

/**
 * Stands where a colour or an angle belongs. It must not turn up in any result, as a browser would
 * load it.
 */
const elsewhere = 'url(https://elsewhere.test/a.png)';
/**
 * One position is a number and the other a text, as both occur in a layer; '100' means the far
 * end.
 */
const [black, white] = [
  { color: '#000000', pos: 0 },
  { color: '#FFFFFF', pos: '100' },
];

// Stops at -20 and 150 are pulled in to 0% and 100%, and an unusable angle becomes 180deg. One
// usable colour is too few for a gradient, so the layer is dropped. A spacing of 1 isn't above 2
// and becomes 16.
test.each([
  ['a plain colour', { type: 'solid', color: '#11223380' }, { background: '#11223380' }],
  ['a colour that loads something', { type: 'solid', color: elsewhere }, { background: '#EEF2FF' }],
  [
    'stops beside the gradient',
    {
      type: 'linear',
      angle: '90',
      stops: [
        { ...black, pos: -20 },
        { ...white, pos: 150 },
      ],
    },
    { background: 'linear-gradient(90deg, #000000 0%, #FFFFFF 100%)' },
  ],
  [
    'an angle that loads something',
    { type: 'linear', angle: elsewhere, stops: [black, white] },
    { background: 'linear-gradient(180deg, #000000 0%, #FFFFFF 100%)' },
  ],
  ['a gradient with one usable colour', { type: 'linear', stops: [black, { color: elsewhere }] }, undefined],
  [
    'dots too close to each other',
    { type: 'dots', spacing: 1 },
    expect.objectContaining({ backgroundSize: '16px 16px' }),
  ],
  ['a kind that is unknown', { type: 'Image', url: elsewhere }, undefined],
])('%s', (_name, layer, expected) => {
  expect(paintLayer(layer)).toEqual(expected);
});
