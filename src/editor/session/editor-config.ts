/*
 * Turns the service's untyped editor settings into an `EditorConfig` that can be used without
 * further checks for missing fields. Small readers replace or drop what can't be used, and
 * `readEditorConfig` puts their results together. Its lists of templates, colours, sizes and
 * formats are never empty, which `CollageDraft` and `chosenFormat` rely on when they take the
 * first entry.
 */
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonDoubleOrNull,
  textOrEmpty,
} from '../../values/json.ts';

/** In shares of the canvas. */
export type TemplateCell = readonly [left: number, top: number, width: number, height: number];

export interface CollageTemplate {
  /**
   * Templates are looked up by this, and the first match wins. It is also part of the key that
   * decides whether a collage arrangement is still valid.
   */
  readonly code: string;
  readonly name: string;
  readonly ratio: readonly [width: number, height: number];
  /**
   * Pictures fill the cells in this order by default. For a stack the number of pictures counts
   * instead, so the list may be empty.
   */
  readonly cells: readonly TemplateCell[];
  /** "stack_v" and "stack_h" put the pictures in a row instead of into cells. */
  readonly layout: string;
  /** Labelled as a template for members; the app doesn't check this. */
  readonly member: boolean;
}

/** An option for drop-downs and chips. */
export type Choice<Value> = readonly [value: Value, label: string];

/** The service's settings for the editor, with a default for every field. */
export interface EditorConfig {
  readonly templates: readonly CollageTemplate[];
  readonly colors: readonly string[];
  /** The longer side in pixels; 0 keeps the pictures' own size. */
  readonly sizes: readonly Choice<number>[];
  readonly spacingMax: number;
  readonly radiusMax: number;
  readonly sliceMin: number;
  readonly sliceMax: number;
  /**
   * Taken as sent, neither rounded nor kept in a range: `undo_max` may be 2.9 or -3, and its user
   * has to cope with that.
   */
  readonly limits: Readonly<Record<string, number>>;
  readonly maxSide: number;
  readonly maxOutputs: number;
  readonly longNote: string;
  readonly formats: readonly Choice<string>[];
  /**
   * May name a format that isn't offered; `chosenFormat` gives one that is.
   */
  readonly formatDefault: string;
}

/**
 * Merged below the service's limits, and asked again by `editorLimit` for a `limits` object that
 * lacks a key.
 */
const builtInEditorLimits: Readonly<Record<string, number>> = {
  block_min: 6,
  block_max: 80,
  block_default: 24,
  blur_min: 4,
  blur_max: 60,
  blur_default: 20,
  brush_min: 10,
  brush_max: 160,
  brush_default: 48,
  undo_max: 50,
};

/** 0 for an unknown limit. */
export const editorLimit = ({ limits }: Pick<EditorConfig, 'limits'>, key: string): number =>
  limits[key] ?? builtInEditorLimits[key] ?? 0;

/**
 * The cells of the first two fill the canvas without overlap: in 'r34_2v' the second starts at
 * half the height and is half as high.
 */
const builtInCollageTemplates: readonly CollageTemplate[] = [
  {
    code: 'r34_2v',
    name: '3:4 上下两张',
    ratio: [3, 4],
    cells: [
      [0, 0, 1, 0.5],
      [0, 0.5, 1, 0.5],
    ],
    layout: '',
    member: false,
  },
  {
    code: 'r11_4',
    name: '1:1 四宫格',
    ratio: [1, 1],
    cells: [
      [0, 0, 0.5, 0.5],
      [0.5, 0, 0.5, 0.5],
      [0, 0.5, 0.5, 0.5],
      [0.5, 0.5, 0.5, 0.5],
    ],
    layout: '',
    member: false,
  },
  { code: 'long_v', name: '竖长图', ratio: [1, 1], cells: [], layout: 'stack_v', member: false },
];

const defaultSizes: readonly Choice<number>[] = [
  [1080, '长边 1080'],
  [2160, '长边 2160'],
  [0, '原尺寸'],
];

/**
 * The order matters: if the default format isn't offered, `chosenFormat` takes the first entry,
 * here 'jpeg-80'.
 */
export const defaultFormats: readonly Choice<string>[] = [
  ['jpeg-80', 'JPG 80'],
  ['jpeg-90', 'JPG 90'],
  ['jpeg-100', 'JPG 100'],
  ['png', 'PNG'],
  ['webp', 'WebP'],
];

const maxTemplates = 24;
const maxColors = 18;
/** The largest texture that phones can draw. */
const largestSide = 4096;

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const orDefault = <Item>(list: readonly Item[], fallback: readonly Item[]) => (list.length ? list : fallback);

/** A positive number, or a text with one. */
function positiveOr(value: unknown, fallback: number): number {
  // What can't be read becomes 0, so it ends at the fallback together with zero and negative
  // numbers.
  const number = jsonDoubleOrNull(value) ?? 0;
  return number > 0 ? number : fallback;
}

/**
 * The second fallback is for numbers below 1: 0.4 is positive, but is cut to 0.
 */
const wholeOr = (value: unknown, fallback: number): number =>
  Math.trunc(positiveOr(value, fallback)) || fallback;

/** The "edit" part of the publishing assistant's configuration. */
export function readEditorConfig(value: unknown): EditorConfig {
  const edit = asJsonMap(value);
  const slice = asJsonMap(edit.slice);
  // Read first, as the maximum may not be below it: a minimum of 12 without a maximum gives 12 to
  // 12, not 12 to 9.
  const sliceMin = wholeOr(slice.min, 2);
  // Entries that aren't objects are dropped before templates are cut to 24, so they take up no
  // place. Sizes are the exception to the positive numbers: an unreadable one becomes 0 and keeps
  // the pictures' own size. Texts fall back only when they are missing, so an empty `long_note`
  // stays empty.
  return {
    templates: orDefault(
      asJsonMapList(edit.templates).slice(0, maxTemplates).map(readCollageTemplate),
      builtInCollageTemplates,
    ),
    colors: orDefault(listOf(edit.colors).slice(0, maxColors).map(textOrEmpty), ['#FFFFFF', '#000000']),
    sizes: orDefault(
      asJsonMapList(edit.sizes).map(({ value, label }) => [
        Math.trunc(jsonDoubleOrNull(value) ?? 0),
        textOrEmpty(label),
      ]),
      defaultSizes,
    ),
    spacingMax: positiveOr(edit.spacing_max, 40),
    radiusMax: positiveOr(edit.radius_max, 40),
    sliceMin,
    sliceMax: Math.max(sliceMin, wholeOr(slice.max, 9)),
    limits: {
      ...builtInEditorLimits,
      ...Object.fromEntries(
        Object.entries(asJsonMap(edit.mask)).filter(
          (entry): entry is [string, number] => typeof entry[1] === 'number',
        ),
      ),
    },
    maxSide: Math.min(largestSide, wholeOr(edit.max_side, largestSide)),
    maxOutputs: wholeOr(edit.max_outputs, 18),
    longNote: textOrEmpty(edit.long_note ?? '横 / 竖长图的尺寸按短边算，太长时自动缩小。'),
    formats: orDefault(
      asJsonMapList(edit.formats).map(({ value, label }) => [textOrEmpty(value), textOrEmpty(label)]),
      defaultFormats,
    ),
    formatDefault: textOrEmpty(edit.format_default ?? 'jpeg-90'),
  };
}

function readCollageTemplate(template: JsonObject): CollageTemplate {
  const ratio = listOf(template.ratio);
  // Both numbers or neither: a list of any other length leaves the two undefined, which gives 1:1.
  const [width, height] = ratio.length === 2 ? ratio : [];
  // A cell without exactly four shares is dropped, which moves the later ones up. A single
  // unreadable share becomes 0 instead.
  return {
    code: textOrEmpty(template.code),
    name: textOrEmpty(template.name),
    ratio: [positiveOr(width, 1), positiveOr(height, 1)],
    cells: listOf(template.cells)
      .filter((cell): cell is unknown[] => Array.isArray(cell) && cell.length === 4)
      .map((cell) => cell.map((share) => jsonDoubleOrNull(share) ?? 0) as unknown as TemplateCell),
    layout: textOrEmpty(template.layout),
    member: template.member === true,
  };
}

/** The service's default format, if it is among the offered ones. */
export const chosenFormat = ({ formats, formatDefault }: EditorConfig): string =>
  (formats.find(([value]) => value === formatDefault) ?? formats[0]!)[0];
