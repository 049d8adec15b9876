/*
 * Opens `PhotoToolsState` on a storage in memory and checks what it restores, what it saves and
 * when it must not save. `openTools` gives a first state and `open`, which makes further ones on
 * the same storage, as if the screen were opened again. Saves arrive a little later, so tests wait
 * for them with `vi.waitFor`, or pause briefly where none may come.
 */
import { expect, test, vi } from 'vitest';
import { deferred, TestStorage } from '../../platform/test-dependencies.ts';
import { gelById } from '../temperature/gels.ts';
import { PhotoToolsState } from './photo-tools-state.ts';

const key = 'mini_shooting_tools_v1';
const light = { mode: 'power', power: 2, ev: -1, distance: 2 };
const stored = {
  tab: 'ratio',
  kelvin: 3200,
  gels: [{ id: 'cto-full', count: 2 }],
  lights: [light, { ...light, distance: 3 }, light],
  base: 2,
  ambient: '−1',
};

function openTools(settings?: unknown, options: { initialTab?: string; withCalendar?: boolean } = {}) {
  const storage = new TestStorage();
  if (settings) storage.values.set(key, JSON.stringify(settings));
  const open = () => new PhotoToolsState(storage, { withCalendar: false, ...options });
  // Gives `null` as long as nothing has been stored.
  const saved = () => JSON.parse(storage.values.get(key) ?? 'null');
  return { storage, open, state: open(), saved };
}

test('what was set is there again the next time', async () => {
  const { open, state, saved } = openTools(stored);
  await state.load();
  expect([state.tab.value, state.temperature.kelvinText.value, state.ratio.baseIndex.value]).toEqual([
    ...['ratio', '3200', 2],
  ]);
  state.temperature.setKelvin(4300);
  state.ratio.typeDistance(1, '2.5');
  const lights = [light, { ...light, distance: 2.5 }, light];
  await vi.waitFor(() => expect(saved()).toEqual({ ...stored, kelvin: 4300, lights }));
  // The app is closed while numbers are half typed: the last valid ones are kept.
  state.ratio.typeDistance(1, '');
  state.ratio.typeDistance(0, '0.');
  state.temperature.typeKelvin('56');
  state.selectTab('palette');
  // Only the tab differs from the last save. The half-typed texts change the fields but not the
  // kept values, so 4300 and 2.5 stay.
  await vi.waitFor(() => expect(saved()).toEqual({ ...stored, kelvin: 4300, lights, tab: 'palette' }));
  const next = open();
  await next.load();
  expect([next.tab.value, next.ratio.lights.value[1]!.distanceText]).toEqual(['palette', '2.5']);
});

test('what is changed before the settings have been read costs none of the others', async () => {
  const { storage, state, saved } = openTools(stored);
  const late = deferred<void>();
  const read = storage.read.bind(storage);
  // Reads the old text at once but holds it back, so that the changes below fall between the start
  // and the end of `load`.
  storage.read = async (name) => {
    const text = await read(name);
    await late.promise;
    return text;
  };
  const loading = state.load();
  state.temperature.addGel(gelById.get('ctb-1/2')!);
  state.close();
  late.resolve();
  await loading;
  // The gels were touched during the read, so the stored `cto-full` is not restored over them. The
  // other settings come from the storage, although the screen closed first.
  await vi.waitFor(() => expect(saved()).toEqual({ ...stored, gels: [{ id: 'ctb-1/2', count: 1 }] }));
});

test('settings that cannot be read are not written over', async () => {
  const { storage, state, saved } = openTools(stored);
  storage.read = () => Promise.reject(new Error('busy'));
  await state.load();
  state.temperature.setKelvin(4300);
  // Changes are followed only after a read has succeeded. The pause gives an unwanted save time to
  // show up.
  await new Promise((done) => setTimeout(done, 20));
  expect(saved()).toEqual(stored);
});

test('a second screen with the tools takes over what was set in the first', async () => {
  const { open, state, saved } = openTools(stored);
  const second = open();
  await state.load();
  await second.load();
  second.temperature.clearGels();
  await vi.waitFor(() => expect(saved().gels).toEqual([]));
  // Stands for the first screen coming to the front again. Without this load, saving the base
  // would bring the old gel back.
  await state.load();
  state.ratio.chooseBase(0);
  await vi.waitFor(() => expect(saved()).toEqual({ ...stored, gels: [], base: 0 }));
});

test('what does not fit is put right or left out', async () => {
  // The count of 12 comes down to 9, and the other two entries are dropped.
  const gels = [
    { id: 'cto-full', count: 12 },
    { id: 'rose', count: 1 },
    { id: 'ctb-1/2', count: 0 },
  ];
  const odd = { mode: 'EV', power: 3, distance: 0 };
  const { state } = openTools({ tab: 'x', kelvin: 12_500, gels, lights: [odd, odd], base: 3, ambient: 5 });
  await state.load();
  expect(state.tab.value).toBe('temp');
  expect([state.temperature.kelvin.value, state.temperature.gels.value]).toEqual([
    5600,
    [{ id: 'cto-full', count: 9 }],
  ]);
  expect(state.ratio.keptLights.value[0]).toEqual({ mode: 'power', power: 1, ev: 0, distance: 1.5 });
  expect([state.ratio.baseIndex.value, state.ratio.ambientText.value]).toEqual([0, '']);
});

// The stored `ratio` returns only if there is neither a link's tab nor a calendar. Without a
// calendar, a link to it falls back to `temp`.
test.each([
  [{}, 'ratio'],
  [{ initialTab: 'palette' }, 'palette'],
  [{ initialTab: 'calendar' }, 'temp'],
  [{ withCalendar: true }, 'calendar'],
  [{ withCalendar: true, initialTab: 'temp' }, 'temp'],
])('opened with %j the tab is %s, and opening stores nothing', async (options, tab) => {
  const { state, saved } = openTools(stored, options);
  await state.load();
  expect(state.tab.value).toBe(tab);
  await new Promise((done) => setTimeout(done, 5));
  expect(saved()).toEqual(stored);
});
