const gap = 8;
const tilesInBlock = 12;
/** In pixels: a grid gets a further column once its pictures would be wider. */
const widestTile = 480;

/** Width by height of a tile: what is unknown or extreme still gives one that can be tapped. */
export const tileRatio = (ratio: number | undefined): number =>
  ratio !== undefined && ratio > 0 ? Math.min(Math.max(ratio, 0.5), 2.2) : 0.75;

/** For a grid of that width, in pixels: `least`, and more in a wide window. */
export const columnsIn = (width: number, least: number): number =>
  Math.max(least, Math.ceil((width + gap) / (widestTile + gap)));

/** Deals the tiles out so that the columns end at about the same height; near-equal ones go to the left. */
export function assignMasonryColumns(ratios: readonly number[], columns: number): number[][] {
  const dealt: number[][] = Array.from({ length: Math.max(1, columns) }, () => []);
  const heights = dealt.map(() => 0);
  // Plain loops, for speed: each further page of a long list deals all of it again.
  for (let index = 0; index < ratios.length; index++) {
    let best = 0;
    for (let column = 1; column < heights.length; column++)
      if (heights[column]! < heights[best]! - 0.01) best = column;
    dealt[best]!.push(index);
    heights[best]! += 1 / ratios[index]!;
  }
  return dealt;
}

export interface TilePlace {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** Some tiles that are drawn or skipped together, with the room they take. */
export interface TileBlock {
  readonly first: number;
  readonly top: number;
  readonly height: number;
  readonly places: readonly TilePlace[];
}

/** Where each tile lies in a grid of that width, in pixels. */
export function placeTiles(ratios: readonly number[], columns: number, width: number): TilePlace[] {
  const dealt = assignMasonryColumns(ratios, columns);
  const columnWidth = (width - gap * (dealt.length - 1)) / dealt.length;
  const places: TilePlace[] = [];
  for (const [column, indexes] of dealt.entries()) {
    let top = 0;
    for (const index of indexes) {
      const height = columnWidth / ratios[index]!;
      places[index] = { left: column * (columnWidth + gap), top, width: columnWidth, height };
      top += height + gap;
    }
  }
  return places;
}

/** A block reaches from its highest tile to its lowest: columns end unevenly, so neighbours overlap. */
export function blocksOf(places: readonly TilePlace[]): TileBlock[] {
  const blocks: TileBlock[] = [];
  for (let first = 0; first < places.length; first += tilesInBlock) {
    const tiles = places.slice(first, first + tilesInBlock);
    const top = Math.min(...tiles.map((tile) => tile.top));
    const height = Math.max(...tiles.map((tile) => tile.top + tile.height)) - top;
    blocks.push({ first, top, height, places: tiles });
  }
  return blocks;
}
