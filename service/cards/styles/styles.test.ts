/*
 * Drives a running service through its routes and checks what styles do to a card. Before each
 * test a new service is started and two users sign in, one with a membership and one without. Most
 * tests read the card, apply a template or shared style, read it again and compare the two, and
 * several then undo the style. The cards come from the data that the test service starts with, so
 * expected block types and labels depend on it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../../core/area.ts';
import { startService } from '../../test-service.ts';

/**
 * These three are assigned before each test, so they can be read inside a test's body but not
 * while the tests are being declared.
 */
let service: Awaited<ReturnType<typeof startService>>;
let free: string;
let member: string;
beforeEach(async () => {
  service = await startService();
  free = (await service.signIn()).access_token;
  member = (await service.signIn('13800138009')).access_token;
});
afterEach(() => service.close());

/**
 * Returns just the body of the answer. A refusal doesn't throw here; tests that expect one look at
 * ok or code.
 */
const send = async (method: string, path: string, token: string, body?: Json) =>
  (await service.call(method, `/api/creator/${path}`, { token, body })).json;
/**
 * The type is merely asserted, nothing checks the answer against it at run time.
 */
const open = async (token: string) =>
  (await send('GET', 'page', token)) as Json & {
    page: Json;
    blocks: { block_id: number; block_type: string; config: Json; enabled: boolean }[];
  };

test('a template changes how the card looks and nothing that it says', async () => {
  const before = await open(member);
  const { downgraded } = await send('POST', 'templates/apply', member, {
    id: 'convention',
    mode: 'appearance',
  });
  const after = await open(member);
  // For a member applyPattern replaces nothing, so the list of downgraded looks is empty.
  expect([downgraded, after.page.layout, after.page.headline]).toEqual([[], 'ticket', before.page.headline]);
  // Whole configs can't be compared, since applying a pattern also writes style settings such as
  // align or cols into own blocks. These three fields are not among the style keys.
  const words = ({ blocks }: typeof after) =>
    blocks.map(({ block_id, config }) => [block_id, config.url, config.label, config.items]);
  expect(words(after)).toEqual(words(before));
});

test('without a membership a template comes with free looks', async () => {
  const { downgraded } = await send('POST', 'templates/apply', free, { id: 'cover', mode: 'structure' });
  // Replaced looks come first, then the kinds of blocks for members. In the appearance mode the
  // second entry would be missing, as that mode adds no blocks.
  expect(downgraded).toEqual(['版式：杂志', '版块：切图拼接']);
  const { page, blocks } = await open(free);
  expect([page.layout, blocks.some(({ block_type }) => block_type === 'image_split')]).toEqual([
    'classic',
    false,
  ]);
});

test('a structure puts its blocks beside the own ones; visitors see them once they are filled in', async () => {
  const before = await open(member);
  await send('POST', 'templates/apply', member, { id: 'wall', mode: 'structure' });
  const { blocks } = await open(member);
  const types = 'section product section price_list'.split(' ');
  // The blocks from the template stand at the end here, each heading directly above its block.
  expect(blocks.slice(-4).map(({ block_type }) => block_type)).toEqual(types);
  const ids = blocks.map(({ block_id }) => block_id);
  // Their order is left open; what counts is that no own block has been lost.
  expect(ids).toEqual(expect.arrayContaining(before.blocks.map(({ block_id }) => block_id)));

  const added = blocks.filter(({ block_id }) => before.blocks.every((own) => own.block_id !== block_id));
  // Reads the card without a token, as a visitor does, and gives the types of those added blocks
  // that appear on it.
  const seen = async () => {
    const { card } = (await service.call('GET', '/api/app/v1/creator/xingye24/card')).json;
    const shown = new Set((card as { blocks: Json[] }).blocks.map(({ id }) => id));
    return added.filter(({ block_id }) => shown.has(block_id)).map(({ block_type }) => block_type);
  };
  // The new blocks are enabled from the start, so it is their lack of content that keeps them off
  // the visitor's card.
  expect(await seen()).toEqual([]);
  const [heading] = added;
  await send('POST', `blocks/${heading?.block_id}`, member, { config: { title: '周边' } });
  // The heading shows once it has a title, although the block under it is still empty.
  expect(await seen()).toEqual(['section']);
  // Switching a block off hides it even when it is filled in.
  await send('POST', `blocks/${heading?.block_id}`, member, { enabled: false });
  expect(await seen()).toEqual([]);
});

test('headings keep their side, new ones take that of the header, and in a portfolio all stand left', async () => {
  // This account's card is empty.
  const token = (await service.signIn('13800138013')).access_token;
  // Applies a template and gives the side of each heading in the order of the card.
  const sides = async (id: string) => {
    await send('POST', 'templates/apply', token, { id, mode: 'structure' });
    const { blocks } = await open(token);
    return blocks.flatMap(({ block_type, config }) => (block_type === 'section' ? [config.align] : []));
  };
  // The own heading is centred and the header stands left, so the result tells where each heading
  // got its side from.
  const own = { title: '关于我', align: 'center' };
  await send('POST', 'blocks', token, { block_type: 'section', config: own });
  await send('POST', 'page', token, { header: { align: 'left' } });
  // Two new headings follow the header. The own one has nothing under it, so it gets the place
  // after the whole pattern and comes last, still centred.
  expect(await sides('morning')).toEqual(['left', 'left', 'center']);
  // A set compares the sides whatever the number of headings, and would still fail if there were
  // none.
  expect(new Set(await sides('gallery'))).toEqual(new Set(['left']));
});

const stateOf = async (token: string) =>
  (await send('GET', 'style-share/state', token)) as Json & {
    /**
     * It is 0 while there is no backup.
     */
    backup: { available: boolean; import_id: number };
    original: { available: boolean; count: number };
    shares: Json[];
  };

test.each(['undo', 'restore-backup', 'restore-original'])(
  '%s brings back the card as it was',
  async (way) => {
    const before = await open(member);
    // The second request is a retry after a lost reply: undoing must lead back to the card before both.
    for (const _ of ['first', 'second']) {
      // The second round finds the card unchanged and a backup present, so StyleImports keeps that
      // backup and counts one import, not two. Otherwise the backup would be the card that already
      // wears the style, and undoing would lead nowhere.
      await send('POST', 'templates/apply', member, { id: 'diary', mode: 'structure' });
    }
    const { backup } = await stateOf(member);
    expect(backup.available).toBe(true);
    // The undo route needs this id; the two restore routes ignore it.
    const { import_id } = backup;
    expect((await send('POST', `style-share/${way}`, member, { import_id })).ok).toBe(true);
    // Compares the whole answer, so the order and ids of the blocks must be back as well as the
    // looks.
    expect(await open(member)).toEqual(before);
    // A retry after a lost reply: to undo again succeeds, to restore again is refused.
    expect((await send('POST', `style-share/${way}`, member, { import_id })).ok).toBe(way === 'undo');
    // The repeated request must leave the card alone, whether it was accepted or refused.
    expect(await open(member)).toEqual(before);
    // With a single import counted, undoing brings the count from 1 to 0, which drops the original
    // together with the backup.
    expect(await stateOf(member)).toMatchObject({
      backup: { available: false },
      original: { available: false },
    });
  },
);

test.each(['restore-backup', 'restore-original'])(
  '%s takes off the look and leaves the rest',
  async (way) => {
    // The card being restored has no looks for members, so restoring the original is open to this
    // user too.
    const token = free;
    const before = await open(token);
    const [price] = before.blocks.filter(({ block_type }) => block_type === 'price_list');
    const [wall] = before.blocks.filter(({ block_type }) => block_type === 'works_wall');
    const [faq] = before.blocks.filter(({ block_type }) => block_type === 'faq');
    await send('POST', 'templates/apply', token, { id: 'night', mode: 'structure' });
    const worn = await open(token);
    const ids = ({ blocks }: typeof before) => blocks.map(({ block_id }) => block_id);
    const added = worn.blocks.filter(({ block_id }) => !ids(before).includes(block_id));
    // More than one block must have been added: one is filled in below and stays, the rest is
    // still empty and has to go.
    expect([worn.page.layout, added.length > 1]).toEqual(['portfolio', true]);

    // Months later.
    const change = (id: unknown, body: Json) => send('POST', `blocks/${id}`, token, body);
    // The items are content, not style, so they must outlast the restoring.
    await change(price?.block_id, { config: { items: [{ name: '单人', price: '¥200' }] } });
    await change(wall?.block_id, { enabled: false });
    // The user deletes this block, not the style, so it isn't among the ids in gone and must not
    // return.
    await send('DELETE', `blocks/${faq?.block_id}`, token);
    const heading = added.find(({ block_type }) => block_type === 'section');
    // With a title the heading no longer counts as untouched, which saves it from being removed
    // with the other added blocks.
    await change(heading?.block_id, { config: { title: '夜景' } });
    const text = { block_type: 'text', config: { text: '新写的', align: 'center' } };
    // Written by the user after the import, this block is not among the added ids. It has no
    // former version either, so its align must stay, although align is a style setting.
    const { block_id: own } = await send('POST', 'blocks', token, text);
    await send('POST', 'page', token, { headline: '新的一句话', visibility: 'unlisted' });

    expect((await send('POST', `style-share/${way}`, token)).ok).toBe(true);
    const after = await open(token);
    const { layout, background_state } = before.page;
    expect(after.page).toMatchObject({
      layout,
      background_state,
      headline: '新的一句话',
      visibility: 'unlisted',
    });
    // The expected order is the former one without the deleted block, followed by the user's new
    // text.
    const left = ids(before).filter((id) => id !== faq?.block_id);
    // The heading that was kept is left out of the comparison and checked by itself below.
    expect(ids(after).filter((id) => id !== heading?.block_id)).toEqual([...left, own]);
    const find = (id: unknown) => after.blocks.find(({ block_id }) => block_id === id);
    expect(find(price?.block_id)?.config.items).toEqual([{ name: '单人', price: '¥200' }]);
    expect(find(heading?.block_id)?.config.title).toBe('夜景');
    expect(find(own)?.config.align).toBe('center');
    // Apart from being hidden the block equals its former self, so its style settings have
    // returned too.
    expect(find(wall?.block_id)).toEqual({ ...wall, enabled: false });
  },
);

test('frames that nobody has filled in go with the next template, and come back when it is taken off', async () => {
  // This account's card is empty.
  const token = (await service.signIn('13800138013')).access_token;
  // Each call that changes the card gets the next import id: booking 1, diary 2, wall 3.
  const wear = (id: string) => send('POST', 'templates/apply', token, { id, mode: 'structure' });
  const types = async () => (await open(token)).blocks.map(({ block_type }) => block_type).join(' ');
  await wear('booking');
  await wear('diary');
  const heading = (await open(token)).blocks.find(({ block_type }) => block_type === 'section');
  // Filling in the first heading makes it the user's own, so the next template can't remove it as
  // an empty frame.
  await send('POST', `blocks/${heading?.block_id}`, token, { config: { title: '关于我' } });
  const before = await open(token);
  expect(await types()).toBe('availability section link section text section price_list section image');
  await wear('wall');
  // The repetition changes nothing, so import 3 still holds the card from before the first wall.
  await wear('wall');
  // Text and image were empty and have no place in this pattern, so they are gone. The
  // availability block stays, as its type shows something without any input and is not treated as
  // a frame.
  expect(await types()).toBe('availability section link section product section price_list');
  await send('POST', 'style-share/undo', token, { import_id: 3 });
  // The removed blocks are taken from the snapshot and return to their old places with their old
  // ids, while the untouched ones that came with wall disappear.
  expect(await open(token)).toEqual(before);
});

test('a shared style leads from any text to the looks of its card, until it is stopped', async () => {
  await send('POST', 'page', member, { layout: 'journal', page_style: { button_preset: 'glass' } });
  const share = () => send('POST', 'style-share', member, { name: '手帐风', show_author: true });
  const { code, path } = await share();
  // The same style under the same name is not stored twice, so sharing again gives the first code.
  expect((await share()).code).toBe(code);
  // The letters I, L, O and U don't occur in codes.
  expect(code).toMatch(/^TV-[0-9A-HJKMNP-TV-Z]{4}-[0-9A-HJKMNP-TV-Z]{4}$/);
  // The code sits inside an address with other text around it, and find has to pick it out.
  const lookup = () =>
    send('POST', 'style-share/lookup', free, { text: `看这个：https://tavlo.test${path}?f=1` });
  expect(await lookup()).toMatchObject({
    own: false,
    share: {
      code,
      author: 'xingye24',
      summary: { layout_label: '手帐', background_label: '夜色', button_label: '玻璃' },
      member_items: { appearance: ['版式：手帐', '按钮：玻璃'] },
    },
  });
  // The preview is fetched before the style is applied, so it can't simply show a card that
  // already wears it.
  const preview = `/api/app/v1/creator/style-preview/card?code=${code}&mode=appearance`;
  const { card } = (await service.call('GET', preview, { token: free })).json as { card: Json };
  await send('POST', 'style-share/apply', free, { code, mode: 'appearance' });
  const shown = (await service.call('GET', '/api/app/v1/creator/linxia/card', { token: free })).json.card;
  // The preview must match what the card looks like after applying, including the free looks that
  // replace those for members.
  expect(shown).toEqual(card);

  await send('POST', `style-share/${code}/revoke`, member);
  // Here code is that of the error, not of the share: a revoked share is answered like an unknown
  // one.
  expect((await lookup()).code).toBe('not_found');
  // The owner still sees the stopped share in the list, marked as revoked.
  expect((await stateOf(member)).shares).toEqual([{ code, name: '手帐风', revoked: true }]);
});
