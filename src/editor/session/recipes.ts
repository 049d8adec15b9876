import type { CollageSettings } from '../collage/collage-settings.ts';
import type { Edges } from '../pixels/editable-pixels.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import type { CollageTemplate } from './editor-config.ts';

/** Where the unedited picture comes from. */
export interface ImageSource {
  /** "edit" is a picture made here: its recipe says from what. */
  readonly kind: 'work' | 'device' | 'edit';
  /** "w:" with the work's id, or "d:" with a running number; empty for "edit". */
  readonly key: string;
  readonly workId: string;
  /** The file of a photo from this phone. */
  readonly blob?: Blob;
  readonly label: string;
}

export const editSource: ImageSource = { kind: 'edit', key: '', workId: '', label: '' };

/** A picture at one moment. Later edits don't change it. */
export interface EditorSnapshot {
  /** Stays the same when marks are added. */
  readonly pictureId: string;
  readonly source: ImageSource;
  readonly recipe: Recipe | undefined;
}

/** How a picture was made. Pixels are always drawn from recipes, which are never changed in place. */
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
  /** The picture before its first mark. */
  readonly base: EditorSnapshot;
  readonly marks: readonly MaskMark[];
  /** Undone marks, the latest last. */
  readonly undone: readonly MaskMark[];
}

export const withMark = (picture: EditorSnapshot, mark: MaskMark): MaskRecipe =>
  picture.recipe?.kind === 'mask'
    ? { ...picture.recipe, marks: [...picture.recipe.marks, mark], undone: [] }
    : { kind: 'mask', base: picture, marks: [mark], undone: [] };

export const beforeMarks = (picture: EditorSnapshot): EditorSnapshot =>
  picture.recipe?.kind === 'mask' ? picture.recipe.base : picture;

/** The pictures that this one was made from, one step back. */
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

/** The keys of all sources that a picture was made from. */
export const stemsOf = (picture: EditorSnapshot): readonly string[] =>
  picture.recipe ? partsOf(picture).flatMap(stemsOf) : [picture.source.key];

/**
 * The sources that must not be added beside this picture: it is the whole picture itself, or hides a part of
 * it. Marks on a collage don't count, as its pictures are in the list anyway.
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
