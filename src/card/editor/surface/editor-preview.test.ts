/*
 * Checks what the editor draws while a card is being changed. The first tests run a real editor
 * state against the service of `openService` and read the signals of `EditorPreview`, counting
 * redraws with effects. The others call the functions beneath it with plain data: which blocks
 * count as blank, where page marks go, and how the preview's card differs from the one visitors
 * get.
 */
import { effect } from '@preact/signals';
import { expect, onTestFinished, test, vi } from 'vitest';
import { asJsonMap, type JsonObject } from '../../../values/json.ts';
import { CardView } from '../../model/card-view.ts';
import { CardEditorData } from '../editor-data.ts';
import { openService } from '../test-card.ts';
import { isBlank } from './blank-block.ts';
import { EditorPreview } from './editor-preview.ts';
import { buildEditorPreviewCard, pageMarksForCard } from './preview-card.ts';

test('what is typed into a block, and the reload after its save, draw that block again and nothing else', async () => {
  // The save waits on a timer, so the test moves the clock itself.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { open, blocks } = await openService();
  const editor = await open();
  const preview = new EditorPreview(editor);
  const drawn: string[] = [];
  const parts = {
    card: preview.card,
    cardWithoutBlocks: preview.cardWithoutBlocks,
    1: preview.rowOf(1),
    2: preview.rowOf(2),
  };
  for (const [name, part] of Object.entries(parts)) {
    // An effect runs once right away and again whenever its signal changes, so each entry in
    // `drawn` stands for one redraw.
    onTestFinished(effect(() => void (part.value && drawn.push(name))));
  }
  // Drops the entries of the first runs, so that only redraws caused by typing are left.
  drawn.length = 0;
  editor.queueBlockChange(1, { config: { title: '你好吗' } });
  // Effects run synchronously, so no await is needed. `card` is absent because typed text isn't in
  // the loaded data yet.
  expect(drawn).toEqual(['1']);
  expect(asJsonMap(preview.rowOf(1).value?.shown.config).title).toBe('你好吗');
  await vi.advanceTimersByTimeAsync(700);
  expect([editor.status.value, blocks[0]]).toMatchObject(['saved', { config: { title: '你好吗' } }]);
  // `card` may be drawn again after the reload, so only the parts that must stay still are
  // checked.
  expect(drawn).not.toContain('2');
  expect(drawn).not.toContain('cardWithoutBlocks');
});

test.each([
  ['faq', [], [{ title: '可以改期吗', body: '可以' }], [{ q: '可以改期吗', a: '可以' }]],
  ['faq', [{ title: '问' }], [{ title: '问得更多' }, {}], [{ q: '问得更多' }]],
  ['price_list', [], [{}], []],
  [
    'price_list',
    [{ name: '单人' }],
    [{ name: '单人' }, {}, { name: '双人' }],
    [{ name: '单人' }, { name: '双人' }],
  ],
])(
  'rows that are typed show at once as visitors will get them: %s %j',
  async (type, saved, typed, expected) => {
    // Turns saved rows into what the service would send to visitors: a `title` becomes `q`, and
    // rows without one pass unchanged. Typed rows replace the shown ones at once only if the saved
    // and shown rows agree in this way.
    const visible = saved.map(({ title, ...row }: JsonObject) => (title ? { q: title } : row));
    const { open } = await openService(({ url }) =>
      url.pathname.endsWith('/page')
        ? {
            json: {
              ok: true,
              blocks: [{ block_id: 1, block_type: type, enabled: true, config: { items: saved } }],
              app_blocks: [{ id: 1, type, config: { items: visible } }],
            },
          }
        : undefined,
    );
    const editor = await open();
    const row = new EditorPreview(editor).rowOf(1);
    editor.queueBlockChange(1, { config: { items: typed } });
    // `toEqual` passes over undefined properties, so a question typed without an answer matches `{
    // q }` alone.
    expect([asJsonMap(row.value?.shown.config).items, row.value?.isBlank]).toEqual([
      expected,
      expected.length === 0,
    ]);
  },
);

// Each case gives the type, the saved settings, the shown ones and the result. An image is blank
// only when `has_image` is false, not when it is absent; a wall with works to show isn't blank,
// though nothing but `rows` was saved.
test.each([
  ['section', {}, {}, true],
  ['section', { subtitle: 'LAKES' }, {}, false],
  ['text', { title: ' ', text: '' }, {}, true],
  ['price_list', { items: [{}] }, { items: [] }, true],
  ['works_wall', { rows: 2 }, { rows: 2, works: [{}] }, false],
  ['image', {}, { has_image: false }, true],
  ['image', {}, {}, false],
  ['divider', {}, {}, false],
  ['link', {}, {}, false],
])('an empty frame or not: %s %j', (type, saved, shown, expected) => {
  expect(isBlank(type, saved, shown)).toBe(expected);
});

const paged = (pages: readonly JsonObject[], key = 'journal') =>
  new CardView({ layout: { key, mode: 'paged' }, follow: { visible: true }, pagination: { pages } });

// `index` counts from zero, so index 3 reads 第 4 页. An item whose `from` is 1 continues a block
// from an earlier page and gets no mark; when two pages begin with one block, the first mark
// stays.
test.each([
  ['the page of the owner', [{ role: 'cover', items: [{ id: 5 }] }], [['5', '第 1 页 · 名片页']]],
  [
    'a title and the last page',
    [{ index: 3, title: '价目', role: 'back', items: [{ id: '7', from: 0 }] }],
    [['7', '第 4 页 · 价目 · 封底']],
  ],
  ['a page that goes on with a block', [{ items: [{ id: '7', from: 1 }] }], []],
  [
    'two pages that begin with one block',
    [{ items: [{ id: '7' }] }, { index: 1, items: [{ id: '7' }] }],
    [['7', '第 1 页']],
  ],
  ['an empty page', [{ items: [] }], []],
] as const)('page marks: %s', (_, pages, marks) => {
  expect([...pageMarksForCard(paged(pages))]).toEqual(marks);
});

// Block 1 is disabled but stays, as the editor has to show it. Of the two social links only the
// enabled one, 3, is kept.
test('the editor shows hidden blocks, no hidden signs, nobody to follow, and pages only where it keeps them', () => {
  const data = new CardEditorData({
    blocks: [
      { block_id: 1, block_type: 'text', enabled: false },
      { block_id: 2, block_type: 'link', enabled: 0, social: true },
      { block_id: 3, block_type: 'link', enabled: 1, social: true },
    ],
    app_blocks: [{ id: '1', type: 'text', review_status: 'pending' }],
  });
  const card = paged([{ items: [{ id: 1 }] }]);
  const shown = buildEditorPreviewCard(data, card);
  expect(shown.json).toMatchObject({
    blocks: [{ id: '1', review_status: 'pending' }],
    socials: [{ id: 3 }],
    layout: { key: 'classic', mode: 'scroll' },
    follow: { visible: false },
  });
  // Equal content gives back the very same object, which lets signals that depend on it stay
  // quiet.
  expect(buildEditorPreviewCard(data, card, { before: shown })).toBe(shown);
  expect(buildEditorPreviewCard(data, card, { keepsLayout: true }).json.layout).toEqual(card.json.layout);
});
