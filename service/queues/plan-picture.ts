/*
 * Lays out a plan as one or more pictures for a phone. The form and the queue become a list of
 * parts, each with SVG elements and photos placed from its own top left corner; layOut puts them
 * in order on sheets, and a sheet moves each part to its final place. No photo is read during
 * this: a part carries functions that read them later, so its height must follow from the work's
 * data alone.
 */
import { readReferenceType, typeLooks } from '../../src/queues/reference-queue.ts';
import { decodeJson } from '../../src/values/json.ts';
import type { Route } from '../core/area.ts';
import {
  box,
  type Drawing,
  line,
  muted,
  type PlacedPhoto,
  pictureWidth,
  text,
  wrap,
} from '../core/drawing.ts';
import { drawnPictureRoutes } from '../core/drawn-pictures.ts';
import { wholeOf } from '../core/read-fields.ts';
import type { Store } from '../core/store.ts';
import { readDiagram } from '../works/diagrams.ts';
import { drawSize } from '../works/uploaded-picture.ts';
import { type PlanDesk, type PlanItem, tagLines } from './plan-desk.ts';
import { fieldRows, readPlanFields } from './plan-fields.ts';

const margin = 40;
const gap = 36;
/**
 * With a pictureWidth of 1080 this is 1000, and a column is (1000 - 36) / 2 = 482 wide.
 */
const fullWidth = pictureWidth - 2 * margin;
const columnWidth = (fullWidth - gap) / 2;
/** Albums shrink what is higher until nobody can read it. */
const tallest = 4000;
const textSize = 44;
const noteSize = 40;

/** A part that is never split between two pictures. It is drawn as if it stood at the top left. */
interface Part {
  /**
   * A sheet tells wide parts from cards by this alone: more than columnWidth spans both columns.
   */
  readonly width: number;
  /**
   * Includes the space below the part, as the next one starts right where this ends.
   */
  readonly height: number;
  readonly elements: readonly string[];
  readonly photos?: readonly PlacedPhoto[];
}

/**
 * Without elements it is plain empty space of that height.
 */
const wide = (height: number, ...elements: string[]): Part => ({ width: fullWidth, height, elements });

/** Lines of text below each other. */
const paragraph = (y: number, lines: readonly string[]): string[] =>
  lines.map((content, index) =>
    text(0, y + noteSize + index * noteSize * 1.5, content, { size: noteSize, color: muted }),
  );

/** Short texts stand beside their label, long ones have the whole width below it. */
function drawRow([label, content]: readonly [string, string]): Part[] {
  const heading = text(0, textSize, label, { size: 36, weight: 800, color: muted });
  // Within this function the name hides the imported line, which drawHead gives to its box.
  const line = (left: number, top: number, words: string) =>
    text(left, top + textSize, words, { size: textSize });
  const step = textSize * 1.5;
  // 17 characters of size 44 take 748, which fits beside a label that has the first 200 of 1000.
  // Below the label there is room for 22, or 968.
  if (wrap(content, 17).length === 1) return [wide(step + 14, heading, line(200, 0, content))];
  const [first = '', ...rest] = wrap(content, 22);
  // A label never stands alone at the foot of a picture.
  const head = wide(2 * step, heading, line(0, step, first));
  // Each further line is a part of its own, so long notes can run on in the next picture: 2000
  // characters make about 91 lines of 66, more than one picture holds.
  return [head, ...rest.map((words) => wide(step, line(0, 0, words))), wide(14)];
}

function drawHead(name: string, rows: readonly (readonly [string, string])[], count: number): Part[] {
  const title = wrap(name, 17).map((words) => wide(78, text(0, 56, words, { size: 56, weight: 900 })));
  const works = text(0, 90, `例图 ${count} 张`, { size: 46, weight: 900 });
  // The rule and the count share one part, so a new picture cannot begin between them.
  return [...title, wide(20), ...rows.flatMap(drawRow), wide(130, box(0, 10, fullWidth, 2, line), works)];
}

/** One picture of the queue as a card in its column. */
function drawItem(store: Store, { index, type, work, isVisible, tags }: PlanItem): Part {
  const { label, colour } = typeLooks[readReferenceType(type)];
  // Both kinds of card use this head; the inset moves it inside the grey box of a hidden picture.
  const head = (top: number, inset = 0) => [
    text(inset, top + 44, `#${index}`, { size: 42, weight: 900 }),
    text(columnWidth - inset, top + 44, label, { size: 36, weight: 800, color: colour, anchor: 'end' }),
  ];
  // Such a card has no photos, so the hidden picture is not even read.
  if (!isVisible) {
    const place = box(0, 0, columnWidth, 150, '#F5F4F8', 24);
    const note = text(24, 120, '这张图不可见', { size: noteSize, color: muted });
    return { width: columnWidth, height: 150 + gap, elements: [place, ...head(10, 24), note] };
  }
  // The shape is held between 0.4 and 2.5 so that no photo becomes a tower or a strip: one of 3000
  // by 1000 has 3, counts as 2.5 and gets a height of 482 / 2.5, rounded to 193.
  const { width, height } = work.picture;
  const photo = {
    left: 0,
    top: 0,
    width: columnWidth,
    height: Math.round(columnWidth / Math.min(Math.max(width / height, 0.4), 2.5)),
    read: async () => (await drawSize(store, work.picture, 'standard'))?.content,
  };
  const notes = [...tagLines(tags), ...(work.pose?.steps ?? []).map((step) => `· ${step}`)];
  // Twelve characters of size 40 take 480 of the column's 482.
  const lines = notes.flatMap((note) => wrap(note, 12));
  const top = photo.height + 10;
  const elements = [...head(top), ...paragraph(top + 60, lines)];
  // The head takes 60 below the photo, each line of notes another 60. A photo 723 high with three
  // lines gives 733 + 60 + 180 = 973.
  const bottom = Math.round(top + 60 + lines.length * noteSize * 1.5);
  if (!work.lightingUrl) return { width: columnWidth, height: bottom + gap, elements, photos: [photo] };
  const diagram = {
    left: 0,
    top: bottom + 16,
    width: columnWidth,
    height: columnWidth,
    isWhole: true,
    read: () => readDiagram(store, work.lightingUrl),
  };
  const end = diagram.top + diagram.height + gap;
  return { width: columnWidth, height: end, elements, photos: [photo, diagram] };
}

/** A picture that is being filled from its top. */
class Sheet {
  readonly #elements: string[] = [];
  readonly #photos: PlacedPhoto[] = [];
  /**
   * Where the next part would start in the left and the right column.
   */
  #bottoms: readonly [number, number] = [margin, margin];

  /** False when there is no room left for it. */
  add({ width, height, elements, photos = [] }: Part): boolean {
    const [left, right] = this.#bottoms;
    const isWide = width > columnWidth;
    // A card goes to the column that ends higher up, and to the left one if both are level: after
    // [900, 700] it goes right, at 700.
    const column = !isWide && right < left ? 1 : 0;
    const y = isWide ? Math.max(left, right) : this.#bottoms[column];
    // A part at the very top is taken whatever its height. Otherwise one that is higher than a
    // whole sheet would fit nowhere, and layOut would lose it.
    if (y > margin && y + height > tallest - margin) return false;
    const x = margin + column * (columnWidth + gap);
    const bottom = y + height;
    // A wide part brings both columns to the same level, so nothing later can slide in beside it.
    this.#bottoms = isWide ? [bottom, bottom] : column ? [left, bottom] : [bottom, right];
    this.#elements.push(`<g transform="translate(${x} ${y})">${elements.join('')}</g>`);
    // Photos are kept apart from the elements and miss the shift of the group above, so the same
    // offset is added to each here.
    this.#photos.push(...photos.map((photo) => ({ ...photo, left: x + photo.left, top: y + photo.top })));
    return true;
  }

  get drawing(): Drawing {
    const height = Math.ceil(Math.max(...this.#bottoms)) + margin;
    return { height, elements: this.#elements, photos: this.#photos };
  }
}

/** The plan as pictures for a phone: the form first, then what is in the queue, in two columns. */
function layOut(parts: readonly Part[]): Drawing[] {
  const sheets = [new Sheet()];
  for (const part of parts) {
    // Only the last sheet is tried. A small card that would still fit on an earlier one goes on a
    // later one, which keeps the order of the queue.
    if (sheets.at(-1)?.add(part)) continue;
    const next = new Sheet();
    next.add(part);
    sheets.push(next);
  }
  return sheets.map(({ drawing }) => drawing);
}

export const planPictureRoutes = (plans: PlanDesk): Route[] =>
  drawnPictureRoutes('shoot-plan-image', ({ query, userId }) => {
    const { queues, context } = plans.queues;
    const queue = queues.get(wholeOf(query.get('queue_id')) ?? 0, userId);
    const given = decodeJson(query.get('fields') ?? '');
    // Draws the form as sent, with the same checks as when it is saved, but stores nothing. The
    // stored fields serve to let a partner keep the plan's place.
    const fields = readPlanFields(given, plans.fieldsOf(queue), context.store, userId);
    const items = plans.itemsOf(queue, userId);
    const head = drawHead(queue.name, fieldRows(fields, context.store), items.length);
    return layOut([...head, ...items.map((item) => drawItem(context.store, item))]);
  });
