/*
 * Keeps one card in memory and answers the editor's requests from it, so that tests can run the
 * real `CardEditorState` without a network. A request first goes to the test's own `answer`; reads
 * then get a copy of the card, and deletions are carried out at once. Other changes take the next
 * entry from `faults`, are recorded in `saves` and alter the stored blocks or page. Tests get
 * these live objects back, so they can arrange a state before a request and inspect it afterwards.
 */
import type { TestAnswer, TestService } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { asJsonMap, asJsonMapList, asStringList, type JsonObject } from '../../values/json.ts';
import { CardEditorState } from './card-editor-state.ts';

/** What happens to a save: `unheard` never arrives, `lost` is saved but not answered, a promise delays it. */
type Fault = 'lost' | 'unheard' | TestAnswer | Promise<unknown>;

/** A service that keeps one card and trims what it is sent, and a phone with its editor. */
export async function openService(
  answer: (...request: Parameters<TestService>) => TestAnswer | undefined = () => undefined,
) {
  // `page` holds this same object, so an assignment to `header` also shows in the next page that
  // is read.
  const header: Record<string, unknown> = { tags: ['原神'], align: 'left' };
  const page: Record<string, unknown> = { headline: '', bio: '', header };
  const blocks: Record<string, unknown>[] = [
    { block_id: 1, block_type: 'text', enabled: true, config: { title: '你好', text: '' } },
    {
      block_id: 2,
      block_type: 'price_list',
      enabled: true,
      config: { items: [{ title: '单人', price: '300' }] },
    },
    {
      block_id: 3,
      block_type: 'image_grid',
      enabled: true,
      config: { images: [{ caption: '' }, { caption: '' }, { caption: '' }] },
    },
  ];
  // Taken from the front, one for each change other than a deletion. With an empty list, changes
  // succeed.
  const faults: Fault[] = [];
  const saves: JsonObject[] = [];
  // The reviver sees each value at any depth, so nested strings are trimmed too. The round trip
  // also makes a copy, which keeps the stored card apart from the editor's objects.
  const trimmed = (value: unknown): unknown =>
    JSON.parse(JSON.stringify(value), (_key, entry) => (typeof entry === 'string' ? entry.trim() : entry));
  const keep = (path: string, sent: JsonObject) => {
    const { config, header: head, ...rest } = trimmed(sent) as JsonObject;
    if (path.endsWith('/page')) {
      Object.assign(header, head);
      return Object.assign(page, rest);
    }
    if (path.endsWith('/blocks')) {
      // With three blocks the new id is 10 + 3 = 13. The reply is built after the push and gives 9
      // + 4 = 13, so both agree.
      return blocks.push({ block_id: 10 + blocks.length, config, enabled: true, ...rest });
    }
    const block = blocks.find(({ block_id }) => path.endsWith(`/${block_id}`))!;
    // Settings are merged by key: those that weren't sent keep their values.
    return Object.assign(block, { config: { ...asJsonMap(block.config), ...asJsonMap(config) } }, rest);
  };
  // Callers write into the result, which reaches the stored block only as long as `asJsonMap`
  // hands back the same object.
  const config = (id: number): Record<string, unknown> =>
    asJsonMap(blocks.find(({ block_id }) => block_id === id)?.config);
  const { app, phone, recovered, session } = await testApp(async (request) => {
    const own = answer(request);
    if (own) return own;
    const { method, url, json } = request;
    const path = url.pathname;
    // Has to come before the general GET below, which would answer with the whole page.
    if (method === 'GET' && path.endsWith('/card')) return { json: { ok: true, card: {} } };
    if (method === 'GET') {
      const block_catalog = { no_copy: ['image_grid'] };
      // Cloned, so that later changes here can't reach into what the editor has already loaded.
      return {
        json: structuredClone({ ok: true, username: 'lin', page, blocks, app_blocks: [], block_catalog }),
      };
    }
    // For a path ending in `3/images/1`, `id` is 3 and `place` is 1, counted from zero. Later
    // images move up by one place.
    const [, id, place] = /(\d+)\/images\/(\d+)$/.exec(path) ?? [];
    if (id) {
      const { images } = config(Number(id));
      Object.assign(config(Number(id)), {
        images: asJsonMapList(images).filter((_, at) => at !== Number(place)),
      });
      return { json: { ok: true } };
    }
    if (method === 'DELETE') {
      blocks.splice(
        blocks.findIndex(({ block_id }) => path.endsWith(`/${block_id}`)),
        1,
      );
      return { json: { ok: true } };
    }
    // A promise only delays: the change then goes on as usual. `unheard` and a ready answer return
    // before anything is stored, while `lost` runs to the end and fails only in its reply.
    const fault = faults.shift();
    if (fault instanceof Promise) await fault;
    else if (fault === 'unheard') return { fault: 'socket' };
    else if (fault && fault !== 'lost') return fault;
    const [, named] = /\/blocks\/(\d+)/.exec(path) ?? [];
    // Checked after the delay, so a block deleted while its save was waiting is reported as gone.
    if (named && !blocks.some(({ block_id }) => block_id === Number(named))) {
      return { status: 404, json: { ok: false, code: 'not_found', message: '这个块已经删除。' } };
    }
    // Recorded as it was sent, before trimming.
    saves.push(json as JsonObject);
    if (path.endsWith('/refs')) {
      // The id is the part before last: `3` in a path ending in `3/refs`. Each image id adds one
      // image with an empty caption.
      const block = config(Number(path.split('/').at(-2)));
      const added = asStringList((json as JsonObject).image_ids).map(() => ({ caption: '' }));
      Object.assign(block, { images: [...asJsonMapList(block.images), ...added] });
      return fault === 'lost' ? { fault: 'socket' } : { json: { ok: true } };
    }
    keep(path, json as JsonObject);
    return fault === 'lost' ? { fault: 'socket' } : { json: { ok: true, block_id: 9 + blocks.length } };
  });
  const open = async (styleCode?: string) => {
    const editor = new CardEditorState(app, styleCode);
    await editor.load();
    return editor;
  };
  /**
   * The network breaks off during the next change: the change arrives (unless `arrives` is false), its reply
   * doesn't. Call the result to reconnect.
   */
  const loseNetwork = ({ arrives = true } = {}) => {
    const service = phone.service;
    let isGone = false;
    phone.service = async (request) => {
      // Reads still work until the first change. From then on everything fails, reads included,
      // until the returned function puts the old service back.
      if (!isGone && request.method === 'GET') return service(request);
      if (!isGone && arrives) await service(request);
      isGone = true;
      return { fault: 'socket' };
    };
    return () => {
      phone.service = service;
    };
  };
  const drafts = () => [...phone.storage.values.keys()].filter((key) => key.startsWith('mini_draft'));
  return {
    app,
    faults,
    saves,
    page,
    header,
    blocks,
    config,
    phone,
    open,
    drafts,
    loseNetwork,
    recovered,
    session,
  };
}
