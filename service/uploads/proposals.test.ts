import { runInNewContext } from 'node:vm';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { termsVersion } from '../billing/catalogue.ts';
import { serviceAddress } from '../core/address.ts';
import type { Json } from '../core/area.ts';
import { formWith, openUploads, takePhoto } from './test-uploads.ts';

/**
 * Opened anew before each test, so that drafts, settings and credits of one test don't reach the
 * next.
 */
let tavlo: Awaited<ReturnType<typeof openUploads>>;
beforeEach(async () => {
  tavlo = await openUploads();
});
afterEach(() => tavlo.service.close());

/**
 * IFD3 is where sharp expects the GPS fields. A value has three fractions for degrees, minutes and
 * seconds: '30/1 15/1 9/1' is 30 + 15/60 + 9/3600 = 30.2525.
 */
const at = (latitude: string, longitude: string) => ({
  IFD3: { GPSLatitudeRef: 'N', GPSLatitude: latitude, GPSLongitudeRef: 'E', GPSLongitude: longitude },
});

test('a place is proposed to those who allow it, and none for fields full of zeros', async () => {
  const place = async (latitude: string, longitude: string) => {
    const exif = at(latitude, longitude);
    const { place, place_auto, place_suggestions } = await tavlo.stage('demo', await takePhoto({ exif }));
    const names = (place_suggestions as Json[]).map((one) => [one.name, one.is_new]);
    return { auto: place_auto && (place as Json).name, names };
  };
  // About 30.2525, 120.1286, some ten metres from the position listed for 西湖 · 曲院风荷 and so well
  // within the 0.3 km that count as being there.
  const lake = ['30/1 15/1 9/1', '120/1 7/1 43/1'] as const;
  const none = { auto: false, names: [] };
  // The same photo is staged before and after the consent, so only the consent can explain the
  // difference.
  expect(await place(...lake)).toEqual(none);
  await tavlo.call('demo', 'POST', '/api/account/photo-location-consent', { granted: true });
  expect(await place(...lake)).toEqual({ auto: '西湖 · 曲院风荷', names: [] });
  // The consent doesn't reach back: the draft staged before it stays without a place. The match
  // also fixes the number of drafts at two.
  expect((await tavlo.get('demo', '/api/upload-drafts')).items).toMatchObject([
    { place_id: null },
    { place_id: 501 },
  ]);
  // About 31.2944, 120.6339, less than 0.1 km from 桂花公园. That place isn't in the user's library
  // yet, so it is only suggested. The others follow by distance, at about 2.4 and 4 km.
  const { auto, names } = await place('31/1 17/1 40/1', '120/1 38/1 2/1');
  expect([auto, names]).toEqual([
    false,
    [
      ['桂花公园', true],
      ['平江路', false],
      ['山塘街', true],
    ],
  ]);
  // Zeros give the position 0, 0, which is taken as hidden. The next line's 0/0 is no finite
  // number, and is dropped by the other half of the same check.
  expect(await place('0/1 0/1 0/1', '0/1 0/1 0/1')).toEqual(none);
  expect(await place('0/0 0/0 0/0', '0/0 0/0 0/0')).toEqual(none);
});

test('tags follow from the picture: the same one always gets the same, from both models', async () => {
  // Stages the bytes as a new draft and asks both routes for tags. The local model's categories
  // must contain the roots and multi of the first answer.
  const propose = async (bytes: Uint8Array) => {
    const { draft_id } = await tavlo.stage('demo', bytes);
    const { roots, multi } = await tavlo.get('demo', `/api/upload-drafts/${draft_id}/auto-tags?rotation=0`);
    const form = new FormData();
    form.append('draft_id', String(draft_id));
    form.append('rotation_degrees', '0');
    const local = (await tavlo.call('demo', 'POST', '/api/ai-local-tag', form)).json;
    expect(local.local_model_review).toMatchObject({
      categories: { ...(roots as Json), ...(multi as Json) },
    });
    const scene = Object.values(roots as Json).map((one) => (one as Json).tag_id);
    return { roots, multi, scene };
  };
  const wood = await takePhoto({ colour: '#2f7d3a' });
  const first = await propose(wood);
  expect(first.scene).toContain(tavlo.tagId('森林'));
  // This is a second draft of the same bytes, so the tags can't depend on the draft's id.
  expect(await propose(wood)).toEqual(first);
  expect((await propose(await takePhoto({ colour: '#3f8fd8' }))).scene).toContain(tavlo.tagId('海边'));
});

test('who takes the mark of an AI off a picture has the work looked at first', async () => {
  // The label is found by searching the raw metadata for the text AIGC, so this small packet is
  // enough.
  const xmp = '<x:xmpmeta xmlns:x="adobe:ns:meta/"><AIGC>{"Label":"1"}</AIGC></x:xmpmeta>';
  const made = await sharp(await takePhoto())
    .withXmp(xmp)
    .toBuffer();
  const marked = await tavlo.stage('demo', made);
  expect(marked).toMatchObject({ ai_detected: true, has_ai_label: true });
  // Denying the label is what leads to the review. With is_ai_artwork set, the work would be
  // public and carry the label.
  const reply = await tavlo.publish('demo', marked.draft_id, { is_ai_artwork: 0 });
  expect(reply.json).toMatchObject({ review_pending: true, review_message: expect.stringContaining('审核') });
  const [id] = reply.json.image_ids as string[];
  await tavlo.settled('demo', id);
  // The owner still sees the waiting work, while for another user it doesn't exist.
  expect((await tavlo.get('demo', `/api/image/${id}/detail`)).image).toMatchObject({ review_pending: true });
  expect((await tavlo.call('other', 'GET', `/api/image/${id}/detail`)).status).toBe(404);
});

test('the settings for uploads are the defaults of the next batch', async () => {
  const config = async () => await tavlo.get('demo', '/api/app/v1/upload/config');
  expect(await config()).toMatchObject({
    watermark_default: false,
    training_opt_out: { default: true },
    shooting_params_public: { default: true },
  });
  // Training and opting out are opposites, so true here must come back as an opt-out default of
  // false. The watermark 'id' comes back as mode 2, the number that publishing reads as 'id'.
  const settings = { training: true, watermark: 'id', shooting_params_public: false };
  await tavlo.call('demo', 'POST', '/api/account/upload-settings', { source: 'first_prompt', ...settings });
  expect(await config()).toMatchObject({
    watermark_default: true,
    watermark_on_mode: 2,
    training_opt_out: { default: false },
    shooting_params_public: { default: false },
  });
  // Nothing is chosen for this draft, so its values can only come from the saved settings.
  await tavlo.stage('demo', await takePhoto());
  expect((await tavlo.get('demo', '/api/upload-drafts')).items).toMatchObject([
    { watermark: true, shooting_params_public: false },
  ]);
});

test('each gate has an account that stands before it', async () => {
  const photo = await takePhoto();
  const codes = {
    '13800138001': 'profile_required',
    '13800138002': 'consent_required',
    '13800138004': 'account_restricted',
    '13800138005': 'account_deletion_pending',
    'harbour@example.com': 'phone_verification_required',
    'xiaoman@example.com': 'phone_verification_required',
  };
  // The photo is a good one, so the refusal is due to the account. Its name is passed as the
  // message, to tell which one failed.
  for (const [account, code] of Object.entries(codes)) {
    const { access_token: token } = await tavlo.service.signIn(account);
    const reply = await tavlo.service.call('POST', '/api/upload-drafts', {
      token,
      body: formWith('file', photo),
    });
    expect([reply.status, reply.json.code], account).toEqual([403, code]);
  }
  const prompt = async (token: string) =>
    (await tavlo.service.call('GET', '/api/account/upload-settings', { token })).json;
  const { access_token: token } = await tavlo.service.signIn('13800138012');
  expect(await prompt(token)).toMatchObject({ first_prompt_needed: false, location_prompt_needed: true });
  // Declining is an answer too: after false the question isn't put again.
  const body = { source: 'location_prompt', photo_location: false };
  await tavlo.service.call('POST', '/api/account/upload-settings', { token, body });
  expect(await prompt(token)).toMatchObject({ first_prompt_needed: false, location_prompt_needed: false });
});

test('an untouched original is for members, who get the very file back; others see no trace of its place', async () => {
  const photo = await takePhoto({ exif: at('30/1 15/1 9/1', '120/1 7/1 43/1') });
  const { draft_id } = await tavlo.stage('demo', photo);
  // Called before and after paying, with the same draft. The refusal is thrown before the draft is
  // changed, so it can still be published.
  const publish = () => tavlo.publish('demo', draft_id, { original_archive: 1 }, 'same');
  const refused = await publish();
  expect([refused.status, refused.json.code]).toEqual([403, 'membership_required']);
  const month = { kind: 'VIP_PURCHASE', plan: 'month', idempotency: 'app-0001', provider: 'wechat' };
  const order = { ...month, terms: termsVersion, agreed: true };
  const { pay } = (await tavlo.call('demo', 'POST', '/api/app/v1/billing/orders', order)).json;
  const paid = new FormData();
  paid.set('action', 'pay');
  // The payment address is absolute, while call takes a path, so the service's address is cut off
  // first.
  await tavlo.service.call('POST', String((pay as Json).url).replace(serviceAddress, ''), { body: paid });
  expect((await publish()).status).toBe(200);

  // From here on another account is used, which is a member without an order in this test.
  const { access_token: token } = await tavlo.service.signIn('13800138009');
  const eligible = '/api/upload/original-archive/eligibility';
  expect((await tavlo.service.call('GET', eligible, { token })).json).toMatchObject({
    allowed: true,
    vip: true,
  });
  const fields = { tags: tavlo.tagId('海边'), original_archive: 1 };
  const headers = { 'x-tavlo-idempotency-key': 'a' };
  const body = formWith('files', photo, 'a.jpg', fields);
  const { json } = await tavlo.service.call('POST', '/api/upload', { token, body, headers });
  const [id] = json.image_ids as string[];
  let address = '';
  // The original isn't there at once, so the detail is asked for, as another user, until it has an
  // address.
  await expect
    .poll(async () => {
      const { image } = await tavlo.get('demo', `/api/image/${id}/detail`);
      address = String((image as Json | undefined)?.original_url ?? '');
      return address;
    })
    .not.toBe('');
  const fetched = async (url: string, bearer?: string) => {
    const reply = await fetch(tavlo.service.base + url, {
      headers: bearer ? { authorization: `Bearer ${bearer}` } : {},
    });
    return { status: reply.status, bytes: Buffer.from(await reply.arrayBuffer()) };
  };
  // What others get is a picture 600 pixels wide without any EXIF, and so without the GPS fields
  // that the upload had.
  const shown = await sharp((await fetched(address)).bytes).metadata();
  expect([shown.width, shown.exif]).toEqual([600, undefined]);
  const file = address.replace('/original', '/file');
  // The bytes are compared whole, so an archive that was encoded again would fail, even if it
  // looked the same.
  expect((await fetched(file, token)).bytes).toEqual(photo);
  expect((await fetched(file)).status).toBe(401);
});

test('what is said of a pose follows from the tags; the same picture is charged once for them', async () => {
  const { call, get, tagId } = tavlo;
  const bytes = await takePhoto();
  const analyze = async (...names: string[]) => {
    const form = formWith('image', bytes, 'a.jpg', { tag_ids: names.map(tagId) });
    return (await call('demo', 'POST', '/api/pose/analyze', form)).json;
  };
  const credits = async () =>
    Number((await get('demo', '/api/billing/ai/estimate?task=pose_analysis')).available);
  const before = await credits();
  const { pose } = await analyze('回眸', '海边');
  const after = await credits();
  expect(after).toBeLessThan(before);
  expect(pose).toMatchObject({
    pose_summary: '回眸，在海边',
    photographer_note: expect.stringContaining('机位'),
  });
  // The tags come in the other order, which must give the same key and no new charge. The array is
  // evaluated from left to right, so the credits are read after the analysis.
  expect([(await analyze('海边', '回眸')).pose, await credits()]).toEqual([pose, after]);
  // Another tag makes another key, so the same picture is charged again.
  expect((await analyze('奔跑')).pose).not.toEqual(pose);
  expect(await credits()).toBeLessThan(after);
});

test('the page for the library keeps to the upload settings and to the gates', async () => {
  const { access_token: token } = await tavlo.service.signIn('13800138009');
  const call = (method: string, path: string, body?: Json | FormData) =>
    tavlo.service.call(method, path, { token, body });
  const settings = { source: 'settings', shooting_params_public: false, watermark: 'nickname' };
  await call('POST', '/api/account/upload-settings', settings);
  // Maker and model alone already give shooting parameters, so the null below is due to the
  // setting and not to an empty photo.
  const photo = await takePhoto({ exif: { IFD0: { Make: 'SONY', Model: 'ILCE-7M4' } } });
  const send = () => call('POST', '/upload?dest=library', formWith('files', photo));
  await send();
  const [work] = (await call('GET', '/api/library')).json.items as Json[];
  // The work must be released before another user can look at it.
  await call('POST', '/api/library/release', { image_ids: [work?.image_id] });
  const { image } = await tavlo.get('other', `/api/image/${work?.image_id}/detail`);
  expect(image).toMatchObject({ shooting_params: null, watermark: true });

  const leaving = { password: 'tavlo-demo-2026', confirm: true };
  await call('POST', '/api/app/v1/settings/deletion', leaving);
  // The same request went through before, so the pending deletion is what closes the gate.
  expect((await send()).status).toBe(403);
});

test('the page for the library keeps the choice and says why when nothing was taken', async () => {
  const { access_token: token } = await tavlo.service.signIn('13800138009');
  const page = await tavlo.service.call('GET', '/upload?dest=library', { token });
  const [button, problem] = [{ disabled: false }, { textContent: '' }];
  // Only the length is given, one above the limit of 1000, as the script has to refuse by the
  // count alone.
  const files = { length: 1001 };
  const form = {
    elements: { files: { files } },
    querySelector: (name: string) => (name === 'button' ? button : problem),
  };
  let send = async (_event: object) => {};
  // Rejects if the script sends in spite of the limit. It is replaced below, and fetch looks it up
  // at each call.
  let answer = () => Promise.reject(new Error('Sent without need'));
  const addEventListener = (_name: string, listener: typeof send) => {
    send = listener;
  };
  const scope = { document: { addEventListener }, FormData: class {}, fetch: () => answer() };
  // Takes the first script of the page. Without one, send would stay the empty function and the
  // first expectation would fail on the missing message.
  runInNewContext(/<script>(.*?)<\/script>/s.exec(page.text)?.[1] ?? '', scope);
  const submit = async () => {
    await send({ target: form, preventDefault: () => {} });
    return [problem.textContent, button.disabled];
  };
  expect(await submit()).toEqual(['一次最多上传 1000 个文件，请分几次上传。', false]);
  // Changes the object that the form already holds. Exactly 1000 files are allowed, so now the
  // message has to come from the service's answer.
  files.length = 1000;
  answer = async () => Response.json({ ok: false, message: '这次没有保存，请稍后再试。' }) as never;
  expect(await submit()).toEqual(['这次没有保存，请稍后再试。', false]);
});
