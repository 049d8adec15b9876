import { expect, test } from 'vitest';
import { ImageLoader } from '../images/image-loader.ts';
import { storedForm } from '../net/session-tokens.ts';
import { testTokens } from '../net/test-client.ts';
import { TestPhone } from '../platform/test-dependencies.ts';
import { showView } from '../ui/layers/show-view.ts';
import { AppController } from './app-controller.ts';
import { AppRoot } from './app-root.tsx';

test.each([
  ['signs out', (app: AppController) => app.logout()],
  ['is signed out by the service', (app: AppController) => app.endSessionWithMessage('请重新登录')],
])('nothing is left of the pictures of a user who %s', async (_, leave) => {
  const phone = new TestPhone(() => ({ json: { ok: true, features: {} } }));
  phone.storage.values.set('privacy_consent_v1', '1');
  phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  const images = new ImageLoader(async () => new Uint8Array([1]));
  const controller = new AppController(phone.deps);
  showView(<AppRoot controller={controller} images={images} />);
  await controller.start();
  expect(controller.stage.value).toBe('main');
  const picture = new URL('https://www.tavlo.test/private.jpg');
  await images.load(picture);
  expect(images.addressInMemory(picture)).toBeDefined();
  await leave(controller);
  await expect.poll(() => images.addressInMemory(picture)).toBeUndefined();
});
