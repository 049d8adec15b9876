/*
 * Runs `FirstSave` against an in-memory list whose writes can lose their reply, and checks by the
 * final rows whether a retry added a record or changed the lost one. In most tests one send fails
 * and a second one on the same form, or on one restored from its draft, has to decide. The forms
 * of one `Records` share its session, and with it the ids that were answered.
 */
import { expect, test } from 'vitest';
import { connectionFailed } from '../../net/api-error.ts';
import { Session } from '../../net/session.ts';
import type { JsonObject } from '../../values/json.ts';
import { FirstSave } from './first-save.ts';

/** A list of records, in which two may look alike. `lose` makes the next request fail, before or after it is done. */
class Records {
  readonly rows = new Map<number, string>();
  /** Changes with the user. */
  readonly tokens = { session: new Session() };
  lose: 'before' | 'after' | undefined;

  changeUser(): void {
    this.tokens.session.end();
    this.tokens.session = new Session();
  }

  #write(id: number, { title }: JsonObject): number {
    const lose = this.lose;
    // Cleared before anything is thrown, so only one write fails and the retry goes through.
    // Listing leaves it alone, so the ids known before the send are still read.
    this.lose = undefined;
    if (lose === 'before') throw connectionFailed();
    this.rows.set(id, String(title));
    if (lose === 'after') throw connectionFailed();
    return id;
  }

  form(): FirstSave<number> {
    return new FirstSave({
      client: this,
      // Nobody can be asked: a question makes the save fail.
      form: { isShown: false },
      kind: 'record',
      nameOf: () => '',
      list: async () => [...this.rows].map(([id, title]) => ({ id, body: { title } })),
      // Ids count up from the number of rows, so they start at 1 again once the rows are cleared.
      add: async (body) => this.#write(this.rows.size + 1, body),
      change: async (id, body) => this.#write(id, body),
      idOf: (id) => id,
    });
  }
}

const place = { title: '空位' };

test('a record that looks like the new one is never taken for it', async () => {
  const records = new Records();
  for (let count = 0; count < 2; count++) await records.form().send(place);
  const form = records.form();
  // Nothing is stored as id 3 here. The retry finds only ids 1 and 2, both known before the first
  // attempt, and so adds.
  records.lose = 'before';
  await form.send(place).catch(() => {});
  await form.send({ title: '小白' });
  expect([...records.rows.values()]).toEqual(['空位', '空位', '小白']);
});

test('one that arrived without an answer is changed, not added again, also after the app was closed', async () => {
  const records = new Records();
  await records.form().send(place);
  const left = records.form();
  records.lose = 'after';
  await left.send(place).catch(() => {});
  // The round trip through JSON stands for a stored draft. It holds `known` as [1], so row 2,
  // which is equal to what was sent, must be the lost one.
  const draft = JSON.parse(JSON.stringify(left.unanswered));
  const form = records.form();
  form.restore(draft);
  expect(await form.send({ title: '小白' })).toBe(2);
  expect([...records.rows.values()]).toEqual(['空位', '小白']);
});

test('a draft that knows only the records that looked like the lost one takes no other for it', async () => {
  const records = new Records();
  records.rows.set(1, '别的');
  const form = records.form();
  // Without `knowsAll`, only an equal record may be taken for the lost one. Row 1 differs in its
  // title, so the record is added without a question.
  form.restore({ body: place, known: [] });
  await form.send(place);
  expect([...records.rows.values()]).toEqual(['别的', '空位']);
});

test('an equal record that another form has added or changed meanwhile is left alone', async () => {
  const records = new Records();
  records.rows.set(1, '别的');
  const form = records.form();
  records.lose = 'before';
  await form.send(place).catch(() => {});
  await records.form().send(place);
  // Both rows now equal the lost record, yet neither qualifies: 1 was known before the send, and 2
  // got its reply in another form.
  records.rows.set(1, '空位');
  await form.send({ title: '小白' });
  expect([...records.rows.values()]).toEqual(['空位', '空位', '小白']);
});

test("the records of one who was signed in before say nothing of the present user's", async () => {
  const records = new Records();
  await records.form().send(place);
  // The next record gets id 1 again, which was answered in the former session. If that still
  // counted, the lost record would be passed over and a second one added.
  records.rows.clear();
  records.changeUser();
  const form = records.form();
  records.lose = 'after';
  await form.send(place).catch(() => {});
  await form.send({ title: '小白' });
  expect([...records.rows.values()]).toEqual(['小白']);
});

test('a record whose user signs out before it goes out is not added for the next one', async () => {
  const records = new Records();
  // Not awaited: `send` has already taken the session when the user changes, and checks it again
  // before adding.
  const saving = records.form().send(place);
  records.changeUser();
  await expect(saving).rejects.toThrow();
  expect(records.rows.size).toBe(0);
});
