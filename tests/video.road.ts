/*
 * Takes pictures out of a generated film, trims their black bars and adds them to an upload batch.
 * Photos that resemble one of them are then added, to see that the batch points them out. It needs
 * ffmpeg and is skipped without it.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { takePhoto } from '../service/uploads/test-uploads.ts';
import { hasFfmpeg } from '../service/uploads/video/ffmpeg.ts';
import { makeFilm } from '../service/uploads/video/test-film.ts';
import { uploadsAreReady } from './add-photos.ts';
import { seen, startTavlo } from './tavlo.ts';

test.skipIf(!hasFfmpeg)(
  'pictures of a video go into the batch with their lighting diagram; one that is there already is pointed out',
  async () => {
    const { dataFolder, openApp } = await startTavlo({
      switches: { video_entry: true, similar_pictures: true },
    });
    const page = await openApp();
    const on = (id: string | RegExp) => seen(page, id).first();
    const tap = (id: string | RegExp) => on(id).tap();
    await uploadsAreReady(page);
    await tap('tab-upload');
    await tap('first-upload-confirm');

    const film = makeFilm(['#c03050', '#f0f0f0', '#205080'], { bars: 40 });
    // The MIME type is empty, so the film has to be accepted without one.
    page.once('filechooser', (picker) => void picker.setFiles({ name: 'a.mp4', mimeType: '', buffer: film }));
    await tap('upload-pick-video');
    await tap('video-analyze');
    await tap('video-example-0');
    await tap('video-lighting-1');
    await tap('video-frame-2');
    await tap('video-preview-trim');
    await page.getByText('黑边已去除。').waitFor();
    await page.getByTestId('video-preview-page').getByTestId('feature-back').tap();
    await tap('video-confirm');
    await tap(/^similarity-action-开始/);
    await on('upload-lighting-card').waitFor();
    expect(await page.getByTestId(/^upload-thumb-/).count()).toBe(2);
    // The uploaded film must not stay in the incoming folder. Its removal may come a little later,
    // hence the polling.
    await expect.poll(() => readdirSync(join(dataFolder, 'incoming'))).toEqual([]);

    // The same grey as the film's second colour, and both files share one buffer, so they also
    // equal each other.
    const buffer = await takePhoto({ colour: '#f0f0f0' });
    const photos = ['1.jpg', '2.jpg'].map((name) => ({ name, mimeType: 'image/jpeg', buffer }));
    page.once('filechooser', (picker) => void picker.setFiles(photos));
    await tap('upload-add-more');
    await tap('upload-add-gallery');
    await tap(/^similarity-action-移出/);
    await tap(/^similarity-action-开始/);
    // Two pictures from the film and two photos, less the one moved out, make three.
    expect(await page.getByTestId(/^upload-thumb-/).count()).toBe(3);
  },
);
