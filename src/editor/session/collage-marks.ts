import type { MaskMark } from '../pixels/mask-mark.ts';
import { type EditorSnapshot, partsOf, type Recipe, withMark } from './recipes.ts';

// A collage is made of pictures as they were. What is hidden in one of them later would stay bare there.

/** The same recipe when all its parts stay. */
function withParts(recipe: Recipe, change: (part: EditorSnapshot) => EditorSnapshot): Recipe {
  switch (recipe.kind) {
    case 'slice': {
      const parent = change(recipe.parent);
      return parent === recipe.parent ? recipe : { ...recipe, parent };
    }
    case 'mask': {
      const base = change(recipe.base);
      return base === recipe.base ? recipe : { ...recipe, base };
    }
    case 'collage': {
      const inputs = recipe.inputs.map(change);
      return inputs.every((input, index) => input === recipe.inputs[index]) ? recipe : { ...recipe, inputs };
    }
  }
}

/** With a mark that was put on one of its pictures, if it is a collage, or made of one; else the same object. */
export function withMarkInCollages(
  picture: EditorSnapshot,
  markedId: string,
  mark: MaskMark,
  isInCollage = false,
): EditorSnapshot {
  const { pictureId, recipe } = picture;
  if (isInCollage && pictureId === markedId) {
    const isThere = recipe?.kind === 'mask' && recipe.marks.includes(mark);
    return isThere ? picture : { ...picture, recipe: withMark(picture, mark) };
  }
  if (!recipe) return picture;
  const isJoined = isInCollage || recipe.kind === 'collage';
  const changed = withParts(recipe, (part) => withMarkInCollages(part, markedId, mark, isJoined));
  return changed === recipe ? picture : { ...picture, recipe: changed };
}

/** Those that a collage was made of. */
const joinedIn = (picture: EditorSnapshot): readonly string[] =>
  partsOf(picture).flatMap((part) =>
    picture.recipe?.kind === 'collage' ? [part.pictureId, ...joinedIn(part)] : joinedIn(part),
  );

/** Those of which something is hidden on a piece, and not on the whole. */
function hiddenOnPieces({ recipe }: EditorSnapshot, isHidden = false): readonly string[] {
  switch (recipe?.kind) {
    case undefined:
      return [];
    case 'slice':
      return [...(isHidden ? [recipe.parent.pictureId] : []), ...hiddenOnPieces(recipe.parent, isHidden)];
    case 'mask':
      return hiddenOnPieces(recipe.base, isHidden || recipe.marks.length > 0);
    case 'collage':
      return recipe.inputs.flatMap((input) => hiddenOnPieces(input));
  }
}

/**
 * A collage shows the whole of a picture of which something is hidden on a piece alone. `removed`: pictures that are no
 * longer there; what was to be hidden in them still is.
 */
export function isBareInCollage(
  pictures: readonly EditorSnapshot[],
  removed: readonly EditorSnapshot[],
): boolean {
  const joined = new Set(pictures.flatMap(joinedIn));
  return [...pictures, ...removed].some((picture) => hiddenOnPieces(picture).some((id) => joined.has(id)));
}
