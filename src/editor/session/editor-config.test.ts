/*
 * Feeds missing, malformed and extreme settings to `readEditorConfig` and checks that a usable
 * configuration comes out, including what `editorLimit` and `chosenFormat` find in it.
 */
import { expect, test } from 'vitest';
import { chosenFormat, editorLimit, readEditorConfig } from './editor-config.ts';

test('without a word from the service everything has its default', () => {
  // Values of the wrong type count as missing. In `formats: [1]` the entry is no object and is
  // dropped, which leaves an empty list and so the defaults.
  for (const edit of [undefined, [], { templates: {}, colors: 'red', slice: 3, mask: [], formats: [1] }]) {
    const config = readEditorConfig(edit);
    expect(config.templates.map(({ code }) => code)).toEqual(['r34_2v', 'r11_4', 'long_v']);
    expect(config.colors).toEqual(['#FFFFFF', '#000000']);
    expect(config.sizes.map(([side]) => side)).toEqual([1080, 2160, 0]);
    expect(config).toMatchObject({ spacingMax: 40, radiusMax: 40, sliceMin: 2, sliceMax: 9 });
    expect(config).toMatchObject({ maxSide: 4096, maxOutputs: 18 });
    expect([config.formats.length, chosenFormat(config)]).toEqual([5, 'jpeg-90']);
    expect([editorLimit(config, 'undo_max'), editorLimit(config, 'unheard_of')]).toEqual([50, 0]);
  }
});

// Numbers may come as text, are cut to whole ones where needed (12.7 gives 12), and fall back when
// not positive. A slice maximum of 3 below a minimum of 4 is raised to 4. A size that can't be
// read becomes 0.
test.each([
  [{ max_side: 8000 }, { maxSide: 4096 }],
  [{ max_side: '3000' }, { maxSide: 3000 }],
  [{ max_side: 0 }, { maxSide: 4096 }],
  [
    { max_side: -5, max_outputs: '12.7', spacing_max: 'wide' },
    { maxSide: 4096, maxOutputs: 12, spacingMax: 40 },
  ],
  [{ slice: { min: 0, max: 12 } }, { sliceMin: 2, sliceMax: 12 }],
  [{ slice: { min: 4, max: 3 } }, { sliceMin: 4, sliceMax: 4 }],
  [
    { sizes: [{ value: '2000.6', label: '大' }, { value: 'x' }, 7] },
    {
      sizes: [
        [2000, '大'],
        [0, ''],
      ],
    },
  ],
])('%j', (edit, config) => {
  expect(readEditorConfig(edit)).toMatchObject(config);
});

test('templates, colours and limits of the service, as far as they can be used', () => {
  // One ratio number isn't enough, so 1:1 applies. Only the cell with four shares stays, and 'yes'
  // isn't `true`.
  const template = { code: 'a', ratio: [4], cells: [[0, 0, 1], [0, '0.5', 1, 0.5], 'x'], member: 'yes' };
  const config = readEditorConfig({
    templates: Array.from({ length: 30 }, () => template),
    colors: Array.from({ length: 30 }, () => '#123456'),
    mask: { block_max: '90', undo_max: -3, extra: 7 },
    format_default: 'tiff',
  });
  expect([config.templates.length, config.colors.length]).toEqual([24, 18]);
  expect(config.templates[0]).toMatchObject({ ratio: [1, 1], cells: [[0, 0.5, 1, 0.5]], member: false });
  // The text '90' is ignored, so the built-in 80 stays, while -3 and an unknown key are taken as
  // they are.
  expect(['block_max', 'undo_max', 'extra'].map((key) => editorLimit(config, key))).toEqual([80, -3, 7]);
  expect(chosenFormat(config)).toBe('jpeg-80');
});
