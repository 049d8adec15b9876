/*
 * Draws the collage as one positioned box per cell, at the scale that the gestures report. The
 * outer component turns the layout's cells into scaled boxes, and the inner one looks up the
 * picture for its index and fits it in. What they read are signals, so a change redraws the
 * component that read it. Without pictures there is no layout, and just the background remains.
 */
import { opaqueColour } from '../../ui/look/colours.ts';
import { type CollageCell, coverFitCellImage, isStackLayout } from '../collage/collage-layout.ts';
import { untouched } from '../collage/collage-settings.ts';
import { cellRadius, scaledCell } from '../collage/paint-collage.ts';
import type { ScreenPicture } from '../pixels/screen-picture.ts';
import css from './collage-cells.module.css';
import type { ImageEditorState } from './image-editor-state.ts';

interface CellsProps {
  readonly editor: ImageEditorState;
}

/**
 * A live preview of the collage. Each cell is a view of its own, so that only the one under the finger is
 * redrawn.
 */
export function CollageCells({ editor }: CellsProps) {
  const { collage, gestures } = editor;
  const scale = gestures.collageScale;
  const background = opaqueColour(collage.look.value.background);
  return (
    <div class={css.collage} style={{ background }}>
      {collage.layout.value?.cells.map((cell, index) => (
        // By its index, as cells keep their places when pictures are swapped.
        <Cell key={String(index)} editor={editor} index={index} place={scaledCell(cell, scale)} />
      ))}
    </div>
  );
}

function Cell({ editor, index, place }: CellsProps & { index: number; place: CollageCell }) {
  const { collage, gestures } = editor;
  const image = collage.imageInCell(index);
  const picture = image?.preview.value?.picture;
  const isStack = isStackLayout(collage.template.value);
  // Stacks ignore stored transforms, and a cell without an entry falls back to the untouched one
  // too.
  const transform = (isStack ? undefined : collage.arrangement.value.transforms[index]) ?? untouched;
  // The place is scaled already but the radius in the look is not, so it is scaled before both are
  // compared.
  const radius = cellRadius(place, collage.look.value.radius * gestures.collageScale);
  return (
    <div class={css.cell} style={{ ...boxStyle(place), borderRadius: `${radius}px` }}>
      {!picture && image?.problem.value && <span class={css.missing}>读不了</span>}
      {picture && (
        <img
          key={picture.url}
          src={picture.url}
          alt=""
          draggable={false}
          class={css.picture}
          style={pictureStyle({ ...place, left: 0, top: 0 }, transform, picture)}
        />
      )}
    </div>
  );
}

const boxStyle = ({ left, top, width, height }: CollageCell) => ({
  left: `${left}px`,
  top: `${top}px`,
  width: `${width}px`,
  height: `${height}px`,
});

function pictureStyle(cell: CollageCell, transform: typeof untouched, picture: ScreenPicture) {
  const { left, top, width } = coverFitCellImage(cell, transform, picture);
  // The image keeps its own width and is shrunk by the transform: a picture 400 wide that should
  // cover 100 gets scale(0.25).
  return {
    width: `${picture.width}px`,
    transform: `translate(${left}px, ${top}px) scale(${width / picture.width})`,
  };
}
