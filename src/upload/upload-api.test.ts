import { expect, test } from 'vitest';
import { testClient } from '../net/test-client.ts';
import { UploadApi } from './upload-api.ts';

test('the last upload configuration counts', async () => {
  let config = { watermark_on_mode: 2, direct_upload: { enabled: true, parts: 3 } };
  const { client } = await testClient(() => ({ json: { ok: true, ...config } }));
  const api = new UploadApi(client);
  await api.fetchConfig();
  expect([api.watermarkMode, api.directUpload]).toEqual([2, { enabled: true, parts: 3 }]);
  config = { watermark_on_mode: 3, direct_upload: { enabled: false, parts: 3 } };
  await api.fetchConfig();
  expect([api.watermarkMode, api.directUpload]).toEqual([1, undefined]);
});
