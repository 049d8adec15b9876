import { decodeJson } from '../../src/net/json.ts';
import { readReferenceType, typeLooks } from '../../src/queues/queue-items.ts';
import type { Route } from '../core/area.ts';
import {
  box,
  type Drawing,
  ink,
  line,
  muted,
  type PlacedPhoto,
  pictureWidth,
  shorten,
  text,
  wrap,
} from '../core/drawing.ts';
import { drawnPictureRoutes } from '../core/drawn-pictures.ts';
import { wholeOf } from '../core/read-fields.ts';
import type { Store } from '../core/store.ts';
import { readDiagram } from '../works/diagrams.ts';
import { drawSize } from '../works/uploaded-picture.ts';
import type { PlanDesk, PlanItem } from './plan-desk.ts';
import { fieldRows, readPlanFields } from './plan-fields.ts';

const margin = 60;
const gap = 36;
const columnWidth = (pictureWidth - 2 * margin - gap) / 2;
/** More would make a picture that phones can't show at full size. */
const worksPerPicture = 8;

/** What a part of a picture draws from a given height on, and where it ends. */
interface Part {
  readonly bottom: number;
  readonly elements: readonly string[];
  readonly photos: readonly PlacedPhoto[];
}

/** Lines of text below each other, and where they end. */
function paragraph(x: number, y: number, lines: readonly string[], size: number, color = ink) {
  const step = Math.round(size * 1.5);
  return {
    bottom: y + lines.length * step,
    elements: lines.map((content, index) => text(x, y + size + index * step, content, { size, color })),
  };
}

function drawHead(name: string, rows: readonly (readonly [string, string])[]): Part {
  const elements = [text(margin, 120, shorten(name, 16), { size: 56, weight: 900 })];
  let y = 160;
  for (const [label, content] of rows) {
    elements.push(text(margin, y + 36, label, { size: 36, weight: 800, color: muted }));
    const drawn = paragraph(margin + 180, y, wrap(content, 21), 36);
    elements.push(...drawn.elements);
    y = drawn.bottom + 20;
  }
  return { bottom: y + 20, elements, photos: [] };
}

/** One picture of the queue as a card in its column. */
function drawItem(
  store: Store,
  { index, type, work, isVisible, tags }: PlanItem,
  x: number,
  y: number,
): Part {
  const { label, colour } = typeLooks[readReferenceType(type)];
  const head = (top: number) => [
    text(x, top + 44, `#${index}`, { size: 38, weight: 900 }),
    text(x + columnWidth, top + 44, label, { size: 32, weight: 800, color: colour, anchor: 'end' }),
  ];
  if (!isVisible) {
    const place = box(x, y, columnWidth, 150, '#F5F4F8', 24);
    const note = text(x + 24, y + 120, '这张图不可见', { size: 32, color: muted });
    return { bottom: y + 186, elements: [place, ...head(y), note], photos: [] };
  }
  const { width, height } = work.picture;
  const photo = {
    left: x,
    top: y,
    width: columnWidth,
    height: Math.round(columnWidth / Math.min(Math.max(width / height, 0.4), 2.5)),
    read: async () => (await drawSize(store, work.picture, 'standard'))?.content,
  };
  const notes = [
    ...Object.values(tags).map((names) => names.join(' · ')),
    ...(work.pose?.steps ?? []).map((step) => `· ${step}`),
  ].filter((note) => note !== '');
  const top = y + photo.height + 10;
  const below = paragraph(
    x,
    top + 60,
    notes.flatMap((note) => wrap(note, 14)),
    32,
    muted,
  );
  const part = { elements: [...head(top), ...below.elements], photos: [photo] };
  if (!work.lightingUrl) return { ...part, bottom: below.bottom + gap };
  const diagram = {
    left: x,
    top: below.bottom + 16,
    width: columnWidth,
    height: columnWidth,
    isWhole: true,
    read: () => readDiagram(store, work.lightingUrl),
  };
  return { ...part, photos: [photo, diagram], bottom: diagram.top + diagram.height + gap };
}

/** The plan as pictures for a phone: the form first, then what is in the queue, in two columns. */
function drawPlan(
  store: Store,
  name: string,
  rows: readonly (readonly [string, string])[],
  items: readonly PlanItem[],
): Drawing[] {
  const count = Math.max(Math.ceil(items.length / worksPerPicture), 1);
  return Array.from({ length: count }, (_, page) => {
    const head = page === 0 ? drawHead(name, rows) : { bottom: margin, elements: [], photos: [] };
    const start = head.bottom + (page === 0 ? gap : 0);
    const bottoms: [number, number] = [start, start];
    const parts = items.slice(page * worksPerPicture, (page + 1) * worksPerPicture).map((item) => {
      const column = bottoms[1] < bottoms[0] ? 1 : 0;
      const part = drawItem(store, item, margin + column * (columnWidth + gap), bottoms[column]);
      bottoms[column] = part.bottom;
      return part;
    });
    const all = [head, ...parts];
    return {
      height: Math.max(...bottoms) + margin,
      elements: [
        ...(page === 0 ? [box(margin, head.bottom, pictureWidth - 2 * margin, 2, line)] : []),
        ...all.flatMap(({ elements }) => elements),
      ],
      photos: all.flatMap(({ photos }) => photos),
    };
  });
}

export const planPictureRoutes = (plans: PlanDesk): Route[] =>
  drawnPictureRoutes('shoot-plan-image', ({ query, userId }) => {
    const { queues, context } = plans.queues;
    const queue = queues.get(wholeOf(query.get('queue_id')) ?? 0, userId);
    const given = decodeJson(query.get('fields') ?? '');
    const fields = readPlanFields(given, plans.fieldsOf(queue), context.store, userId);
    const rows = fieldRows(fields, context.store);
    return drawPlan(context.store, queue.name, rows, plans.itemsOf(queue, userId));
  });
