import type { MaskMark } from '../pixels/mask-mark.ts';
import { type EditorSnapshot, partsOf, type Recipe, withMark } from './recipes.ts';

// A collage contains its pictures as they were. Marks that are put on them later have to be added to it.

/** Replaces the parts of a recipe. Returns the same object if none has changed. */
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

/**
 * Adds a mark to a collage, or to something made from one, if it contains the marked picture. Otherwise
 * returns the same object.
 */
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

/** The ids of all pictures in collages. */
const joinedIn = (picture: EditorSnapshot): readonly string[] =>
  partsOf(picture).flatMap((part) =>
    picture.recipe?.kind === 'collage' ? [part.pictureId, ...joinedIn(part)] : joinedIn(part),
  );

/** The ids of pictures where only a slice has a mark, not the whole picture. */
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
 * Whether a collage shows something that is hidden only on a slice of its picture. `removed` slices count
 * too, as their marks show what the user wanted to hide.
 */
export function isBareInCollage(
  pictures: readonly EditorSnapshot[],
  removed: readonly EditorSnapshot[],
): boolean {
  const joined = new Set(pictures.flatMap(joinedIn));
  return [...pictures, ...removed].some((picture) => hiddenOnPieces(picture).some((id) => joined.has(id)));
}
