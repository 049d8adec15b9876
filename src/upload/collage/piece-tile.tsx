/*
 * Draws one piece of a split collage with pills to restore it, crop it or give it a role. The tile
 * keeps no state: it reads the role from `piece` and hands each tap to a method of `state`, along
 * with the piece itself.
 */
import { TileActionPill } from '../pictures/tile-action-pill.tsx';
import type { CollageSplitState } from './collage-split-state.ts';
import { ImageRegionBox } from './image-region-box.tsx';
import css from './piece-tile.module.css';
import { regionOf, type SplitPiece } from './split-piece.ts';

interface PieceTileProps {
  /**
   * Its `collage` has to be set before a tile is rendered, as the layout is read from it without a
   * check.
   */
  readonly state: CollageSplitState;
  readonly piece: SplitPiece;
  /** Among all pictures of the collage. */
  readonly index: number;
  readonly address: string;
}

/** One picture as it will be cut out, with its buttons. */
export function PieceTile({ state, piece, index, address }: PieceTileProps) {
  const isFree = !state.busy.value;
  // While the state is busy, all four pills get undefined in place of their action.
  const tap = (action: () => void) => (isFree ? action : undefined);
  // A piece has one role at most, so these are never both true.
  const [isExample, isLighting] = [piece.role === 'example', piece.role === 'lighting'];
  return (
    <div class={css.tile} data-testid={`split-piece-${index}`}>
      <ImageRegionBox address={address} size={state.collage.value!.layout} region={regionOf(piece)} />
      <div class={css.top}>
        <TileActionPill
          label="还原"
          tone="light"
          testId={`split-restore-${index}`}
          onTap={tap(() => state.restorePiece(piece))}
        />
        <TileActionPill
          label="裁切"
          tone="dark"
          testId={`split-crop-${index}`}
          onTap={tap(() => void state.cropPiece(piece))}
        />
      </div>
      <div class={css.bottom}>
        <TileActionPill
          label="设为例图"
          tone={isExample ? 'example' : 'dark'}
          isOn={isExample}
          testId={`split-example-${index}`}
          onTap={tap(() => state.toggleRole(piece, 'example'))}
        />
        <TileActionPill
          label="设为灯位图"
          tone={isLighting ? 'lighting' : 'dark'}
          isOn={isLighting}
          testId={`split-lighting-${index}`}
          onTap={tap(() => state.toggleRole(piece, 'lighting'))}
        />
      </div>
    </div>
  );
}
