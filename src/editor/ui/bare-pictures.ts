import { isLong } from '../../images/pixels/size-limit.ts';
import type { PicturePlan } from '../pixels/picture-plan.ts';
import type { DrawnPicture, ScreenPicture } from '../pixels/screen-picture.ts';
import type { EditorImage } from '../session/editor-image.ts';
import { beforeMarks } from '../session/recipes.ts';

/** What was made of other pictures changes with them: an older one would show what is hidden there by now. */
const keyOf = (image: EditorImage): object => beforeMarks(image.capture()).recipe ?? image;

/**
 * Pictures without their marks, as small as the screen shows them. There they do as well as the photo, and are at hand
 * much sooner.
 */
export class BarePictures {
  readonly #kept = new WeakMap<object, DrawnPicture>();

  /**
   * The preview of a picture without marks. Not that of a work: it may show another form than the one that is saved,
   * and so than the one to be marked. Nor that of a long one, which is enlarged there.
   */
  previewOf(image: EditorImage): ScreenPicture | undefined {
    const preview = image.preview.peek();
    const { source, recipe } = image.capture();
    const isBare = source.kind !== 'work' && recipe?.kind !== 'mask' && preview?.recipe === recipe;
    return isBare && preview && !isLong(preview.picture) ? preview.picture : undefined;
  }

  /** The first one stays: each that is drawn from another one is a little worse. */
  keep(image: EditorImage, { drawn }: ScreenPicture): void {
    const key = keyOf(image);
    if (!this.#kept.has(key)) this.#kept.set(key, drawn);
  }

  /** For the copy on which marks are put. */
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
