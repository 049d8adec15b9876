/** How a picture lies in its cell. */
export interface CellTransform {
  /** At 1 the picture just covers the cell. */
  readonly zoom: number;
  /** -1 to 1; at 0 the picture's middle is in the middle. */
  readonly panX: number;
  readonly panY: number;
}

/** `margin`, `gap` and `radius` are in units of a layout whose longer side is 1080. */
export interface CollageSettings {
  readonly template: string;
  readonly margin: number;
  readonly gap: number;
  readonly radius: number;
  readonly background: string;
  /** The longer side of the file in pixels; below 1 the pictures' own size. */
  readonly size: number;
  /** For each cell the index of its picture among the chosen ones; -1 leaves it empty. */
  readonly cells: readonly number[];
  readonly transforms: readonly CellTransform[];
}

export const untouched: CellTransform = { zoom: 1, panX: 0, panY: 0 };
