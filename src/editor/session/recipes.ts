import type { CollageSettings } from '../collage/collage-settings.ts';
import type { Edges } from '../pixels/editable-pixels.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import type { CollageTemplate } from './editor-config.ts';

/** Where the unedited pixels of a picture come from. */
export interface ImageSource {
  /** One of the user's works, a photo of this phone, or made here: then its recipe says from what. */
  readonly kind: 'work' | 'device' | 'edit';
  /** "w:" and the work's id, or "d:" and a running number; empty for what was made here. */
  readonly key: string;
  readonly workId: string;
  /** Of a photo: the file as it was picked. */
  readonly blob?: Blob;
  readonly label: string;
}

export const editSource: ImageSource = { kind: 'edit', key: '', workId: '', label: '' };

/** A picture as it was at one moment. What is done to it later changes nothing here. */
export interface EditorSnapshot {
  /** The same whatever is hidden in the picture. */
  readonly pictureId: string;
  readonly source: ImageSource;
  readonly recipe: Recipe | undefined;
}

/** How a picture came about. Recipes are the truth, pixels only show it; none is ever changed in place. */
export type Recipe = SliceRecipe | CollageRecipe | MaskRecipe;

export interface SliceRecipe {
  readonly kind: 'slice';
  readonly parent: EditorSnapshot;
  /** Shares of the parent's width and height. */
  readonly rect: Edges;
}

export interface CollageRecipe {
  readonly kind: 'collage';
  readonly inputs: readonly EditorSnapshot[];
  readonly template: CollageTemplate;
  readonly settings: CollageSettings;
}

export interface MaskRecipe {
  readonly kind: 'mask';
  /** Before the first mark. */
  readonly base: EditorSnapshot;
  readonly marks: readonly MaskMark[];
  /** The last one taken back stands last. */
  readonly undone: readonly MaskMark[];
}

export const withMark = (picture: EditorSnapshot, mark: MaskMark): MaskRecipe =>
  picture.recipe?.kind === 'mask'
    ? { ...picture.recipe, marks: [...picture.recipe.marks, mark], undone: [] }
    : { kind: 'mask', base: picture, marks: [mark], undone: [] };

export const beforeMarks = (picture: EditorSnapshot): EditorSnapshot =>
  picture.recipe?.kind === 'mask' ? picture.recipe.base : picture;

/** What a picture was made of, one step back. */
export function partsOf({ recipe }: EditorSnapshot): readonly EditorSnapshot[] {
  switch (recipe?.kind) {
    case undefined:
      return [];
    case 'slice':
      return [recipe.parent];
    case 'mask':
      return [recipe.base];
    case 'collage':
      return recipe.inputs;
  }
}

/** The sources from which a picture was made. */
export const stemsOf = (picture: EditorSnapshot): readonly string[] =>
  picture.recipe ? partsOf(picture).flatMap(stemsOf) : [picture.source.key];

/**
 * Those of them that must not stand beside it once more: it is the whole picture itself, or something of theirs is
 * hidden. What hides a part of a collage leaves its inputs alone, which stand beside it anyway.
 */
export function takenBy(
  { source, recipe }: EditorSnapshot,
  isWhole = true,
  isHidden = false,
): readonly string[] {
  switch (recipe?.kind) {
    case undefined:
      return isWhole || isHidden ? [source.key] : [];
    case 'slice':
      return takenBy(recipe.parent, false, isHidden);
    case 'mask':
      return takenBy(recipe.base, isWhole, isHidden || recipe.marks.length > 0);
    case 'collage':
      return recipe.inputs.flatMap((input) => takenBy(input, false));
  }
}
