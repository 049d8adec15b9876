/*
 * Checks what `saveChanges` hands to `write` after reading the record anew, and that nothing is
 * written once the session has ended.
 */
import { expect, test, vi } from 'vitest';
import { Session } from '../../net/session.ts';
import type { JsonObject } from '../../values/json.ts';
import { saveChanges } from './save-changes.ts';

const shown = { title: '胶带', note: '', due: '5.2' };
const typed = { ...shown, note: '两卷' };

// In the first case the title comes from the service, the note from the user, and `due`, which the
// record lacks, from the form; `id` is no field of the form and is dropped.
test.each([
  ['changed elsewhere', { id: 3, title: '黑胶带', note: '' }, { title: '黑胶带', note: '两卷', due: '5.2' }],
  ['gone', undefined, typed],
])(
  'a record that is %s is sent with what was typed, and with the fields of the form alone',
  async (_, now, sent) => {
    const write = vi.fn(async (_fields: JsonObject) => {});
    const client = { tokens: { session: new Session() } };
    await saveChanges<JsonObject, void>({ client, typed, shown, read: async () => now, write });
    expect(write.mock.calls[0]?.[0]).toEqual(sent);
  },
);

test('what somebody has typed never goes to the one who has signed in since', async () => {
  const write = vi.fn(async () => {});
  const session = new Session();
  // The session ends during the read, after `saveChanges` has taken it and before it writes.
  const read = async () => {
    session.end();
    return shown;
  };
  await expect(saveChanges({ client: { tokens: { session } }, typed, shown, read, write })).rejects.toThrow();
  expect(write).not.toHaveBeenCalled();
});
