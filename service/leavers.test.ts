/*
 * Gives one account data of many kinds, some of it in lists of other users, then has the account
 * deleted and searches what remains. It looks in three places: the replies of the service, the
 * data file as raw text, and the folder of stored files. The raw text matters because a trace can
 * stay there that no reply shows.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Json } from './core/area.ts';
import { startService } from './test-service.ts';
import { formWith, takePhoto } from './uploads/test-uploads.ts';

const leaver = { account: '13800138009', id: 1010, name: '星野', handle: 'xingye24' };

test('whoever leaves for good leaves nothing in any area, nor in the lists of others', async () => {
  const service = await startService();
  const tokens = [await service.signIn(leaver.account), await service.signIn()].map(
    (one) => one.access_token,
  );
  const callAs =
    (token = '') =>
    async (method: string, path: string, body?: Json | FormData): Promise<Json> => {
      const { json, status } = await service.call(method, path, { token, body });
      // Comparing the path along with the status makes a failure name the request.
      expect([path, status]).toEqual([path, 200]);
      return json;
    };
  const [own, other] = tokens.map(callAs) as [ReturnType<typeof callAs>, ReturnType<typeof callAs>];
  const former = leaver.handle;
  await own('PUT', '/api/user/handle', { handle: 'xingye2026' });
  const photo = await takePhoto();
  // Requests other than GET are answered only after the save, so the file is up to date once such
  // a call returns.
  const stored = () => readFileSync(join(service.dataFolder, 'service.json'), 'utf8');
  const files = () => readdirSync(join(service.dataFolder, 'files'));

  // A ledger with a client, a published calendar and a picture.
  const { booking } = await own('POST', '/api/bookings/orders', {
    client_cn: '阿离',
    client_contact: 'wx-ali',
  });
  await own('POST', `/api/bookings/orders/${(booking as Json).booking_id}/images`, formWith('image', photo));
  const { feed } = await own('POST', '/api/bookings/calendar/feed', {});
  // A queue that somebody else uses too, with a link to its plan.
  const { queue } = await own('POST', '/api/reference-queues', { name: '合拍' });
  const path = `/api/reference-queues/${(queue as Json).queue_id}`;
  await other('POST', `/api/user/${leaver.id}/follow`, {});
  await own('POST', '/api/user/1001/follow', {});
  await own('POST', `${path}/members`, { user_id: 1001 });
  const { share } = await own('POST', `${path}/plan/share`, { days: 7 });
  // What other users see of the account, and all else that an account can store.
  await own('POST', '/api/image/202609180009/like', {});
  await own('POST', '/api/app/v1/card-stats/hit', { u: 'linxia', e: 'view' });
  await own('POST', '/api/creator/blocks', { block_type: 'text', config: { text: '我的卡片' } });
  const film = formWith('frame', photo);
  film.append('video', new File([Buffer.from('1a45dfa3000102030405060708', 'hex')], 'a.webm'));
  film.append('slot', 'background');
  await own('POST', '/api/creator/looks/video', film);
  await own('POST', '/api/creator/versions', { note: '第一版' });
  await own('POST', '/api/creator/style-share', { name: '我的样式' });
  await own('POST', '/api/app/v1/nav', { layout: { hidden: [] } });
  await own('POST', '/api/notifications/read/engagement', {});
  await own('PUT', '/api/app/v1/photo-alerts/subscription', { city_codes: ['330100'] });
  await own('POST', '/api/upload-drafts', formWith('file', photo));
  await own('POST', '/api/app/v1/settings/avatar', formWith('avatar', photo));
  await own('POST', '/api/reports', { target_type: 'user', target_id: '1001', reason: 'abuse' });
  await other('POST', '/api/reports', { target_type: 'user', target_id: String(leaver.id), reason: 'abuse' });
  const marks = [
    leaver.name,
    leaver.handle,
    'xingye2026',
    leaver.account,
    '阿离',
    'wx-ali',
    '合拍',
    '我的卡片',
    '我的样式',
  ];
  // A mark that was never stored would pass the search at the end without proving anything.
  for (const mark of marks) expect(stored()).toContain(mark);

  await own('POST', '/api/app/v1/settings/deletion', { password: 'tavlo-demo-2026', confirm: true });
  // 15 × 24 × 60 + 1 = 21,601 minutes, one more than fifteen days.
  service.pass(15 * 24 * 60 + 1);
  // Passing time deletes nothing by itself: this request does, through catchUp, which lets all
  // areas forget the account before the answer looks up the caller.
  expect((await service.call('GET', '/api/user/settings', { token: tokens[0] })).json.message).toBe(
    '账号已注销。',
  );
  expect((await service.call('GET', new URL(String((feed as Json).url)).pathname)).status).toBe(404);
  expect((await service.call('GET', String((share as Json).url))).status).toBe(404);
  // Nobody else can take the old handles: a printed link must not lead to another person.
  const { access_token: token } = await service.signIn();
  // The first handle was given up by renaming, the second was the last in use. Upper case shows
  // that the comparison ignores case.
  for (const handle of [former.toUpperCase(), 'xingye2026']) {
    const taken = await service.call('PUT', '/api/user/handle', { token, body: { handle } });
    expect(taken.json.code).toBe('handle_taken');
  }
  const { shared_queues } = await callAs((await service.signIn()).access_token)(
    'GET',
    '/api/reference-queues',
  );
  expect(JSON.stringify(shared_queues)).not.toContain('合拍');
  // Stored files are deleted only after data that no longer name them are written, so once the
  // folder is empty, the data file read next is the new one.
  await expect.poll(files).toEqual([]);
  const left = stored();
  for (const mark of marks) expect(left).not.toContain(mark);
  // Finds the id as a number, as in :1010, or at the start of a text, as in "1010". The 30
  // characters on either side show in a failure where it was left.
  expect(left.match(/.{30}(:1010[,}]|"1010[" ]).{30}/g)).toBe(null);
  await service.close();
});
