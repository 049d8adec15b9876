/*
 * Tests what `VersionHistoryState` stores and tells the user when typed words are still unsaved or
 * answers get lost. Each test gives the fake service a handler that replies or fails by method and
 * path, and keeps in its own variables what the service has stored. The checks then compare that
 * with the errors and messages that came out.
 */
import { expect, test, vi } from 'vitest';
import { openService } from '../test-card.ts';
import { VersionHistoryState } from './version-history-state.ts';

/**
 * Vitest moves `vi.mock` above the imports, so the list that its factory uses has to be hoisted as
 * well. All tests here share it: empty it before counting.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../../ui/layers/messages.tsx', async (load) => ({
  ...(await load<object>()),
  showSnackMessage: (message: string) => said.push(message),
}));

test('a version is stored with the words typed last, or not at all', async () => {
  const titles: unknown[] = [];
  const { open, config, faults, recovered } = await openService(({ method, url }) => {
    if (!url.pathname.endsWith('/versions')) return undefined;
    // Notes the title that the service holds at this moment, which shows whether the typed words
    // got there before the version.
    if (method === 'POST') titles.push(config(1).title);
    return { json: { ok: true, items: titles.map((_, at) => ({ version_id: at + 1, manual: true })) } };
  });
  const editor = await open();
  const versions = new VersionHistoryState(editor);
  editor.queueBlockChange(1, { config: { title: '一' } });
  await versions.save('');
  // With this fault waiting, the next call must end in one error and no version, rather than store
  // the card without 二. The call after it stores 二.
  faults.push('unheard');
  editor.queueBlockChange(1, { config: { title: '二' } });
  await versions.save('');
  expect([titles, recovered.length]).toEqual([['一'], 1]);
  await versions.save('');
  expect(titles).toEqual(['一', '二']);
  editor.close();
});

test('a version whose answer is lost is there once, and told as saved only if it is', async () => {
  const stored = [{ version_id: 1, manual: true }];
  // `isListed`: the list can be read. `arrives`: a version gets stored although its answer is
  // lost, after which the list can't be read either, so the outcome stays open.
  const fate = { isListed: false, arrives: false };
  const { open } = await openService(({ method, url }) => {
    if (!url.pathname.endsWith('/versions')) return undefined;
    if (method === 'GET') return fate.isListed ? { json: { ok: true, items: stored } } : { fault: 'socket' };
    if (fate.arrives) stored.push({ version_id: stored.length + 1, manual: true });
    fate.isListed = !fate.arrives;
    return { fault: 'socket' };
  });
  const versions = new VersionHistoryState(await open());
  said.length = 0;
  const toldSaved = () => said.filter((message) => message === '已保存版本').length;
  // The list of versions has not loaded yet.
  await versions.save('');
  fate.isListed = true;
  await versions.save('');
  expect([toldSaved(), stored.length]).toEqual([0, 1]);

  fate.arrives = true;
  // The first tap stores version 2 but can't learn of it. The other two have to look before they
  // send anything, and as looking fails too, there are still two versions and no message.
  for (let tap = 0; tap < 3; tap++) await versions.save('');
  expect([toldSaved(), stored.length]).toEqual([0, 2]);
  // Now the same tap finds version 2 in the list and counts as saved without another request.
  fate.isListed = true;
  await versions.save('');
  expect([toldSaved(), stored.length]).toEqual([1, 2]);
});

test.each([
  { fate: 'arrived', errors: 0 },
  { fate: 'did not arrive', errors: 1 },
])('after a lost answer the list tells that restoring a version $fate', async ({ errors }) => {
  let isRestored = false;
  const { open, recovered, saves } = await openService(({ method, url }) => {
    if (!url.pathname.includes('/versions')) return undefined;
    if (method === 'POST') {
      isRestored = errors === 0;
      return { fault: 'socket' };
    }
    // The service also keeps the card as the last words have made it.
    const current = isRestored ? 1 : 2 + saves.length;
    // Version 2 is current at first, and saving the typed words once makes it 3. So 1 is current
    // only if the restore arrived.
    return {
      json: { ok: true, items: [1, 2, 3].map((id) => ({ version_id: id, current: id === current })) },
    };
  });
  const editor = await open();
  const versions = new VersionHistoryState(editor);
  await versions.load();
  editor.queueBlockChange(1, { config: { title: '一' } });
  await versions.restore(versions.reply.value!.items[0]!);
  expect(recovered).toHaveLength(errors);
  editor.close();
});
