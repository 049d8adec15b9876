/*
 * Plays touches and wheel turns on a test editor and checks what they change: the collage's
 * arrangement, the cut lines, the zoom or the marks. Points are in pixels of the canvas, and
 * stroke puts a finger down, moves it through the given points and lifts it. Tests with several
 * fingers call down, move and up themselves, as the order of these calls decides which gesture
 * wins. Touches are ignored while the editor is loading, so tests wait for ready after changing
 * the panel or the picture.
 */
import { expect, test } from 'vitest';
import type { MaskRecipe } from '../session/recipes.ts';
import type { ImageEditorState } from './image-editor-state.ts';
import { ready, stroke, testEditor } from './test-editor.ts';

/**
 * A picture without a recipe has no marks yet, which gives an empty list.
 */
const marksOf = (editor: ImageEditorState) =>
  (editor.selected.peek()!.recipe.peek() as MaskRecipe | undefined)?.marks ?? [];

test('in a collage a tap selects a cell, a drag swaps two, and the selected one moves and zooms', async () => {
  const { editor } = await testEditor(3);
  const { collage, gestures } = editor;
  // Four cells of 200 × 200, of which the last is empty.
  collage.setTemplate('r11_4');
  const now = () => collage.arrangement.peek();
  // With two fingers, a cell that isn't selected neither zooms nor swaps.
  gestures.down(1, { x: 50, y: 150 });
  // The first finger began a swap. The second one ends it without starting another gesture, so the
  // way into the cell below has no effect.
  gestures.down(2, { x: 50, y: 190 });
  gestures.move(2, [{ x: 50, y: 290 }]);
  gestures.up(2);
  gestures.up(1);
  expect([now().selectedCell, now().cells]).toEqual([-1, [0, 1, 2, -1]]);
  // The finger moves by 6 and 4, about 7.2 pixels in all. That is within the 8 pixels allowed for
  // a tap.
  stroke(editor, [
    [50, 50],
    [56, 54],
  ]);
  expect([now().selectedCell, now().cells]).toEqual([0, [0, 1, 2, -1]]);
  // Starts in cell 2, which isn't selected, and ends in cell 1. The two pictures change places,
  // and the selection goes to the cell where the finger was lifted.
  stroke(editor, [
    [50, 250],
    [300, 50],
  ]);
  expect([now().selectedCell, now().cells]).toEqual([1, [0, 2, 1, -1]]);
  // Dropped on the gap, nothing is swapped.
  stroke(editor, [
    [50, 250],
    [200, 200],
  ]);
  expect(now().cells).toEqual([0, 2, 1, -1]);
  // The picture is wider than the cell but not higher, so it moves only sideways.
  stroke(editor, [
    [300, 50],
    [320, 90],
  ]);
  // A 4:3 picture that fills a cell of 200 is about 267 wide, which leaves 33 on either side.
  // Moving it by 20 uses 0.6 of that.
  expect(now().transforms[1]).toMatchObject({ zoom: 1, panX: expect.closeTo(0.6, 1), panY: 0 });

  // The fingers start 20 pixels apart. At 60 the zoom is 3, at 510 it would be 25.5 but stops at
  // 5, and at 1 it stops at 1. Each step is measured from the start of the pinch, not from the
  // step before.
  gestures.down(1, { x: 290, y: 50 });
  gestures.down(2, { x: 310, y: 50 });
  gestures.move(2, [{ x: 350, y: 50 }]);
  expect(now().transforms.map(({ zoom }) => zoom)).toEqual([1, 3, 1, 1]);
  gestures.move(2, [{ x: 800, y: 50 }]);
  expect(now().transforms[1]!.zoom).toBe(5);
  gestures.move(2, [{ x: 291, y: 50 }]);
  expect(now().transforms[1]!.zoom).toBe(1);
  gestures.up(1);
  gestures.up(2);
  // After a swap both pictures are centred again.
  for (const [from, to] of [
    [1, 0],
    [0, 1],
  ] as const) {
    // Dragging moves a picture just in the selected cell; elsewhere it would swap.
    collage.selectCell(1);
    stroke(editor, [
      [300, 50],
      [320, 90],
    ]);
    expect(now().transforms[1]!.panX).not.toBe(0);
    collage.swapCells(from, to);
    expect(now().transforms.map(({ zoom, panX }) => zoom + panX)).toEqual([1, 1, 1, 1]);
  }
  // Changing the look keeps the arrangement, another template resets it.
  collage.change({ gap: 20 });
  expect(now().selectedCell).toBe(1);
  collage.setTemplate('r34_2v');
  expect(now()).toMatchObject({ selectedCell: -1, cells: [0, 1] });
});

test('the wheel zooms the selected picture of a collage, else the page scrolls', async () => {
  const { editor } = await testEditor(3);
  const { collage, gestures } = editor;
  collage.setTemplate('r11_4');
  const zooms = () => collage.arrangement.peek().transforms.map(({ zoom }) => zoom);
  // These three change nothing: no cell is selected yet, then the zoom is already at its least,
  // then the pointer is over another cell.
  expect(gestures.wheel(2, { x: 50, y: 50 })).toBe(false);
  collage.selectCell(0);
  expect(gestures.wheel(0.5, { x: 50, y: 50 })).toBe(false);
  expect(gestures.wheel(2, { x: 300, y: 50 })).toBe(false);
  expect([gestures.wheel(2, { x: 50, y: 50 }), zooms()]).toEqual([true, [2, 1, 1, 1]]);
  editor.selectPanel('mask');
  await ready(editor);
  expect(gestures.wheel(2, { x: 50, y: 50 })).toBe(false);
});

test('a cut line is caught by a thumb beside it, and stays where it was put', async () => {
  const { editor } = await testEditor();
  editor.selectPanel('slice');
  await ready(editor);
  const { slice } = editor;
  slice.setDirection('h');
  // The lines start at 100 and 200 of 300 pixels. This touch is 15 away and catches the first one,
  // which goes to the finger: 90/300 is 0.3. The next touch is 17 away from the second line, just
  // beyond the reach of 16.
  stroke(editor, [
    [200, 115],
    [200, 90],
  ]);
  expect(slice.lines.peek().h).toEqual([0.3, 2 / 3]);
  stroke(editor, [
    [200, 183],
    [200, 250],
  ]);
  expect(slice.lines.peek().h).toEqual([0.3, 2 / 3]);
  const [first, second] = editor.session.images.peek() as [never, never];
  editor.select(second);
  await ready(editor);
  editor.select(first);
  expect(slice.lines.peek().h).toEqual([0.3, 2 / 3]);
  // The count is limited to 9 parts, which have 8 lines between them.
  slice.setCount(20);
  expect([slice.settings.peek().count, slice.lines.peek().h.length]).toEqual([9, 8]);
});

test('a mark belongs to the finger that began it, and reaches to the edge of the picture', async () => {
  const { editor } = await testEditor();
  editor.selectPanel('mask');
  await ready(editor);
  const { gestures, mask } = editor;
  // Only 3 pixels wide, less than the 4 that a rectangle needs to become a mark.
  stroke(editor, [
    [10, 10],
    [13, 60],
  ]);
  expect(marksOf(editor)).toHaveLength(0);
  // 20 pixels beside the picture is still within the rim of 24, so the mark starts at the edge.
  // The second finger neither changes the mark nor ends it when lifted.
  gestures.down(1, { x: -20, y: 150 });
  gestures.down(2, { x: 300, y: 20 });
  gestures.move(2, [{ x: 390, y: 290 }]);
  gestures.move(1, [{ x: 40, y: 400 }]);
  gestures.up(2);
  gestures.up(1);
  const [only, ...others] = marksOf(editor);
  expect(others).toHaveLength(0);
  const [left, top, right, bottom] = only!.rect;
  expect([left <= 0, bottom >= 1]).toEqual([true, true]);
  // The finger went from 150 down and as far as 40 across. The mark reaches one pixel further on
  // each side, hence 149 and 41.
  expect([top, right]).toEqual([expect.closeTo(149 / 300, 9), expect.closeTo(41 / 400, 9)]);

  mask.change({ shape: 'brush', effect: 'solid' });
  stroke(editor, [[100, 100]]);
  // The middle point is half a pixel from the first, less than a tenth of the brush's width, and
  // is left out.
  stroke(editor, [
    [100, 100],
    [100.5, 100],
    [200, 100],
  ]);
  expect(marksOf(editor).map(({ points }) => points?.length)).toEqual([undefined, 1, 2]);
  // The browser cancels the touch.
  gestures.down(1, { x: 10, y: 10 });
  gestures.up(1, true);
  // Rotating the phone moves the picture under the finger.
  gestures.down(1, { x: 10, y: 10 });
  // Without this change, lifting the finger would leave a dot, as the single point above did.
  editor.setRoom({ width: 800, height: 220, pixelRatio: 1 });
  gestures.up(1);
  expect(marksOf(editor)).toHaveLength(3);
});

test('two fingers enlarge a long picture, and undo what the first one has just begun', async () => {
  // Fitted into the stage of 400 × 760 pixels, it is 50 × 760.
  const { editor } = await testEditor(1, { size: { width: 1000, height: 15_200 } });
  const { gestures, slice } = editor;
  // The first finger moves by just 5 pixels, so the second can still turn the gesture into a zoom.
  // In the slice panel it has caught the line at 253 by then, which must go back to 1/3. The span
  // grows from 10 to 40, which enlarges the picture four times, and the middle goes from 250 to
  // 265.
  const pinch = () => {
    gestures.down(1, { x: 25, y: 250 });
    gestures.move(1, [{ x: 25, y: 245 }]);
    gestures.down(2, { x: 25, y: 255 });
    gestures.move(2, [{ x: 25, y: 285 }]);
    gestures.up(1);
    gestures.up(2);
  };
  editor.selectPanel('slice');
  await ready(editor);
  pinch();
  expect(slice.lines.peek().h).toEqual([1 / 3, 2 / 3]);
  expect(editor.canvas.size.peek()).toEqual({ width: 200, height: 3040 });
  // The point between the fingers hasn't moved.
  expect(editor.canvas.place.peek()).toEqual({ x: 100, y: expect.closeTo(265 - 4 * 250, 9) });

  // The wheel does the same, and leaves the page to scroll once the picture is whole again.
  expect(gestures.wheel(0.01, { x: 25, y: 250 })).toBe(true);
  expect(gestures.wheel(0.01, { x: 25, y: 250 })).toBe(false);
  expect(gestures.wheel(4, { x: 25, y: 265 })).toBe(true);
  expect(editor.canvas.size.peek()).toEqual({ width: 200, height: 3040 });
  expect(editor.canvas.place.peek().y).toBeCloseTo(265 - 4 * 265, 9);

  editor.selectPanel('mask');
  await ready(editor);
  pinch();
  expect(marksOf(editor)).toEqual([]);
  // A second finger doesn't turn a mark into a pinch once it is under way.
  gestures.down(1, { x: 40, y: 1520 });
  // This is about 85 pixels from the start, too far for the gesture to become a zoom.
  gestures.move(1, [{ x: 100, y: 1580 }]);
  gestures.down(2, { x: 100, y: 1700 });
  gestures.up(2);
  gestures.up(1);
  const [left, top, right, bottom] = marksOf(editor)[0]!.rect;
  // The canvas is 200 wide for 1000 pixels of the picture, so 40 and 100 become 200 and 500, and
  // the mark again reaches one further.
  expect([left, right].map((share) => share * 1000)).toEqual([199, 501]);
  expect([top, bottom].map((share) => share * 15_200)).toEqual([7599, 7901]);
  // Further away from the picture a finger scrolls the page.
  stroke(editor, [
    [-60, 1500],
    [100, 1600],
  ]);
  expect(marksOf(editor)).toHaveLength(1);
});

test('on a canvas that is not quite of the shape of the picture nothing stays bare at the edge', async () => {
  const { editor } = await testEditor();
  editor.selectPanel('mask');
  // The picture would be 50 × 37.5 pixels, which the canvas rounds.
  editor.setRoom({ width: 50, height: 50, pixelRatio: 1 });
  await ready(editor);
  // Ends beyond the lower right corner, so the mark is held at the canvas's edge. Were the factor
  // of the width, 400/50 = 8, also used for a height rounded to 37, the mark would stop near 296
  // of 300 pixels.
  stroke(editor, [
    [30, 20],
    [60, 60],
  ]);
  const [, , right, bottom] = marksOf(editor)[0]!.rect;
  expect([right >= 1, bottom >= 1]).toEqual([true, true]);
});
