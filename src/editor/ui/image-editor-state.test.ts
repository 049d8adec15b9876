/*
 * Tests the image editor's state together with a session, using workers whose answers can be held
 * back or made to fail. Most tests follow one pattern: choose a panel, wait until the editor is
 * ready, act, then compare the session's recipes with what the stage or the previews show. Recipes
 * change at once while drawing comes later, so results of drawing are polled with waitFor.
 * Pictures carry names or texts that tell which plan and marks they were drawn from.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { deferred } from '../../platform/test-dependencies.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import type { PicturePlan } from '../pixels/picture-plan.ts';
import type { PictureWork } from '../pixels/picture-work.ts';
import type { EditorImage } from '../session/editor-image.ts';
import type { MaskRecipe } from '../session/recipes.ts';
import { photo, pickedWork, screenPicture, testSession } from '../session/test-session.ts';
import { ImageEditorState } from './image-editor-state.ts';
import { stageRoom } from './stage-room.ts';
import { ready, stroke, testEditor } from './test-editor.ts';

/**
 * Vitest moves vi.mock above the imports, so the object that its factory returns has to be hoisted
 * as well.
 */
const dialogs = vi.hoisted(() => ({ showTwoWayDialog: vi.fn() }));
vi.mock('../../ui/layers/dialogs.tsx', () => dialogs);

/** A picture that can be recognised by its name. */
const named = (name: string) => Object.assign(screenPicture(400, 300), { name });

/** A mark over a face. */
const face = [
  [10, 10],
  [90, 90],
] as const;

/** A worker whose pictures are named after what they show. It waits for the promises in `gates`. */
function slowWork() {
  // What the worker has open, shared by both methods: opening a copy empties the marks, and
  // marking changes them.
  let copy = '';
  const marks: MaskMark[] = [];
  const gates: Promise<void>[] = [];
  return {
    gates,
    work: {
      async openCopy(plan: PicturePlan) {
        // Takes the next gate, if there is one. With an empty list this awaits undefined and goes
        // on at once.
        await gates.shift();
        copy = plan.kind === 'file' ? await plan.file.text() : plan.kind;
        marks.length = 0;
      },
      async mark(keep: number, added: readonly MaskMark[]) {
        // Keeps the first marks and replaces the rest. With three marks, a keep of 2 and nothing
        // added, two are left.
        marks.splice(keep, marks.length, ...added);
        // The name is fixed before the wait, so a late answer still tells what was asked for and
        // not what was marked since.
        const text = `${copy} ${marks.length}`;
        await gates.shift();
        return named(text);
      },
    },
  };
}

test('whatever arrives late, the screen shows the selected picture with all of its marks', async () => {
  const { gates, work } = slowWork();
  const { editor, session } = await testEditor(2, { work });
  const [first, second] = session.images.peek() as [never, never];
  const shown = () => (editor.stage.shown.peek()?.picture as unknown as { name: string })?.name;
  const slow = deferred<void>();
  // The gate is in place before anything is selected, so that the stroke below comes while the
  // worker is still held up.
  gates.push(slow.promise);
  editor.selectPanel('mask');
  editor.select(second);
  stroke(editor, face);
  slow.resolve();
  await ready(editor);
  // The mark was ignored, as its picture was still loading.
  expect([session.hasEdits.peek(), editor.stage.shown.peek()?.image]).toEqual([false, second]);

  // Three quick marks, the last undone before the first is drawn.
  const late = deferred<void>();
  gates.push(late.promise);
  // The strokes span 10 to 90, 110 to 190 and 210 to 290, so they lie side by side without
  // touching.
  for (const left of [10, 110, 210])
    stroke(editor, [
      [left, 10],
      [left + 80, 90],
    ]);
  expect(editor.stage.pendingMarks.peek()).toHaveLength(3);
  editor.mask.undo(second);
  late.resolve();
  // Three marks less the undone one gives a picture named after two.
  await vi.waitFor(() => expect(shown()).toBe('400x300 2'));
  editor.select(first);
  await ready(editor);
  expect(editor.stage.shown.peek()?.image).toBe(first);
  editor.select(second);
  // Coming back to the picture has to bring both marks back, although another one was on stage in
  // between.
  await vi.waitFor(() => expect(shown()).toBe('400x300 2'));
});

test('a mark that cannot be drawn is taken back, so that nobody takes it for hidden', async () => {
  let failures = 0;
  const mark = async (_keep: number, added: readonly MaskMark[]) => {
    // The first two calls that add marks fail and later ones succeed. Calls without marks neither
    // fail nor count.
    if (added.length > 0 && failures++ < 2) throw new Error('No room.');
    return named('');
  };
  const { editor } = await testEditor(1, { work: { mark } });
  editor.selectPanel('mask');
  await ready(editor);
  stroke(editor, face);
  const recipe = () => editor.selected.peek()!.recipe.peek() as MaskRecipe;
  expect(recipe().marks).toHaveLength(1);
  await vi.waitFor(() => expect(recipe().marks).toHaveLength(0));
  stroke(editor, face);
  await vi.waitFor(() => expect(editor.stage.pendingMarks.peek()).toHaveLength(0));
  // The pending list is empty by now, so the recipe is what tells that this mark was drawn and not
  // taken back.
  expect(recipe().marks).toHaveLength(1);
});

test('whoever goes on before a mark has been drawn keeps it, and no worker runs on', async () => {
  let breakOff = () => {};
  let running = 0;
  const mark = async (_keep: number, added: readonly MaskMark[]) => {
    running++;
    // The promise runs its callback at once, so breakOff can already reject this call when the
    // test sees it counted.
    if (added.length > 0)
      await new Promise<void>((_, reject) => (breakOff = () => reject(new Error('Ended.'))));
    return named('');
  };
  const { editor, session } = await testEditor(1, { work: { mark, end: () => breakOff() } });
  editor.selectPanel('mask');
  await ready(editor);
  // Getting ready has drawn the picture without marks, which must not count here.
  running = 0;
  stroke(editor, face);
  await vi.waitFor(() => expect(running).toBe(1));
  editor.close();
  // Leaves time for another attempt, which would raise the count to 2.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(running).toBe(1);
  // Ending the worker rejects the drawing, yet unlike a failed drawing this leaves the mark in the
  // recipe.
  expect((session.images.peek()[0]!.recipe.peek() as MaskRecipe).marks).toHaveLength(1);
});

test('a mark that was taken back never shows on, even when the picture without it cannot be drawn', async () => {
  let isBroken = false;
  const mark = async () => {
    if (isBroken) throw new Error('No room.');
    return named('');
  };
  const { editor } = await testEditor(1, { work: { mark } });
  editor.selectPanel('mask');
  await ready(editor);
  stroke(editor, face);
  await vi.waitFor(() => expect(editor.stage.pendingMarks.peek()).toHaveLength(0));
  // Set after the mark was drawn, so that it is the drawing without it that fails.
  isBroken = true;
  const image = editor.selected.peek()!;
  editor.mask.undo(image);
  await vi.waitFor(() => expect(editor.message.peek()).not.toBe(''));
  // Both must be empty, as the last picture that was drawn still has the mark on it.
  expect([editor.picture.peek(), image.preview.peek()]).toEqual([undefined, undefined]);
  isBroken = false;
  editor.select(image);
  await vi.waitFor(() => expect(editor.stage.shown.peek()?.marks).toEqual([]));
});

test('pieces take the place of their picture, and a collage of them comes first', async () => {
  const { editor, session } = await testEditor();
  const kinds = () => session.images.peek().map(({ kind }) => kind);
  editor.selectPanel('slice');
  await ready(editor);
  // Two calls at once must cut the picture a single time, giving three pieces and not more.
  await Promise.all([editor.slice.apply(), editor.slice.apply()]);
  expect([kinds(), editor.selected.peek()?.id]).toEqual([['slice', 'slice', 'slice', ''], 'i3']);
  editor.selectPanel('collage');
  await editor.collage.apply();
  expect(kinds()).toEqual(['collage', 'slice', 'slice', 'slice', '']);
  // The three pieces and the other picture. The collage itself is not among its own inputs.
  expect(editor.collage.inputs.peek()).toHaveLength(4);
  editor.remove(session.images.peek()[0]!);
  expect(editor.selected.peek()?.kind).toBe('slice');
});

test('a collage that was arranged stays for the next time, and nobody goes on without deciding on it', async () => {
  const { editor, session } = await testEditor(2);
  const ask = dialogs.showTwoWayDialog;
  editor.collage.selectCell(1);
  // Selecting a cell is no arranging, so there is nothing to ask about.
  expect(session.settle()).toBeUndefined();
  editor.collage.swapCells(0, 1);
  editor.collage.change({ margin: 20 });
  editor.close();
  // A second editor on the same session: look and arrangement live on in the session, while the
  // selected cell belongs to the closed editor.
  const again = new ImageEditorState(session, stageRoom(400, 2000, 1));
  onTestFinished(() => again.close());
  expect([again.collage.look.peek().margin, again.collage.arrangement.peek()]).toMatchObject([
    20,
    { cells: [1, 0], selectedCell: -1 },
  ]);

  // Undefined is a dialog closed without an answer and keeps the user here. False declines the
  // collage and lets them go on.
  for (const [answer, goesOn] of [
    [undefined, false],
    [false, true],
  ]) {
    ask.mockResolvedValueOnce(answer);
    expect(await session.settle()).toBe(goesOn);
  }
  ask.mockResolvedValue(true);
  // Making the collage fails before it is marked as made, so settling gives false and the next
  // call asks again.
  vi.spyOn(session.previews, 'prepare').mockRejectedValueOnce(new Error('No room.'));
  expect([await session.settle(), again.message.peek()]).toEqual([false, '图片读取失败，请稍后再试。']);
  expect([await session.settle(), session.images.peek()[0]!.kind]).toEqual([true, 'collage']);
  expect(session.settle()).toBeUndefined();
  // With other pictures the arrangement is reset, which is no change by the user.
  session.removeImage(session.images.peek()[1]!);
  // After the reset the first cell shows picture 0 again, and there is nothing to settle.
  expect([again.collage.arrangement.peek().cells[0], session.settle()]).toEqual([0, undefined]);
});

test('what would be too many is refused before anything is drawn, until some are removed', async () => {
  const cut = vi.fn<PictureWork['cut']>(async (_parent, rects) => rects.map(() => screenPicture()));
  const { editor, session } = await testEditor(3, { edit: { max_outputs: 4 }, work: { cut } });
  editor.selectPanel('slice');
  await ready(editor);
  await editor.slice.apply();
  // Three pictures, less the one that is cut, plus its three pieces make 5. With one removed it is
  // 2 - 1 + 3 = 4, which fits.
  expect(editor.message.peek()).toBe('发布图最多 4 张，现在会变成 5 张；先移除几张再试。');
  expect(cut).not.toHaveBeenCalled();
  editor.remove(session.images.peek()[2]!);
  expect(editor.message.peek()).toBe('');
  await editor.slice.apply();
  expect(session.images.peek()).toHaveLength(4);
});

test('a mark that is still being drawn is on the pieces all the same', async () => {
  const { gates, work } = slowWork();
  const cut = vi.fn<PictureWork['cut']>(async (_parent, rects) => rects.map(() => screenPicture()));
  const { editor } = await testEditor(1, { work: { ...work, cut } });
  editor.selectPanel('slice');
  await ready(editor);
  const late = deferred<void>();
  gates.push(late.promise);
  const mark = { rect: [0, 0, 1, 1], width: 0 } as unknown as MaskMark;
  editor.session.addMark(editor.selected.peek()!, mark);
  // Finishes while the gate is still closed, so the pieces can't depend on the marked picture
  // being drawn first.
  await editor.slice.apply();
  expect(cut.mock.lastCall?.[0]).toMatchObject({ kind: 'mask', marks: [mark] });
  late.resolve();
});

test('a collage that was seen before shows what is hidden in its pictures since', async () => {
  const lookOf = async (plan: PicturePlan) => {
    if (plan.kind === 'file') return plan.file.text();
    // A collage's plan contains those of its pictures, so searching the whole text finds marks at
    // any depth.
    return JSON.stringify(plan).includes('"marks"') ? 'covered' : 'bare';
  };
  let onStage = '';
  const work = {
    preview: async (plan: PicturePlan) => screenPicture(400, 300, await lookOf(plan)),
    async openCopy(plan: PicturePlan) {
      onStage = await lookOf(plan);
    },
    mark: async () => screenPicture(400, 300, onStage),
  };
  const { editor, session } = await testEditor(2, { work });
  await editor.collage.apply();
  const [collage, photo] = session.images.peek() as [EditorImage, EditorImage];
  editor.selectPanel('mask');
  await ready(editor);
  // Making the collage has selected it, so this is the collage on stage and not a photo.
  expect(onStage).toBe('bare');
  editor.select(photo);
  await ready(editor);
  editor.mask.change({ effect: 'solid' });
  stroke(editor, face);
  editor.select(collage);
  await ready(editor);
  expect(onStage).toBe('covered');
  // The preview names the recipe that it was drawn from. Being the same object as the present one
  // shows that it has caught up.
  await vi.waitFor(() => expect(collage.preview.peek()?.recipe).toBe(collage.recipe.peek()));
  expect(await collage.preview.peek()?.picture.drawn.blob.text()).toBe('covered');
});

test('a collage asks again for what did not come, and leaves out only what cannot be read', async () => {
  // The first file answers with an error until its entry is replaced below, while the HEIC photo
  // stays unreadable throughout.
  const files: Record<string, string | number> = { '/a': 503 };
  const { session } = testSession({ details: { a: { image_url: '/a' } }, files });
  session.syncPickedImages([pickedWork('a'), photo(1, 'HEIC')]);
  const editor = new ImageEditorState(session, stageRoom(400, 2000, 1));
  onTestFinished(() => editor.close());
  onTestFinished(session.previews.follow());
  await ready(editor);
  await editor.collage.apply();
  expect([editor.message.peek(), session.images.peek().length]).toEqual(['图片加载失败。', 2]);
  files['/a'] = '400x300';
  await editor.collage.apply();
  const [collage, work] = session.images.peek();
  // Arrays have to match in length here, so this also shows that the unreadable photo was left
  // out.
  expect(collage!.recipe.peek()).toMatchObject({ inputs: [{ source: { workId: 'a' } }] });
  // Making the collage retries missing previews, so the picture itself appears as well.
  await vi.waitFor(() => expect(work!.preview.peek()).toBeDefined());
});
