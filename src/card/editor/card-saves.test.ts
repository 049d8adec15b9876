/*
 * Follows typed words from the editor to the service, on a clock that moves only when a test moves
 * it. Words go in through `BlockEditorState` or the editor's queue methods, wait out the pause of
 * `CardSaves`, and are then looked for in the service's records. Writing straight into those
 * records plays another phone, and replacing `phone.service` delays, loses or refuses requests.
 * Two tests take random steps on a bad line; the others follow one fixed course of events.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isSameValue } from '../../state/merge-rows.ts';
import { dice } from '../../test-dice.ts';
import { asJsonMap, asJsonMapList, asStringList, type JsonObject } from '../../values/json.ts';
import { BlockEditorState } from './blocks/block-editor-state.ts';
import { openService } from './test-card.ts';

// A save begins 600 ms after the last change, so the tests mostly move the clock by 700.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** An editor on a slow network that loses many requests and replies. */
async function openOnBadLine(roll: () => number) {
  let isBad = false;
  const { open, config, phone } = await openService();
  let pictures = 0;
  // `work` is different for each picture of a run, so a caption can be traced to its picture even
  // when places shift.
  const picture = (): JsonObject => ({ caption: '', work: `${++pictures}` });
  const images = () => asJsonMapList(config(3).images);
  const setImages = (next: readonly JsonObject[]) => Object.assign(config(3), { images: next });
  setImages([picture(), picture(), picture()]);
  const service = phone.service!;
  phone.service = async (request) => {
    const { method, url, json } = request;
    // Each way takes up to 900 ms. A fate below 0.1 loses the request before the service sees it;
    // from 0.1 to 0.2 the service does the work and only the answer is lost. On a good line the
    // fate is 1, and nothing is lost.
    const [there, back, fate] = [roll() * 900, roll() * 900, isBad ? roll() : 1];
    await new Promise((done) => setTimeout(done, there));
    if (fate < 0.1) return { fault: 'socket' };
    const before = images();
    const answer = await service(request);
    if (method === 'POST' && url.pathname.endsWith('/refs')) {
      // The new pictures are put behind those that were there when the request arrived, whatever
      // the service itself made of the list.
      setImages([...before, ...asStringList(asJsonMap(json).image_ids).map(picture)]);
    } else if (method === 'POST') {
      // Saving the list of pictures only changes their captions.
      const sent = images();
      // Captions go over by place, and a picture without a sent row keeps its own. So a list sent
      // with two rows for three pictures can't delete the third.
      setImages(before.map((one, place) => ({ ...one, caption: sent[place]?.caption ?? one.caption })));
    }
    await new Promise((done) => setTimeout(done, back));
    return fate < 0.2 ? { fault: 'socket' } : answer;
  };
  // Awaiting this at once would never end, since the replies need the clock to move. 9000 ms are
  // enough for five requests in a row at up to 1800 ms each.
  const opening = open();
  await vi.advanceTimersByTimeAsync(9000);
  const editor = await opening;
  isBad = true;
  // Half of the pauses stay under 400 ms, so that the next step falls into the pause in typing.
  // The others last up to 3000 ms, in which a save can start, fail or end.
  const pause = () => vi.advanceTimersByTimeAsync(roll() < 0.5 ? roll() * 400 : roll() * 3000);
  // A request draws its fate when it starts, so one that is under way can still be lost. The first
  // 20 seconds let those end, and the flush then sends what is left on a good line. It isn't
  // awaited because it needs the clock too.
  const finish = async () => {
    isBad = false;
    await vi.advanceTimersByTimeAsync(20_000);
    void editor.flushSave();
    await vi.advanceTimersByTimeAsync(20_000);
    editor.close();
  };
  return { editor, config, images, pause, finish };
}

const starts = Array.from({ length: 15 }, (_, start) => start + 1);

test('on a bad line a list always shows what was typed, and the service has it in the end', async () => {
  for (const start of starts) {
    const roll = dice(start);
    const { editor, config, pause, finish } = await openOnBadLine(roll);
    const form = new BlockEditorState(editor, editor.blockById(2)!);
    let typed = form.rows('items');
    for (let step = 0; step < 25; step++) {
      const [row, wish] = [Math.floor(roll() * typed.length), roll()];
      // About 70% of the steps type, 15% add a row, 7% delete one and the rest only wait. With an
      // empty list, a step that would type adds a row instead, and the last row is never deleted.
      if (wish < 0.7 && typed.length > 0) {
        const field = roll() < 0.5 ? 'title' : 'price';
        // One time in five a blank is typed, which the service may take away from the end of a
        // text. That is why the lists are compared by `isSameValue`.
        form.setInRow('items', row, field, `${typed[row]![field] ?? ''}${roll() < 0.2 ? ' ' : step}`);
      } else if (wish < 0.85) form.addRow('items');
      else if (wish < 0.92 && typed.length > 1) form.deleteRow('items', row);
      // Read before the clock moves: the check after the pause then shows whether a reply or a
      // reading has changed anything under the user's hands.
      typed = form.rows('items');
      await pause();
      expect(isSameValue(form.rows('items'), typed), `start ${start}, step ${step}`).toBe(true);
    }
    await finish();
    expect(isSameValue(config(2).items, typed), `start ${start}`).toBe(true);
    form.close();
  }
});

test('on a bad line words stay with their pictures while others come and go', async () => {
  for (const start of starts) {
    const roll = dice(start);
    const { editor, images, pause, finish } = await openOnBadLine(roll);
    const form = new BlockEditorState(editor, editor.blockById(3)!);
    // Kept by `work` and not by place, as adding and deleting move the places.
    const typed = new Map<unknown, string>();
    for (let step = 0; step < 20; step++) {
      const rows = form.rows('images');
      const [place, wish] = [Math.floor(roll() * rows.length), roll()];
      if (wish < 0.6 && rows.length > 0) {
        // The step is added to the caption that the form shows: steps 3 and 7 at one picture make
        // "37". A caption that was lost or went to a neighbour in between would show in the end.
        typed.set(rows[place]!.work, `${rows[place]!.caption}${step}`);
        form.setInRow('images', place, 'caption', `${rows[place]!.caption}${step}`);
      } else if (wish < 0.75) void form.addImages({ files: [], imageIds: [`${step}`] });
      else if (wish < 0.9 && rows.length > 0) void form.deleteImage(place);
      await pause();
    }
    await finish();
    // Starts from the pictures that the service ended up with, so a deletion or addition that got
    // lost doesn't matter. Only the captions count: the last one typed, or an empty one where
    // nothing was.
    const wanted = images().map((one) => ({ ...one, caption: typed.get(one.work) ?? '' }));
    expect(images(), `start ${start}`).toEqual(wanted);
    form.close();
  }
});

test('a list goes out with what another phone has made of it meanwhile', async () => {
  const { open, config } = await openService();
  const form = new BlockEditorState(await open(), (await open()).blockById(2)!);
  Object.assign(config(2), { items: [{ title: '单人', price: '350' }, { title: '双人' }] });
  // The form still has the price 300 and a single row. The list is read again before it goes out,
  // and the typed title is laid over the new price 350 and the second row.
  form.setInRow('items', 0, 'title', '单人照');
  await vi.advanceTimersByTimeAsync(700);
  const items = [{ title: '单人照', price: '350' }, { title: '双人' }];
  expect([config(2).items, form.rows('items')]).toEqual([items, items]);
});

test('who closes the app right after typing into a list has it saved: nothing is asked before', async () => {
  const { open, config, phone } = await openService();
  const editor = await open();
  const service = phone.service!;
  // Readings never get an answer here, so a save that waited for one would not arrive.
  phone.service = (request) => (request.method === 'GET' ? new Promise(() => {}) : service(request));
  void editor.refresh();
  await vi.advanceTimersByTimeAsync(0);
  editor.queueBlockChange(2, { config: { items: [{ title: '双人' }] } });
  // Set before the listeners are told, because the flush that they start looks at it: in the
  // foreground a list is read again before it is sent.
  phone.isInForeground = false;
  for (const tell of phone.paused) tell();
  // No time passes, so it is leaving the app that sends the words, not the timer of 600 ms.
  await vi.advanceTimersByTimeAsync(0);
  expect(config(2).items).toEqual([{ title: '双人' }]);
});

test('the text of the shared link that was not touched here stays as another phone has written it', async () => {
  const { open, page } = await openService();
  page.share = { title: '旧', description: '旧' };
  const editor = await open();
  // Written after the editor was opened, which therefore still knows the old description. The
  // texts of the link are always read again before they are sent.
  page.share = { title: '旧', description: '新' };
  editor.queueShareChange({ title: '我' });
  await vi.advanceTimersByTimeAsync(700);
  expect(page.share).toEqual({ title: '我', description: '新' });
});

test('captions stay with their pictures when another phone has deleted one', async () => {
  const { open, config } = await openService();
  const images = ['甲', '乙', '丙'].map((caption) => ({ id: `${caption}1`, caption }));
  Object.assign(config(3), { images });
  const form = new BlockEditorState(await open(), (await open()).blockById(3)!);
  Object.assign(config(3), { images: [images[0], images[2]] });
  // The form still shows three pictures. Matched by id, "丙丙" finds its picture at place 1 of the
  // service's list, and "乙乙" goes with the deleted one; matched by place, "乙乙" would land at the
  // wrong picture.
  form.setInRow('images', 1, 'caption', '乙乙');
  form.setInRow('images', 2, 'caption', '丙丙');
  await vi.advanceTimersByTimeAsync(700);
  expect(config(3).images).toEqual([images[0], { ...images[2], caption: '丙丙' }]);
});

test('what was typed without a network goes over the same setting of another phone, and over no other', async () => {
  const { open, config, loseNetwork } = await openService();
  const editor = await open();
  const findNetwork = loseNetwork({ arrives: false });
  editor.queueBlockChange(1, { config: { title: '甲' }, enabled: false });
  await vi.advanceTimersByTimeAsync(700);
  Object.assign(config(1), { title: '乙', text: '乙' });
  findNetwork();
  await editor.flushSave();
  const block = editor.blockById(1);
  expect([config(1), block.config, block.isEnabled]).toEqual([
    ...Array(2).fill({ title: '甲', text: '乙' }),
    false,
  ]);
  expect([editor.saves.isOffered.value, editor.status.value]).toEqual([false, 'saved']);
});

test('what the service took last from here is nobody else’s word', async () => {
  const { open, config, saves, phone } = await openService();
  const editor = await open();
  const service = phone.service!;
  // The first title arrives; after that everything fails, readings too. So only
  // `settle('arrived')` can note "一" as the base of "一二", and the next reading doesn't take it for
  // a change made elsewhere.
  phone.service = (request) => (saves.length > 0 ? { fault: 'socket' } : service(request));
  for (const title of ['一', '一二']) {
    editor.queueBlockChange(1, { config: { title } });
    await vi.advanceTimersByTimeAsync(700);
  }
  phone.service = service;
  await editor.flushSave();
  expect([config(1).title, editor.saves.isOffered.value]).toEqual(['一二', false]);
});

test('a row that came from another device can be changed; what was refused stays in its open form alone', async () => {
  const { open, config, blocks, faults } = await openService();
  const form = new BlockEditorState(await open(), (await open()).blockById(2)!);
  const rows = () => form.rows('items');
  form.addRow('items');
  await vi.advanceTimersByTimeAsync(700);
  blocks[1]!.config = { items: [...asJsonMapList(config(2).items), { title: '双人' }] };
  await form.editor.refresh();
  // Two saves in a row at the row from the other device: the second has to build on what the first
  // has left.
  for (const price of ['5', '50']) {
    form.setInRow('items', 2, 'price', price);
    await vi.advanceTimersByTimeAsync(700);
  }
  const saved = [{ title: '单人', price: '300' }, {}, { title: '双人', price: '50' }];
  expect([rows(), config(2).items]).toEqual([saved, saved]);
  faults.push({ status: 400, json: { ok: false, code: 'bad', message: '太长' } });
  form.setInRow('items', 0, 'price', '三百元整');
  await vi.advanceTimersByTimeAsync(700);
  expect([rows()[0]!.price, asJsonMapList(config(2).items)[0]!.price]).toEqual(['三百元整', '300']);
  form.close();
  // The refused price was only in `inForm`; the block outside its form shows the record, which has
  // the saved one.
  expect(asJsonMapList(form.editor.blockById(2)?.config.items)[0]!.price).toBe('300');
});

test('a text that is refused stands in its form alone, until it is saved', async () => {
  const { open, faults, header, page } = await openService();
  const editor = await open();
  faults.push({ status: 400, json: { ok: false, code: 'bad', message: '太长' } });
  editor.queueHeaderChange({ headline: '太长的一句话', align: 'center' });
  await vi.advanceTimersByTimeAsync(700);
  // Empty only if neither the shown card nor the service has the refused text.
  expect([
    editor.header.headline || page.headline,
    editor.saves.part('header').inForm.value.headline,
  ]).toEqual(['', '太长的一句话']);
  editor.queueHeaderChange({ headline: '一句话', align: 'center' });
  await vi.advanceTimersByTimeAsync(700);
  expect([editor.header.headline, page.headline, header.align]).toEqual(['一句话', '一句话', 'center']);
});

test('who types on while a text is refused goes on from there', async () => {
  const { open, config, phone } = await openService();
  const form = new BlockEditorState(await open(), (await open()).blockById(1)!);
  const { service } = phone;
  phone.service = async ({ method }) => {
    await new Promise((done) => setTimeout(done, method === 'POST' ? 500 : 0));
    // Only the first save is refused. It leaves at 600 ms and is answered at 1100, while the
    // shorter title is typed at 700. As that differs from what was sent, `settle` keeps it as
    // typed, and it goes out at 1300.
    phone.service = service;
    return { status: 400, json: { ok: false, code: 'bad', message: '太长' } };
  };
  form.setConfigValue('title', '太长的一句话');
  await vi.advanceTimersByTimeAsync(700);
  form.setConfigValue('title', '太长的');
  await vi.advanceTimersByTimeAsync(500);
  expect(form.text('title')).toBe('太长的');
  await vi.advanceTimersByTimeAsync(700);
  expect(config(1).title).toBe('太长的');
});

test('what was refused together with a text is saved once that text is corrected', async () => {
  const { open, faults, header, page } = await openService();
  const editor = await open();
  faults.push({ status: 400, json: { ok: false, code: 'bad', message: '太长' } });
  editor.queueHeaderChange({ headline: '太长的一句话', align: 'center' });
  await vi.advanceTimersByTimeAsync(700);
  // The bio isn't among the refused settings, so it goes out alone, and the alignment stays
  // refused with the headline.
  editor.queueHeaderChange({ bio: '简介' });
  await vi.advanceTimersByTimeAsync(700);
  expect([page.headline, page.bio, header.align]).toEqual(['', '简介', 'left']);
  // Correcting one refused setting brings back all of them: the alignment goes out again although
  // nobody touched it.
  editor.queueHeaderChange({ headline: '一句话' });
  await vi.advanceTimersByTimeAsync(700);
  expect([page.headline, header.align]).toEqual(['一句话', 'center']);
});

test('words typed right after the return to the app wait for what was changed elsewhere', async () => {
  const { open, config, blocks, phone } = await openService();
  const form = new BlockEditorState(await open(), (await open()).blockById(2)!);
  blocks[1]!.config = { items: [...asJsonMapList(config(2).items), { title: '双人' }] };
  const service = phone.service!;
  phone.service = async (request) => {
    if (request.method === 'GET') await new Promise((done) => setTimeout(done, 2000));
    return service(request);
  };
  void form.editor.refresh();
  // The pause in typing ends at 600 ms, but the reading takes 2000. Sent by then, the list would
  // lack the row "双人".
  form.setInRow('items', 0, 'price', '350');
  await vi.advanceTimersByTimeAsync(9000);
  expect(config(2).items).toEqual([{ title: '单人', price: '350' }, { title: '双人' }]);
});

test('words that an earlier build has stored can be restored, also those in a block that was deleted elsewhere', async () => {
  const { open, phone, config, blocks } = await openService();
  const [one, two] = [{ title: '单人', price: '300' }, { title: '双人' }];
  // Neither entry has `words`, so `readDraft` takes them as older drafts. For block 2 the list
  // `before` becomes the base, which lets the price 350 be joined with the row added since; block
  // 7 isn't on the card, so its words need a new block.
  const data = {
    2: { config: { items: [{ ...one, price: '350' }] }, lists: { 'config.items': { before: [one] } } },
    7: { deleted: { block_id: 7, block_type: 'text', enabled: true, config: { title: '旧' } } },
  };
  phone.storage.values.set('mini_draft_creator_card~1', JSON.stringify({ version: 'v1', data }));
  config(2).items = [one, two];
  const editor = await open();
  expect(editor.saves.isOffered.value).toBe(true);
  await editor.restore();
  await vi.advanceTimersByTimeAsync(0);
  expect([config(2).items, blocks.at(-1)?.config, editor.saves.isOffered.value]).toEqual([
    [{ ...one, price: '350' }, two],
    { title: '旧' },
    false,
  ]);
});

test('a stored draft is offered until all that it holds was typed anew', async () => {
  const { open, phone, config } = await openService();
  const data = { 1: { config: { title: '旧', text: '旧文' } } };
  phone.storage.values.set('mini_draft_creator_card~1', JSON.stringify({ version: 'v1', data }));
  const editor = await open();
  const offered: boolean[] = [];
  // After the new title the stored text is still on offer; once a text is typed too, nothing of
  // the draft is left.
  for (const change of [{ title: '新' }, { text: '新文' }]) {
    editor.queueBlockChange(1, { config: change });
    await vi.advanceTimersByTimeAsync(700);
    offered.push(editor.saves.isOffered.value);
  }
  expect([offered, config(1)]).toEqual([[true, false], { title: '新', text: '新文' }]);
});
