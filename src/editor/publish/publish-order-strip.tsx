/*
 * Shows a session's pictures as a numbered strip, with previews that the session provides, and
 * draws a long list in stages.
 */
import { useEffect } from 'preact/hooks';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import type { EditorSession } from '../session/editor-session.ts';
import { EditedBadge, inSight, NumberBadge } from '../ui/image-strip.tsx';
import { EditorItemPicture } from '../ui/item-picture.tsx';
import css from './publish-order-strip.module.css';

/** The pictures in the order of publishing. */
export function PublishOrderStrip({ session }: { session: EditorSession }) {
  // Tied to the session, as ending a post replaces it: the effect then runs again for the new
  // session's previews.
  useEffect(() => session.previews.follow(), [session]);
  useEffect(() => onNetworkBack(() => session.previews.retry()), [session]);
  const images = session.images.value;
  // Rounded up, so that a last, partly filled group gets its step too: if 5 were in sight, 12
  // pictures would need 3 steps.
  const step = useDrawingSteps(Math.ceil(images.length / inSight));
  return (
    <section class={css.card} data-testid="pcp-out">
      <div class={css.head}>
        <h2 class={css.title}>发布图（按发布顺序）</h2>
        <span class={css.count}>{images.length} 张</span>
      </div>
      <ul class={css.strip}>
        {images.slice(0, step * inSight).map((image, index) => (
          <li key={image.id} class={css.tile} data-testid={`pcp-out-${index}`}>
            <EditorItemPicture image={image} />
            <NumberBadge number={index + 1} />
            <EditedBadge image={image} />
          </li>
        ))}
      </ul>
    </section>
  );
}
