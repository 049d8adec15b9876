/** A group's bounds as line numbers of the grid: `right` and `bottom` are the lines after its last cells. */
export interface GridRectangle {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

type Cell = readonly [column: number, row: number];

/** The cells of a grid, each in a group of its own until it is joined with another one. */
export class GridGroups {
  readonly #columns: number;
  /** The group of each cell, row by row. A group's number is the index of one of its cells. */
  #groups: readonly number[];

  constructor(columns: number, rows: number) {
    this.#columns = columns;
    this.#groups = Array.from({ length: columns * rows }, (_, index) => index);
  }

  join(one: Cell, other: Cell): void {
    const [kept, gone] = [one, other].map(([column, row]) => this.#groups[column + row * this.#columns]!);
    this.#groups = this.#groups.map((group) => (group === gone ? kept! : group));
  }

  /** In reading order. Empty when any group isn't a rectangle. */
  get rectangles(): readonly GridRectangle[] {
    const cells = this.#groups.map((group, index) => ({
      group,
      column: index % this.#columns,
      row: Math.trunc(index / this.#columns),
    }));
    const rectangles = [...new Set(this.#groups)].map((name) => {
      const members = cells.filter(({ group }) => group === name);
      const [columns, rows] = [members.map(({ column }) => column), members.map(({ row }) => row)];
      const [left, right] = [Math.min(...columns), Math.max(...columns) + 1];
      const [top, bottom] = [Math.min(...rows), Math.max(...rows) + 1];
      return { left, top, right, bottom, isWhole: members.length === (right - left) * (bottom - top) };
    });
    if (!rectangles.every(({ isWhole }) => isWhole)) return [];
    return rectangles.sort((one, other) => one.top - other.top || one.left - other.left);
  }
}
