import { isLong } from '../../images/pixels/size-limit.ts';
import type { PicturePlan } from '../pixels/picture-plan.ts';
import type { DrawnPicture, ScreenPicture } from '../pixels/screen-picture.ts';
import type { EditorImage } from '../session/editor-image.ts';
import { beforeMarks } from '../session/recipes.ts';

/** By the recipe, which changes when something is hidden in the pictures that this one was made from. */
const keyOf = (image: EditorImage): object => beforeMarks(image.capture()).recipe ?? image;

/**
 * Small copies of pictures without their marks. On the screen they look like the photo, and are ready much
 * sooner.
 */
export class BarePictures {
  readonly #kept = new WeakMap<object, DrawnPicture>();

  /**
   * The picture's preview, if it can stand for the picture on the stage. That of a work can't, as the saved
   * file may have another shape, nor that of a long picture, which is enlarged there.
   */
  previewOf(image: EditorImage): ScreenPicture | undefined {
    const preview = image.preview.peek();
    const { source, recipe } = image.capture();
    const isBare = source.kind !== 'work' && recipe?.kind !== 'mask' && preview?.recipe === recipe;
    return isBare && preview && !isLong(preview.picture) ? preview.picture : undefined;
  }

  /** Keeps only the first copy: one drawn from another copy loses quality. */
  keep(image: EditorImage, { drawn }: ScreenPicture): void {
    const key = keyOf(image);
    if (!this.#kept.has(key)) this.#kept.set(key, drawn);
  }

  /** A plan for opening the stage's copy, on which marks are drawn. */
  planOf(image: EditorImage): PicturePlan | undefined {
    const preview = this.previewOf(image);
    if (preview) this.keep(image, preview);
    const drawn = this.#kept.get(keyOf(image));
    if (!drawn) return undefined;
    const { blob, width, height } = drawn;
    const isOpaque = blob.type === 'image/jpeg';
    return { kind: 'file', file: blob, width, height, isReduced: false, isOpaque };
  }
}
