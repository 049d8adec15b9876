/*
 * Draws the two sample diagrams, a lighting plan and a pose sketch, from shapes in code, and
 * serves each as a PNG under a fixed address. The same lighting plan can also be read as bytes
 * through its address. Any other address is cut to what follows its last slash, and that name is
 * looked up among the stored files.
 */
import { openGet, RawReply, type StoredFile } from '../core/area.ts';
import { box, type Drawing, ink, line, muted, pictureWidth, text, toPng } from '../core/drawing.ts';
import type { Store } from '../core/store.ts';

/**
 * Works as a route and as a key: `readDiagram` compares a work's address with it, so both uses
 * must keep the same text.
 */
export const lightingPlanUrl = '/images/lighting/silhouette.png';
export const poseSketchUrl = '/images/poses/sword.png';

/**
 * Shapes are centred by starting half their width to the left: the light box starts 260 before the
 * middle and is 520 wide.
 */
const middle = pictureWidth / 2;
/**
 * The anchor is the middle of the text, so a label stays centred whatever its length, and callers
 * choose only its height.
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

/** How somebody stands with a sword: joints and what lies between them. */
const skeleton: Drawing = {
  height: 1440,
  elements: [
    box(0, 0, pictureWidth, 1440, '#F5F4F8'),
    `<g fill="none" stroke-width="18" stroke-linecap="round" stroke-linejoin="round">
<path stroke="#7349D8" d="M520 330V470L505 760"/>
<path stroke="#3B63D6" d="M420 480L360 640L330 790"/>
<path stroke="#2F9E77" d="M620 470L700 610L760 740"/>
<path stroke="#E07A12" d="M440 770L430 1010L400 1270"/>
<path stroke="#EC2C64" d="M575 765L640 1000L720 1250"/>
<path stroke="${line}" d="M420 480L520 470L620 470M440 770L575 765"/>
<path stroke="${muted}" stroke-width="8" d="M740 690L900 1250"/></g>
<circle cx="520" cy="250" r="78" fill="none" stroke="${ink}" stroke-width="18"/>`,
  ],
};

/**
 * The picture is drawn inside the handler, when somebody asks for it, and not while the module
 * loads.
 */
const drawn = (url: string, drawing: Drawing) =>
  openGet(url, async () => new RawReply(200, { 'content-type': 'image/png' }, await toPng(drawing)));

/** The bytes of a work's lighting diagram: a sample, or what somebody has uploaded. */
export const readDiagram = async (store: Store, url: string): Promise<Uint8Array | StoredFile | undefined> =>
  url === lightingPlanUrl ? toPng(silhouette) : store.findFile(url.split('/').pop() ?? '');

/** The diagrams of the sample works. */
export const diagramRoutes = [drawn(lightingPlanUrl, silhouette), drawn(poseSketchUrl, skeleton)];
