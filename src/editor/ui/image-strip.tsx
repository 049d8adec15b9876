import { useEffect } from 'preact/hooks';
import type { EditorSession } from '../session/editor-session.ts';
import css from './image-strip.module.css';
import { EditorItemPicture } from './picture-canvas.tsx';

/** The pictures in the order in which they will be published. */
export function ImageStrip({ session }: { session: EditorSession }) {
  useEffect(() => session.previews.follow(), [session]);
  return (
    <ul class={css.strip} data-testid="pe-strip">
      {session.images.value.map((image, index) => (
        <li key={image.id} class={css.tile} data-testid={`pe-thumb-${index}`}>
          <EditorItemPicture image={image} />
        </li>
      ))}
    </ul>
  );
}
