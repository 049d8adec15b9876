/*
 * Runs 500 random courses of editing against a service that loses requests and answers, and
 * compares its text blocks with what was wished for. `edit` keeps the wishes in `titles` while the
 * handler changes `blocks`, so both sides are recorded apart. The dice start from the seed, so the
 * number in a failure message plays the same course again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { dice } from '../../test-dice.ts';
import { BlockEditorState } from './blocks/block-editor-state.ts';
import { openService } from './test-card.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const lost: TestAnswer = { fault: 'socket' };

/** Somebody adds blocks, writes into them and deletes them, until it is done; gives what is wrong in the end. */
async function edit(seed: number) {
  const roll = dice(seed);
  const oneOf = <T>(all: readonly T[]) => all[Math.floor(roll() * all.length)]!;
  let isBad = false;
  let lastId = 10;
  const { open, blocks, faults } = await openService(({ method, url, json }) => {
    // On a good line the fate is 1, which is above all limits below, so nothing gets lost.
    const fate = isBad ? roll() : 1;
    if (method === 'GET') return fate < 0.25 ? lost : undefined;
    const place = blocks.findIndex(({ block_id }) => url.pathname.endsWith(`/blocks/${block_id}`));
    if (method === 'POST' && !url.pathname.endsWith('/blocks')) {
      if (fate < 0.4) faults.push(fate < 0.2 ? 'unheard' : 'lost');
      return undefined;
    }
    // Lost on the way there: the blocks are still untouched. Further down, a fate from 0.2 to 0.4
    // loses the answer after the change is made, which the editor cannot tell from this case.
    if (fate < 0.2) return lost;
    if (method === 'POST')
      blocks.push({ ...structuredClone(json as object), block_id: ++lastId, enabled: true });
    else blocks.splice(place, place < 0 ? 0 : 1);
    return fate < 0.4 ? lost : { json: { ok: true, block_id: lastId } };
  });
  let editor = await open();
  const insist = async <T>(act: () => Promise<T | undefined>): Promise<T> => {
    // Six tries may fail, the seventh has a good line, so the loop comes to an end unless the
    // action itself gives nothing.
    for (let tries = 0; ; tries++) {
      isBad = tries < 6;
      const work = act();
      // The clock is a fake one: without moving it, waits inside the action would never end.
      await vi.advanceTimersByTimeAsync(2000);
      const done = await work;
      isBad = true;
      if (done !== undefined) return done;
    }
  };
  const titles = new Map<number, string | undefined>([[1, '你好']]);
  for (let step = 0; step < 8; step++) {
    const what = roll();
    // The extra 1 makes the first block a likelier choice. It is never deleted, so there is
    // something to write into.
    const id = what < 0.35 ? await insist(() => editor.addBlock('text', {})) : oneOf([...titles.keys(), 1]);
    if (!titles.has(id)) titles.set(id, undefined);
    // Only what the card shows can be opened.
    const block = editor.data.value?.blockById(id);
    if (what > 0.9) {
      editor.close();
      isBad = false;
      editor = await open();
      await editor.restore();
    } else if (block && what > 0.75 && id !== 1) {
      await insist(() => new BlockEditorState(editor, block).delete());
      titles.delete(id);
    } else if (block) {
      editor.queueBlockChange(id, { config: { title: `${step}` } });
      titles.set(id, `${step}`);
      // From nothing to almost 1500 ms, so the next step comes at different moments of saving.
      await vi.advanceTimersByTimeAsync(roll() * 1500);
    }
  }
  isBad = false;
  await editor.flushSave();
  await vi.advanceTimersByTimeAsync(3000);
  editor.close();
  const texts = blocks.filter(({ block_type }) => block_type === 'text');
  const saved = texts.map(({ block_id, config }) => [block_id, (config as { title?: string }).title]);
  return { saved, wished: [...titles] };
}

test('over a bad line each block of a card is there once, with the words typed last', async () => {
  for (let seed = 1; seed <= 500; seed++) {
    const { saved, wished } = await edit(seed);
    // The order counts too: a Map keeps the order in which blocks were added, as the service does
    // by pushing them.
    expect(saved, `course ${seed}`).toEqual(wished);
  }
});
