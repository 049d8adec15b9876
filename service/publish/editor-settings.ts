/**
 * Holds the fixed choices and limits of the photo editor as plain data. A collage template lists
 * its cells as shares of the whole, so the same template fits any output size. Even layouts are
 * computed by grid, row by row: in grid(2, 3) the cell with index 3 is [1/2, 1/3, 1/2, 1/3].
 * Uneven ones are written out by hand.
 */
type Cell = readonly [left: number, top: number, width: number, height: number];

/** Equal cells in columns and rows, in shares of the whole. */
const grid = (columns: number, rows: number): readonly Cell[] =>
  Array.from({ length: columns * rows }, (_, index) => [
    (index % columns) / columns,
    Math.floor(index / columns) / rows,
    1 / columns,
    1 / rows,
  ]);

/**
 * The defaults stand before the spread, so more replaces just what it names: r34_6 becomes a
 * member template and keeps the empty layout. The two stacked templates have no cells and name a
 * layout instead.
 */
const template = (
  code: string,
  name: string,
  ratio: readonly [number, number],
  cells: readonly Cell[],
  more: { readonly layout?: string; readonly member?: boolean } = {},
) => ({ code, name, ratio, cells, layout: '', member: false, ...more });

/** What the editor offers, and its limits. */
export const editorSettings = {
  templates: [
    template('r34_2v', '3:4 上下两张', [3, 4], grid(1, 2)),
    template('r34_2h', '3:4 左右两张', [3, 4], grid(2, 1)),
    template(
      'r34_3',
      '3:4 一大两小',
      [3, 4],
      [
        [0, 0, 1, 0.6],
        [0, 0.6, 0.5, 0.4],
        [0.5, 0.6, 0.5, 0.4],
      ],
    ),
    template('r11_4', '1:1 四宫格', [1, 1], grid(2, 2)),
    template('r11_9', '1:1 九宫格', [1, 1], grid(3, 3)),
    template('r34_6', '3:4 六宫格', [3, 4], grid(2, 3), { member: true }),
    template('long_v', '竖长图', [1, 1], [], { layout: 'stack_v' }),
    template('long_h', '横长图', [1, 1], [], { layout: 'stack_h' }),
  ],
  colors: ['#FFFFFF', '#000000', '#F4F1EA', '#24212A', '#F7D9E3', '#D8E6F7', '#E3F0DF'],
  sizes: [
    { value: 1080, label: '长边 1080' },
    { value: 2160, label: '长边 2160' },
    { value: 0, label: '原尺寸' },
  ],
  spacing_max: 40,
  radius_max: 40,
  slice: { min: 2, max: 9 },
  mask: { undo_max: 50 },
  max_side: 4096,
  max_outputs: 18,
  formats: [
    { value: 'jpeg-80', label: 'JPG 80' },
    { value: 'jpeg-90', label: 'JPG 90' },
    { value: 'jpeg-100', label: 'JPG 100' },
    { value: 'png', label: 'PNG' },
    { value: 'webp', label: 'WebP' },
  ],
  format_default: 'jpeg-90',
};
