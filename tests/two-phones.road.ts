/*
 * Lets two phones of one account work on the same unfinished photos and checks that no photo is
 * lost or published twice. Both pages talk to one service, and the test reads its stored drafts
 * and works straight from the data folder. The first phone keeps an old list of drafts while the
 * other one changes them, then publishes what is left.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Draft } from '../service/uploads/drafts.ts';
import { takePhoto } from '../service/uploads/test-uploads.ts';
import type { Work } from '../service/works/work.ts';
import { addPhotos } from './add-photos.ts';
import { inFront, startTavlo } from './tavlo.ts';

function hand(page: Page) {
  const on = (id: string) => inFront(page, id);
  return { page, on, tap: (id: string) => on(id).tap() };
}

/** Two phones of one account, open side by side. */
async function openTwoPhones(options?: Parameters<typeof startTavlo>[0]) {
  const tavlo = await startTavlo(options);
  const one = hand(await tavlo.openApp());
  const other = hand(await tavlo.openApp({ width: 360 }));
  return { ...tavlo, one, other };
}

test('photos that were left unfinished on one phone are finished on two, and each becomes one work', async () => {
  const started = Date.now();
  const { one, other, dataFolder } = await openTwoPhones();
  // Reads the file anew at each call, so that polling sees changes. Works made before the test
  // began are left out.
  const stored = () => {
    const data = JSON.parse(readFileSync(join(dataFolder, 'service.json'), 'utf8'));
    const drafts: Draft[] = data['upload-drafts'].all;
    const works: Work[] = data.works ?? [];
    return { drafts, works: works.filter(({ createdAt }) => createdAt > started) };
  };
  const photoOf = async (colour: string) => ({
    name: `${colour}.jpg`,
    mimeType: 'image/jpeg',
    buffer: await takePhoto({ colour, size: [900, 700] }),
  });
  const saved = new Set<string>();
  // A set, because one draft may be saved several times. The list's own address has no part after
  // upload-drafts and does not count.
  one.page.on('requestfinished', (request) => {
    const [draft] = /upload-drafts\/[^/]+$/.exec(request.url()) ?? [];
    if (draft) saved.add(draft);
  });
  await addPhotos(one.page, await Promise.all(['#3a7d44', '#7d3a44', '#443a7d'].map(photoOf)));
  await expect.poll(() => saved.size).toBe(3);
  // The app writes its queue to the phone's storage after a short pause.
  await one.page.waitForTimeout(500);
  // This phone stays open from here on, with all three drafts in its list.
  const known = one.page.waitForResponse(/\/api\/upload-drafts$/);
  // A question on leaving the page would otherwise hold up the reload.
  one.page.on('dialog', (dialog) => void dialog.accept());
  await one.page.reload();
  await known;

  // The other one adds a photo, publishes the first one and goes on with the second.
  const added = await photoOf('#7d7a3a');
  other.page.once('filechooser', (picker) => void picker.setFiles([added]));
  await other.tap('tab-upload');
  await other.tap('upload-resume-continue');
  await other.tap('upload-thumb-0');
  await other.tap('upload-submit');
  // Waits for the first work, so that the rotation below goes to the second photo and not to the
  // one being published.
  await expect.poll(() => stored().works.length).toBe(1);
  await other.tap('upload-rotate-right');
  await other.tap('upload-shooting-public');
  const isSaved = (draft: Draft) => draft.rotation_degrees === 90 && draft.shooting_params_public === false;
  await expect.poll(() => stored().drafts.some(isSaved)).toBe(true);

  await one.tap('tab-upload');
  // Three photos and one more make four, and one of them is published. The old list also held
  // three, but with the published one and without the added one.
  await one.on('upload-resume-message').getByText('还有 3 张').waitFor();
  await one.tap('upload-resume-continue');
  await one.tap('upload-submit-all');
  await one.on('upload-complete').waitFor();
  const described = () =>
    stored().works.map(({ areParamsPublic, picture }) => [picture.turns, areParamsPublic]);
  // Sorting makes the order of publishing irrelevant. The single turn is the 90 degrees set on the
  // other phone, and its false shows that the hidden settings came along too.
  await expect
    .poll(() => described().sort())
    .toEqual([
      [0, true],
      [0, true],
      [0, true],
      [1, false],
    ]);
});
