/*
 * Runs `saveEdit` against a small service in memory, whose next write can be made to fail before
 * or after it has stored the row. Each form keeps its edit between calls, so a second save starts
 * from what the first one left: `sent` and `known` after a lost reply. The rows at the end tell
 * whether the lost record was found and changed, or added anew.
 */
import { expect, test } from 'vitest';
import { connectionFailed } from '../../net/api-error.ts';
import { Session } from '../../net/session.ts';
import { type Edit, joinFields, saveEdit } from './edit.ts';
import { noteListed } from './seen-records.ts';

interface Guest {
  readonly title: string;
}

/** A list of records, in which two may look alike. `lose` makes the next save fail, before or after it is done. */
class Records {
  readonly rows = new Map<number, string>();
  /** Changes with the user. */
  readonly tokens = { session: new Session() };
  lose: 'before' | 'after' | undefined;

  changeUser(): void {
    // Ending the old session first lets a save that still holds it fail at `throwIfOver`.
    this.tokens.session.end();
    this.tokens.session = new Session();
  }

  /** A form for a new record, opened from the list. */
  openForm() {
    const shown = [...this.rows.keys()].map((id) => ({ id }));
    noteListed(this, 'guest', shown);
    const empty: Guest = { title: '' };
    let edit: Edit<Guest> = { base: empty, words: empty };
    return (title: string) =>
      saveEdit<Guest>(
        { ...edit, words: { title } },
        {
          client: this,
          kind: 'guest',
          // Nobody can be asked: a question makes the save fail.
          form: { isShown: false },
          join: joinFields,
          bodyOf: (fields) => ({ ...fields }),
          marksOf: (fields) => [fields.title],
          list: async () => [...this.rows].map(([id, row]) => ({ id, fields: { title: row } })),
          read: async (id) => ({ title: this.rows.get(id)! }),
          // Without an id the row gets the next number, so ids begin at 1 again once the rows are
          // cleared.
          write: async (id = this.rows.size + 1, fields) => {
            const { lose } = this;
            // Only one write fails; the next goes through.
            this.lose = undefined;
            if (lose === 'before') throw connectionFailed();
            this.rows.set(id, fields.title);
            if (lose === 'after') throw connectionFailed();
            return id;
          },
          keep: (kept) => {
            // A round trip through JSON, as a stored draft would make: keys that are `undefined`
            // disappear.
            edit = JSON.parse(JSON.stringify(kept));
          },
        },
      );
  }
}

test('one that arrived without an answer is changed, not added again', async () => {
  const records = new Records();
  await records.openForm()('小满');
  const save = records.openForm();
  records.lose = 'after';
  await save('小白').catch(() => {});
  // Row 2 is not in `known`, which holds 1, and equals what was sent, so it is taken without a
  // question and renamed.
  await save('小黑');
  expect([...records.rows.values()]).toEqual(['小满', '小黑']);
});

test('an equal record that was there before, or that another form has added, is never taken for it', async () => {
  for (const isThere of [true, false]) {
    const records = new Records();
    if (isThere) records.rows.set(1, '小白');
    const save = records.openForm();
    records.lose = 'before';
    await save('小白').catch(() => {});
    // This save gets its reply, so its id counts as answered and the first form must not claim it.
    if (!isThere) await records.openForm()('小白');
    await save('小黑');
    expect([...records.rows.values()]).toEqual(['小白', '小黑']);
  }
});

test("the records of one who was signed in before say nothing of the present user's", async () => {
  const records = new Records();
  await records.openForm()('小白');
  records.rows.clear();
  records.changeUser();
  const save = records.openForm();
  // The lost row gets id 1, as the former user's did. If that id were still known, the search
  // would skip it and add a second row.
  records.lose = 'after';
  await save('小白').catch(() => {});
  await save('小黑');
  expect([...records.rows.values()]).toEqual(['小黑']);
});

test('a record whose user signs out while the app looks for it is not added for the next one', async () => {
  const records = new Records();
  const save = records.openForm();
  records.lose = 'before';
  await save('小白').catch(() => {});
  const saving = save('小白');
  // `saveEdit` has already taken hold of the old session and is waiting for the list; the check
  // after the search stops it before `write`.
  records.changeUser();
  await expect(saving).rejects.toThrow();
  expect(records.rows.size).toBe(0);
});
