import { expect, test, vi } from 'vitest';
import { openService } from '../test-card.ts';
import { VersionHistoryState } from './version-history-state.ts';

vi.mock('../../../ui/layers/messages.tsx', async (load) => ({
  ...(await load<object>()),
  showSnackMessage: () => {},
}));

test('a version is stored with the words typed last, or not at all', async () => {
  const titles: unknown[] = [];
  const { open, config, faults, recovered } = await openService(({ method, url }) => {
    if (!url.pathname.endsWith('/versions')) return undefined;
    if (method === 'POST') titles.push(config(1).title);
    return { json: { ok: true, items: titles.map((_, at) => ({ version_id: at + 1, manual: true })) } };
  });
  const editor = await open();
  const versions = new VersionHistoryState(editor);
  editor.queueBlockChange(1, { config: { title: '一' } });
  await versions.save('');
  faults.push('unheard');
  editor.queueBlockChange(1, { config: { title: '二' } });
  await versions.save('');
  expect([titles, recovered.length]).toEqual([['一'], 1]);
  await versions.save('');
  expect(titles).toEqual(['一', '二']);
  editor.close();
});
