/*
 * Checks over HTTP how users add tags to the catalogue: where a tag may stand, when a similar name
 * has to be confirmed, and what a restart repairs in stored tags. The tests look parents up by
 * name, send the new tag and compare the catalogue before and after.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
let token: string;
// Each test gets a service of its own, since added tags stay in the catalogue and would change the
// counts and similar names of the next test.
beforeEach(async () => {
  service = await startService();
  token = (await service.signIn()).access_token;
});
afterEach(() => service.close());

const catalogue = async () => (await service.call('GET', '/api/catalog/tags')).json.tags as Json[];
/**
 * An unknown name gives undefined, so the request then goes out without a parent.
 */
const idOf = async (name: string) => (await catalogue()).find((tag) => tag.name === name)?.tag_id;
const add = async (name: string, parent: string, more: Json = {}) => {
  const body = { name, parent_tag_id: await idOf(parent), lang: 'zh', ...more };
  return await service.call('POST', '/api/tags', { token, body });
};

test('a new tag stands in the catalogue at once, and goes on a work', async () => {
  // The blanks around the name are cut off, as the next line finds the tag by the bare name.
  const { tag } = (await add(' 竹林 ', '自然')).json as { tag: Json };
  expect((await catalogue()).filter(({ name }) => name === '竹林')).toEqual([tag]);
  const body = { tags: [Number(tag.tag_id)] };
  const saved = await service.call('PUT', '/api/image/202609180009', { token, body });
  expect(saved.json.image).toMatchObject({ tags: [{ name: '竹林', color: '#2F9E77' }] });
  // Below what people have added more may come, however deep it lies.
  expect((await add('雨后竹林', '竹林', { confirm_new: 1 })).status).toBe(200);
});

test('a name like one that there is has to be confirmed, and is added once', async () => {
  const count = (await catalogue()).length;
  const refused = await add('小孙悟空', '原创角色');
  expect([refused.status, refused.json.code]).toEqual([409, 'similar_tags']);
  const candidate = {
    tag_id: await idOf('孙悟空'),
    name: '孙悟空',
    path: '角色 › 西游记 › 取经人 › 孙悟空',
  };
  // The path runs from the root down to the similar tag, so the user can tell which one is meant.
  expect(refused.json.candidates).toEqual([candidate]);

  const { tag } = (await add('小孙悟空', '原创角色', { confirm_new: 1 })).json;
  // Sending the confirmed request again returns the first tag, and the count below rises by one,
  // not two.
  expect((await add('小孙悟空', '原创角色', { confirm_new: 1 })).json.tag).toEqual(tag);
  expect(await catalogue()).toHaveLength(count + 1);
});

// All of these are sent as confirmed, so it is not the likeness of a name that refuses them. 风格 is
// not among the roots that take new tags, and below 姿势 the service's own tags take them only
// directly under the root.
test.each([
  ['', '自然'],
  ['新风格', '风格'],
  ['小树林', '森林'],
  ['站得更直', '站姿'],
  ['白娘子', '白素贞'],
  ['无家可归', '没有这个'],
])('"%s" can not be added below %s', async (name, parent) => {
  const count = (await catalogue()).length;
  expect((await add(name, parent, { confirm_new: 1 })).status).toBe(400);
  expect(await catalogue()).toHaveLength(count);
});

test('what an earlier version took below a character stands beside it after the next start', async () => {
  const { tag } = (await add('白娘子', '白蛇传')).json as { tag: Json };
  const [character, group] = [await idOf('白素贞'), await idOf('白蛇传')];
  await service.close({ keepData: true });
  const file = join(service.dataFolder, 'service.json');
  const stored = JSON.parse(readFileSync(file, 'utf8'));
  // This drops the mark add_restricted from all stored tags and moves just the new one below the
  // character. The start has to bring back both the mark and the place.
  const older = ({ add_restricted: _, ...one }: Json) =>
    one.tag_id === tag.tag_id ? { ...one, parent_tag_id: character } : one;
  writeFileSync(file, JSON.stringify({ ...stored, tags: stored.tags.map(older) }));

  service = await startService({ dataFolder: service.dataFolder });
  token = (await service.signIn()).access_token;
  expect((await catalogue()).find(({ tag_id }) => tag_id === tag.tag_id)).toEqual(tag);
  // The tag was made in the group, so the comparison above proves that it has moved back there.
  expect(tag.parent_tag_id).toBe(group);
  // Both the character and the tag beside it are closed again, so neither takes a tag below it.
  for (const one of ['白素贞', '白娘子']) {
    expect((await add('小白', one, { confirm_new: 1 })).status).toBe(400);
  }
});
