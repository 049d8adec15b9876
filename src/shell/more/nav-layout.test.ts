/*
 * Checks how an arrangement of the page is edited on one phone and how edits from two phones come
 * together. The first test drives an ArrangeState alone and reads its rows back as one string of
 * ids. The second puts two NavLayoutState objects in front of one fake service, lets both load,
 * and then makes them save in turn. The state lives in the closure of that service, so the final
 * expectations see what both phones left there.
 */
import { expect, test } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import type { JsonObject } from '../../values/json.ts';
import { ArrangeState } from './arrange-state.ts';
import { pinEntry } from './arranging.ts';
import { readMiniAppsLayout } from './mini-apps-layout.ts';
import { NavLayoutState } from './nav-layout-state.ts';

const ids = ['a', 'library', 'b', 'c', 'd'];

/** A service with one user's arrangement, and that user's phones. */
async function phones(count: number) {
  let slots = ['x', 'y', 'z'];
  // Both variables are replaced on a save, not changed in place. That is why the result hands out
  // functions for them: a plain value would still show the state before the first save.
  let lists: JsonObject = { order: ids, pinned: [], hidden: [] };
  const reply = () => ({
    ok: true,
    slots: slots.map((key) => ({ key })),
    entries: [...ids, 'x', 'y', 'z'].map((key) => ({ key, label: key.toUpperCase() })),
    layout: lists,
    visible: ids.filter((id) => !(lists.hidden as string[]).includes(id)),
  });
  const service = ({ json }: { json: unknown }) => {
    const { layout, slots: chosen } = (json ?? {}) as { layout?: JsonObject; slots?: string[] };
    // Whatever is sent replaces the stored value whole, and a part that is not sent stays. The
    // service merges nothing, so keeping the other phone's change is up to the client.
    lists = layout ?? lists;
    slots = chosen ?? slots;
    return { json: reply() };
  };
  const made = Array.from({ length: count }, async () => {
    const { client } = await testClient(service);
    const phone = new NavLayoutState(client);
    await phone.load();
    return phone;
  });
  // Waiting for every load here gives the phones the same starting state before a test makes its
  // first change.
  return { phones: await Promise.all(made), lists: () => lists, slots: () => slots };
}

test('rows are moved, pinned and hidden; what the page does not show keeps its place', () => {
  const state = new ArrangeState(
    readMiniAppsLayout({ layout: { order: ids, pinned: ['d'] }, visible: ['d', 'a', 'b', 'c'] }),
  );
  const rows = () => state.rows.value.map(({ id }) => id).join('');
  const row = (id: string) => state.rows.value.find((one) => one.id === id)!;
  expect(rows()).toBe('dabc');
  state.move(1, 2);
  expect(rows()).toBe('dbac');
  // Pinning c brings it to the top, and hiding d takes away its pin, so "dbac" becomes "cbad".
  state.togglePin(row('c'));
  state.toggleHidden(row('d'));
  expect([rows(), row('d').isPinned]).toEqual(['cbad', false]);
  state.toggleHidden(row('d'));
  expect(rows()).toBe('cbad');
  // b would land above c, but c is pinned and b is not, so the order is expected to stay.
  state.move(1, 0);
  expect(rows()).toBe('cbad');
});

test('two phones that arrange the page from the same state lose nothing', async () => {
  const { phones: all, lists, slots } = await phones(2);
  const [mine, theirs] = all as [NavLayoutState, NavLayoutState];
  // The sheet is filled before the other phone saves, so its steps are made on an outdated state
  // and have to be applied to the newer one.
  const sheet = new ArrangeState(mine.layout.value!);
  sheet.move(0, 3);
  await theirs.changePage(pinEntry('c'));
  await theirs.putIntoSlot(0, 'b');
  await mine.arrangePage(sheet.steps);
  // The slots go from x, y, z to b, y, z by the other phone; putting y into the last cell then
  // swaps it with z, which gives b, z, y.
  await mine.putIntoSlot(2, 'y');
  expect(lists()).toEqual({ order: ['c', 'd', 'library', 'b', 'a'], pinned: ['c'], hidden: [] });
  expect(slots()).toEqual(['b', 'z', 'y']);
});
