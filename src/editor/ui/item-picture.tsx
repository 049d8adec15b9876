/*
 * Shows the best picture at hand for a list item: the preview, else the thumbnail, else a
 * placeholder that tells of a problem.
 */
import { MediaImageView } from '../../ui/pictures/images.tsx';
import type { EditorImage } from '../session/editor-image.ts';
import css from './item-picture.module.css';

/** The picture with its edits, filling its container. */
export function EditorItemPicture({ image }: { image: EditorImage }) {
  const preview = image.preview.value;
  if (preview) return <img class={css.filling} src={preview.picture.url} alt="" draggable={false} />;
  // An edited picture waits for its preview, because the thumbnail would show it without the
  // edits.
  if (image.thumbUrl && !image.edited.value) return <MediaImageView link={image.thumbUrl} height="100%" />;
  return <span class={css.waiting}>{image.problem.value && '读不了'}</span>;
}
