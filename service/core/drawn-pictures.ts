import { type Call, get, notFound, RawReply, type Route } from './area.ts';
import { type Drawing, pictureWidth, toPng } from './drawing.ts';
import { wholeOf } from './read-fields.ts';
import { takeTurns } from './turns.ts';

/** Two requests at a time: even before it is drawn, a picture takes much time and memory. Guests count as one user. */
const inTurn = takeTurns(2);

/**
 * Pictures that the service draws on demand: the list with their sizes, and the bytes of each. `route` is `openGet`
 * for those that a guest may see.
 */
export function drawnPictureRoutes(
  kind: string,
  draw: (call: Call) => readonly Drawing[],
  route = get,
): Route[] {
  const path = `/api/app/v1/render/${kind}`;
  return [
    route(path, (call) => ({
      images: draw(call).map(({ height }, index) => ({
        url: `${path}/${index + 1}?${call.query}`,
        width: pictureWidth,
        height,
      })),
    })),
    // Drawn anew each time, so that no private picture is left on the disk.
    route(`${path}/:id`, (call) =>
      inTurn(async () => {
        const drawing = draw(call)[(wholeOf(call.params.id) ?? 0) - 1];
        if (!drawing) throw notFound('图片不存在。');
        return new RawReply(200, { 'content-type': 'image/png' }, await toPng(drawing));
      }, call.userId),
    ),
  ];
}
