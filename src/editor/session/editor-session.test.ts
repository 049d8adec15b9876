/*
 * Drives an `EditorSession` through picking, marking, slicing, joining and undoing, with helpers
 * that stand in for the editor's panels. Ids are given in the order in which pictures are made, so
 * the expected lists show which pictures stayed, which are new, and which numbers were used up.
 */
import { expect, test } from 'vitest';
import type { MaskMark } from '../pixels/mask-mark.ts';
import type { EditorImage } from './editor-image.ts';
import type { EditorSession } from './editor-session.ts';
import type { CollageRecipe, EditorSnapshot, MaskRecipe } from './recipes.ts';
import { photo, pickedWork, testSession } from './test-session.ts';

/**
 * The left edge tells the marks apart, so `marksOf` can list them as plain numbers.
 */
const markOf = (left: number) => ({ rect: [left, 0, 1, 1], width: 0 }) as unknown as MaskMark;
const marksOf = (recipe: unknown) => (recipe as MaskRecipe).marks.map(({ rect }) => rect[0]);
const ids = ({ images }: EditorSession) => images.peek().map(({ id }) => id);
const entries = (count: number) => Array.from({ length: count }, (_, index) => photo(index));

/** Cuts a picture in two, like the slice panel. */
function sliceInTwo(session: EditorSession, index: number): string | undefined {
  const image = session.images.peek()[index]!;
  // The parent is captured with its present recipe, so marks made before the cut stay in the
  // pieces. The two rectangles are [0, 0, 0.5, 1] and [0.5, 0, 1, 1].
  const pieces = [0, 0.5].map((left) =>
    session.newDerivedImage({
      kind: 'slice',
      recipe: { kind: 'slice', parent: image.capture(), rect: [left, 0, left + 0.5, 1] },
    }),
  );
  const message = session.replaceImages(index, pieces, 1);
  // A message means that the list was left alone, so only pieces that were taken in are marked as
  // edited.
  if (!message) for (const piece of pieces) session.markEdited(piece, 'slice');
  return message;
}

/** Makes a collage of all other pictures, like the collage panel. */
function join(session: EditorSession): EditorImage {
  const inputs = session.images.peek().filter(({ kind }) => kind !== 'collage');
  const look = { template: {}, settings: {} } as unknown as CollageRecipe;
  const recipe = { ...look, kind: 'collage', inputs: inputs.map((image) => image.capture()) } as const;
  const collage = session.newDerivedImage({ kind: 'collage', recipe });
  // Replaces nothing and inserts the collage in front. From then on `image(0)` is the collage, and
  // the other pictures are one place further on.
  session.replaceImages(0, [collage], 0);
  return collage;
}

/** The marks on each picture of the collage that this one contains. */
function marksInCollage({ recipe }: EditorSnapshot): readonly (readonly number[])[] {
  // Goes down through slices and masks to the collage, so marks on the collage itself aren't
  // listed. The picture must contain a collage, or the cast below fails.
  if (recipe?.kind === 'slice') return marksInCollage(recipe.parent);
  if (recipe?.kind === 'mask') return marksInCollage(recipe.base);
  return (recipe as CollageRecipe).inputs.map((input) => (input.recipe ? marksOf(input.recipe) : []));
}

test('no more pictures than the service takes, and no number is given twice', () => {
  const { session } = testSession({ edit: { max_outputs: 3 } });
  session.syncPickedImages(entries(3));
  // One of three pictures would become two, which makes 4.
  expect(sliceInTwo(session, 1)).toBe('发布图最多 3 张，现在会变成 4 张；先移除几张再试。');
  expect(ids(session)).toEqual(['i1', 'i2', 'i3']);
  session.removeImage(session.images.peek()[2]!);
  expect(sliceInTwo(session, 1)).toBeUndefined();
  // The refused pieces had already used up i4 and i5.
  expect(ids(session)).toEqual(['i1', 'i6', 'i7']);
  // The first picture can't go further left, so only the second move has an effect.
  session.moveImage(session.images.peek()[0]!, -1);
  session.moveImage(session.images.peek()[0]!, 1);
  expect(ids(session)).toEqual(['i6', 'i1', 'i7']);
  expect(session.editSummary).toEqual({ edited: true, tools: ['slice'] });
});

test('as many marks as wanted, of which the last can be taken back', () => {
  // A limit of 2.9 allows two steps back.
  const { session } = testSession({ edit: { mask: { undo_max: 2.9 } } });
  session.syncPickedImages(entries(1));
  const [image] = session.images.peek() as [never];
  const captured = [];
  for (const left of [1, 2, 3]) {
    session.addMark(image, markOf(left));
    captured.push(session.images.peek()[0]!.capture());
  }
  // From [1, 2, 3] back to [1, 2] and [1], then the third step is refused, and one step forward
  // gives [1, 2].
  const steps = [-1, -1, -1, 1].map((direction) => session.stepMarks(image, direction));
  expect(steps).toEqual([true, true, false, true]);
  expect(marksOf(session.images.peek()[0]!.recipe.peek())).toEqual([1, 2]);
  session.addMark(image, markOf(4));
  // A new mark ends the way forward, so the undone mark 3 can't return.
  expect(session.stepMarks(image, 1)).toBe(false);
  expect(marksOf(session.images.peek()[0]!.recipe.peek())).toEqual([1, 2, 4]);
  // Snapshots keep the marks of their moment, whatever is added or undone later.
  expect(captured.map(({ recipe }) => marksOf(recipe))).toEqual([[1], [1, 2], [1, 2, 3]]);
  session.clearHistories();
  expect(session.stepMarks(image, -1)).toBe(false);
});

test('a limit below nothing takes nothing back, and ends', () => {
  // `readEditorConfig` lets -3 through, so the session itself has to cope with it.
  const { session } = testSession({ edit: { mask: { undo_max: -3 } } });
  session.syncPickedImages(entries(1));
  session.addMark(session.images.peek()[0]!, markOf(1));
  expect(session.stepMarks(session.images.peek()[0]!, -1)).toBe(false);
});

test('the list follows the choice, and what was edited stays without coming twice', () => {
  const { session } = testSession();
  const [a, b, c] = ['a', 'b', 'c'].map(pickedWork) as [never, never, never];
  // The second call with the same choice adds nothing.
  for (const _ of [1, 2]) session.syncPickedImages([a, b, c]);
  expect(ids(session)).toEqual(['i1', 'i2', 'i3']);
  session.addMark(session.images.peek()[0]!, markOf(1));
  sliceInTwo(session, 1);
  session.syncPickedImages([a, b, c]);
  // The slices i4 and i5 stand for b while it stays selected, so b isn't added beside them.
  expect(ids(session)).toEqual(['i1', 'i4', 'i5', 'i3']);
  // Only c is removed: the others are edited.
  session.syncPickedImages([]);
  expect(ids(session)).toEqual(['i1', 'i4', 'i5']);
  // a is still there with its mark, and moves to the end. b is added again, as its slices have none.
  session.syncPickedImages([a, b, c]);
  expect(ids(session)).toEqual(['i4', 'i5', 'i1', 'i6', 'i7']);
  // A picture that was removed while selected doesn't come back by itself.
  session.removeImage(session.images.peek()[4]!);
  session.syncPickedImages([a, b, c]);
  expect(ids(session)).toEqual(['i4', 'i5', 'i1', 'i6']);
  // Once c has been deselected and the list updated, selecting it counts as a new choice, and it
  // comes back as i8.
  session.syncPickedImages([a, b]);
  session.syncPickedImages([a, b, c]);
  expect(ids(session)).toEqual(['i4', 'i5', 'i1', 'i6', 'i8']);
});

test('what is chosen again is published last, with its marks; all else keeps its place', () => {
  const { session } = testSession();
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(pickedWork) as [never, never, never, never];
  session.syncPickedImages([a, b, c, d]);
  const [first, second] = session.images.peek() as [EditorImage, EditorImage];
  session.addMark(first, markOf(1));
  sliceInTwo(session, 3);
  session.moveImage(second, 1);
  expect(ids(session)).toEqual(['i1', 'i3', 'i2', 'i5', 'i6']);
  // c and a were deselected and selected again before the list was updated.
  session.syncPickedImages([b, d, pickedWork('c'), pickedWork('a')]);
  expect(ids(session)).toEqual(['i2', 'i5', 'i6', 'i3', 'i1']);
  expect(marksOf(session.images.peek().at(-1)!.recipe.peek())).toEqual([1]);
});

test('pieces of which a part is hidden keep their picture out, wherever the mark was put', () => {
  const { session } = testSession();
  const images = () => session.images.peek();
  session.syncPickedImages([pickedWork('a'), pickedWork('b'), pickedWork('c')]);
  // The mark on a comes before the cut, the one on b after it and on one piece only. Both have to
  // keep the whole picture from being added again, so c is the only one beside the four pieces.
  session.addMark(images()[0]!, markOf(1));
  sliceInTwo(session, 0);
  sliceInTwo(session, 2);
  session.addMark(images()[3]!, markOf(1));
  session.syncPickedImages([pickedWork('a'), pickedWork('b'), pickedWork('c')]);
  expect(images()).toHaveLength(5);
  // An undone mark hides nothing.
  session.stepMarks(images()[3]!, -1);
  // With its mark undone, b is added whole, while the pieces of a still carry theirs.
  session.syncPickedImages([pickedWork('a'), pickedWork('b'), pickedWork('c')]);
  expect(
    images()
      .slice(4)
      .map(({ source }) => source.workId),
  ).toEqual(['b', 'c']);
});

test('a collage keeps what was hidden in it, and takes on what is hidden in its pictures since', () => {
  const { session } = testSession();
  const image = (place: number) => session.images.peek()[place]!;
  const [a, b] = [pickedWork('a'), pickedWork('b')];
  session.syncPickedImages([a, b]);
  for (const left of [1, 2]) session.addMark(image(0), markOf(left));
  // Mark 2 is undone before the collage is made, so the collage starts with mark 1 alone.
  session.stepMarks(image(0), -1);
  const collage = join(session);
  const marks = () => marksInCollage(image(0).capture());
  expect(marks()).toEqual([[1], []]);
  const before = collage.recipe.peek();
  // Undoing and redoing a mark that the collage already has must not add it twice, and even leaves
  // the same recipe object.
  session.stepMarks(image(1), -1);
  session.stepMarks(image(1), 1);
  expect(collage.recipe.peek()).toBe(before);
  // This mark was undone when the collage was made.
  session.stepMarks(image(1), 1);
  // The redone mark 2 was added to the collage, and undoing it on the picture doesn't take it out
  // there.
  session.stepMarks(image(1), -1);
  // b is removed and chosen again.
  session.removeImage(image(2));
  session.syncPickedImages([a]);
  session.syncPickedImages([a, b]);
  // The new b has another id in the list, but its snapshot is named by the source, so mark 3 still
  // finds b in the collage.
  session.addMark(image(2), markOf(3));
  expect(marks()).toEqual([[1, 2], [3]]);
  // Later marks also go below the collage's own marks, and into its slices.
  session.addMark(collage, markOf(4));
  session.addMark(image(2), markOf(5));
  expect([marks(), marksOf(collage.recipe.peek())]).toEqual([
    [
      [1, 2],
      [3, 5],
    ],
    [4],
  ]);
  // The collage itself is cut now, which moves picture a to place 2. Its mark 6 has to reach the
  // collage inside both pieces.
  sliceInTwo(session, 0);
  session.addMark(image(2), markOf(6));
  for (const place of [0, 1]) expect(marksInCollage(image(place).capture())[0]).toEqual([1, 2, 6]);
});

test('what is hidden on a piece alone is told of while a collage shows the whole picture', () => {
  const { session } = testSession();
  const image = (place: number) => session.images.peek()[place]!;
  session.syncPickedImages(entries(2));
  const collage = join(session);
  // Put on the whole picture, this mark also goes into the collage, so cutting the picture
  // afterwards leaves nothing bare.
  session.addMark(image(1), markOf(1));
  sliceInTwo(session, 1);
  expect(session.hasBareCollage).toBe(false);
  // This one is on a slice only, while the collage still shows the whole picture without it.
  session.addMark(image(2), markOf(2));
  expect(session.hasBareCollage).toBe(true);
  session.stepMarks(image(2), -1);
  expect(session.hasBareCollage).toBe(false);
  session.stepMarks(image(2), 1);
  // Removing the slice doesn't mean that its hidden part may show.
  session.removeImage(image(2));
  expect(session.hasBareCollage).toBe(true);
  session.removeImage(collage);
  // The new collage is made from the remaining slice, not from the whole picture. A mark on that
  // slice therefore reaches the collage, and nothing is bare.
  join(session);
  session.addMark(image(1), markOf(3));
  expect(session.hasBareCollage).toBe(false);
});
