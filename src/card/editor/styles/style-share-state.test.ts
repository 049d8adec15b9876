/*
 * Runs the style sheet's state against a small simulated service, mostly to see what the user is
 * told when answers get lost. The service keeps one card and a list of shares that requests really
 * change, so a test can compare what happened there with what the state believes. Faults come in
 * two kinds: the request takes effect but its answer is lost, or it never arrives. Messages are
 * recorded instead of shown, together with their undo action.
 */
import { expect, test, vi } from 'vitest';
import type { TestAnswer } from '../../../platform/test-dependencies.ts';
import type { JsonObject } from '../../../values/json.ts';
import { openService } from '../test-card.ts';
import { styleShareSummary } from './import-tab.tsx';
import { StyleShareState } from './style-share-state.ts';

// Vitest moves this call above the imports. The replacement touches `messages` only when a message
// is shown, by which time the array below exists. The module's other exports stay real.
vi.mock('../../../ui/layers/messages.tsx', async (load) => ({
  ...(await load<object>()),
  showSnackMessage: (text: string, options?: { action?: { onTap: () => void } }) =>
    messages.push({ text, undo: options?.action?.onTap }),
}));
const messages: { text: string; undo?: () => void }[] = [];

const templates = [
  { id: 1, name: '晨光', tags: ['a'] },
  { id: 2, name: '夜色', tags: ['b'] },
];

/** A card whose layout is the style that was applied last. */
async function openStyles(code = '') {
  const card = { layout: 'classic' };
  const shares: JsonObject[] = [];
  // Holds the part of the path after `/creator/` for every request that isn't a GET, in order.
  const sent: string[] = [];
  // Each entry loses one later answer; its text is only a label for the reader.
  const lost: string[] = [];
  const answer = (path: string, json: JsonObject): TestAnswer => {
    sent.push(path.split('/creator/')[1]!);
    // Returns before the losses are looked at, so a lookup is answered even when an entry is
    // waiting.
    if (path.endsWith('/lookup')) return { json: { ok: true, share: { code: 'TV-AAAA-BBBB' }, own: true } };
    // A template is recorded by its id and a shared style by its code, so applying template 2
    // leaves the layout '2'.
    if (path.endsWith('/apply')) card.layout = String(json.id ?? json.code);
    if (path.endsWith('/undo')) card.layout = 'classic';
    // The length is read before the push, so the first share becomes TV-0, the same code that the
    // answer below gives.
    if (path.endsWith('/style-share')) shares.push({ ...json, code: `TV-${shares.length}` });
    // Stands after the changes above on purpose: the service has done the work, and only the
    // answer is missing.
    if (lost.splice(0, 1).length > 0) return { fault: 'socket' };
    return { json: { ok: true, import_id: 7, code: 'TV-0', path: '/style/TV-0' } };
  };
  const service = await openService(({ method, url, json }) => {
    const { pathname: path } = url;
    if (method !== 'GET') return answer(path, json as JsonObject);
    // Tags come both as an object and as a bare string, so both forms have to be understood.
    if (path.endsWith('/templates')) return { json: { ok: true, templates, tags: [{ code: 'a' }, 'b'] } };
    if (path.endsWith('/state')) return { json: { ok: true, shares } };
    // A copy is sent, so a card that was loaded earlier doesn't change along with the service's
    // own.
    return path.endsWith('/creator/page') ? { json: { ok: true, page: { ...card }, blocks: [] } } : undefined;
  });
  const editor = await service.open(code);
  const close = vi.fn();
  const styles = new StyleShareState(editor, service.app, close);
  await styles.load();
  return { ...service, card, shares, sent, lost, editor, styles, close };
}

test('a filter keeps a template chosen that can be seen; what was chosen is applied and taken back', async () => {
  const { styles, card, close, sent } = await openStyles();
  expect(styles.template.value?.name).toBe('晨光');
  // 晨光 lacks the tag b and drops out of the list, so the choice has to move to 夜色.
  styles.selectTagFilter('b');
  expect(styles.template.value?.name).toBe('夜色');
  await styles.applyChosen();
  expect([card.layout, close.mock.calls.length, messages.at(-1)?.text]).toEqual(['2', 1, '已套用']);
  messages.at(-1)!.undo!();
  // The undo action returns nothing to wait for, so its message is polled.
  await vi.waitFor(() => expect(messages.at(-1)?.text).toBe('已撤销'));
  expect([card.layout, sent]).toEqual(['classic', ['templates/apply', 'style-share/undo']]);
});

test('a style that could not be taken off once the editor has closed says so, and how it still can be', async () => {
  const { styles, editor, phone, card } = await openStyles();
  const { service } = phone;
  await styles.applyChosen();
  const { undo } = messages.at(-1)!;
  editor.close();
  // From here nothing reaches the service, so the layout stays '1' until it is put back.
  phone.service = () => ({ fault: 'socket' });
  undo!();
  await vi.waitFor(() => expect(messages.at(-1)?.text).toContain('“恢复导入前的样式”'));
  expect(card.layout).toBe('1');
  phone.service = service;
  // The same action can be used again after a failure, even with the editor closed.
  undo!();
  await vi.waitFor(() => expect([messages.at(-1)?.text, card.layout]).toEqual(['已撤销', 'classic']));
});

test('who leaves before the card has loaded with a style hears that it was taken off only if it was', async () => {
  const { styles, editor, phone, card } = await openStyles();
  const { service } = phone;
  // The apply request itself still sees the old layout. The next request finds '1' and closes the
  // editor, which is thus gone before the card has come back in the new style.
  phone.service = (request) => {
    if (card.layout === '1') editor.close();
    return service(request);
  };
  await styles.applyChosen();
  // Only changes fail now while reading still works, so the card can be seen to have kept the
  // style.
  phone.service = (request) => (request.method === 'POST' ? { fault: 'socket' } : service(request));
  messages.at(-1)!.undo!();
  await vi.waitFor(() => expect(messages.at(-1)?.text).toContain('“恢复导入前的样式”'));
});

test.each([
  ['was lost', true],
  ['never came, as it had not arrived', false],
])('a style whose answer %s is sent again, whatever another phone has changed', async (_, arrives) => {
  const { styles, sent, lost, close, card, phone } = await openStyles();
  const { service } = phone;
  // The first case changes the card and loses the answer; the second leaves the card as it was.
  if (arrives) lost.push('apply');
  else phone.service = (request) => (request.method === 'POST' ? { fault: 'socket' } : service!(request));
  await styles.applyChosen();
  expect(close).not.toHaveBeenCalled();
  phone.service = service;
  // A change from elsewhere must not be taken for the result of the first try.
  Object.assign(card, { page_style: { button_preset: 'soft' } });
  // Cleared so that only the second try is counted: it has to be exactly one apply request.
  sent.length = 0;
  await styles.applyChosen();
  expect([sent, card.layout, messages.at(-1)?.text]).toEqual([['templates/apply'], '1', '已套用']);
});

test('a code that the editor was opened with is looked up once; one that was made is made once', async () => {
  const { styles, sent, shares, lost, editor } = await openStyles('TV-AAAA-BBBB');
  expect([styles.tab.value, styles.chosen.value, styles.notice.value]).toEqual([
    'import',
    { code: 'TV-AAAA-BBBB' },
    '这是你自己分享的排版',
  ]);
  expect(editor.takeStyleCode()).toBe('');
  // The share is stored but its answer is lost, so TV-0 can reach `made` only through the list of
  // shares. A second `style-share` request would leave two entries.
  lost.push('share');
  await styles.makeShareCode();
  expect([sent, shares.length, styles.made.value?.code]).toEqual([
    ['style-share/lookup', 'style-share'],
    1,
    'TV-0',
  ]);
});

test('an older code is not told as the new one, though the list had not loaded when the answer was lost', async () => {
  const { styles: before, shares, editor, app, phone } = await openStyles();
  before.close();
  shares.push({ code: 'TV-OLD' });
  const service = phone.service!;
  phone.service = (request) => (request.method === 'POST' ? { fault: 'socket' } : service(request));
  // This state is not loaded first, so it has no earlier list to tell TV-OLD from a new code.
  const styles = new StyleShareState(editor, app, () => {});
  await styles.makeShareCode();
  // The list has arrived with the older code in it, yet nothing may be shown as made.
  expect([styles.made.value, styles.reply.value?.shares.length]).toEqual([undefined, 1]);
});

test('who closes the sheet hears that a shared style may not have been stopped', async () => {
  const { styles, lost } = await openStyles();
  lost.push('revoke');
  // Not awaited, so that the sheet closes while the request is still on its way.
  const stopping = styles.revokeShare('TV-0');
  styles.close();
  await stopping;
  expect(messages.at(-1)?.text).toContain('TV-0 可能还有效');
});

test.each([true, false])('a style is shared with its author named: %s', async (isNamed) => {
  const { styles, shares } = await openStyles();
  // The blanks around the name are expected to be gone from what is sent.
  styles.name.value = ' 夜色 ';
  styles.showsAuthor.value = isNamed;
  await styles.makeShareCode();
  expect(shares).toEqual([{ code: 'TV-0', name: '夜色', show_author: isNamed }]);
});

test.each([
  [{ summary: { layout_label: '票根', font_label: '' }, blocks: 3 }, ['票根', '3 个版块']],
  [{ button_label: '柔和', blocks: 0 }, ['柔和']],
])('in short: %j', (share, words) => {
  expect(styleShareSummary(share)).toEqual(words);
});
