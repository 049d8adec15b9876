/*
 * Serves one fixed lighting diagram as a PNG under a fixed path. The drawing is a list of SVG
 * elements placed around the vertical line at `middle`, and each request passes it to `toPng`
 * anew, as nothing here keeps the bytes.
 */
import { openGet, RawReply } from '../core/area.ts';
import { box, type Drawing, ink, line, muted, pictureWidth, text, toPng } from '../core/drawing.ts';

export const lightingPlanUrl = '/images/lighting/silhouette.png';

const middle = pictureWidth / 2;
/**
 * `y` is the only position a label takes: `x` is fixed at `middle`.
 */
const label = (y: number, content: string, color = ink) =>
  text(middle, y, content, { size: 40, weight: 800, color, anchor: 'middle' });

/** Where the lights stood, seen from above. */
const silhouette: Drawing = {
  height: 1080,
  elements: [
    box(60, 60, pictureWidth - 120, 960, '#F5F4F8', 40),
    box(middle - 260, 150, 520, 36, '#FD8BA8', 18),
    label(250, '圆形灯箱 · 100%'),
    `<circle cx="${middle}" cy="480" r="56" fill="${ink}"/>`,
    label(600, '人物'),
    `<path d="M${middle} 560V780" stroke="${line}" stroke-width="6"/>`,
    box(middle - 70, 790, 140, 90, ink, 20),
    label(950, '相机 · 85mm', muted),
  ],
};

export const lightingPlanRoute = openGet(
  lightingPlanUrl,
  async () => new RawReply(200, { 'content-type': 'image/png' }, await toPng(silhouette)),
);
