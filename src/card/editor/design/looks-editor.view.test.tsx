/*
 * Checks that a film without a readable picture is turned away before anything is sent or put into
 * the draft. Each test replaces the file picker with a made-up file and calls LooksEditorState
 * directly, without drawing the sheet.
 */
import { expect, test } from 'vitest';
import { openService } from '../test-card.ts';
import type { FilmSlot } from './looks-draft.ts';
import { LooksEditorState } from './looks-editor-state.ts';

/** Sound alone, as a browser shows a film whose pictures it can't decode. */
async function recordSound(): Promise<Blob> {
  const audio = new AudioContext();
  const target = audio.createMediaStreamDestination();
  const tone = audio.createOscillator();
  tone.connect(target);
  tone.start();
  const recorder = new MediaRecorder(target.stream, { mimeType: 'video/webm' });
  const pieces: Blob[] = [];
  // Must be listening before the recorder starts, as must the stop listener below, or early events
  // would be lost.
  recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data));
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve));
  recorder.start();
  await new Promise((done) => setTimeout(done, 400));
  recorder.stop();
  // The last piece of data comes before the stop event, so the blob is complete only after this
  // wait.
  await stopped;
  await audio.close();
  return new Blob(pieces);
}

const noFilm = async () => new Blob(['no film']);

test.each<[string, FilmSlot, () => Promise<Blob>]>([
  ['can not be read', 'background', noFilm],
  ['has sound alone', 'background', recordSound],
  ['can not be read', 'intro', noFilm],
])('a film that %s does not take the place of the present %s', async (_, slot, make) => {
  const sent: string[] = [];
  const { app, open, recovered } = await openService(({ method, url }) => {
    // Only requests other than GET are noted, since opening the card reads from the service too.
    if (method !== 'GET') sent.push(url.pathname);
    return undefined;
  });
  const film = new File([await make()], 'a.webm');
  app.deps.pickFiles = async () => [film];
  const design = new LooksEditorState(await open(), app);
  await design.pickAndUploadVideo(slot);
  // No upload may have begun, and the user must have been told exactly once.
  expect([sent, recovered.map(({ message }) => message)]).toEqual([
    [],
    ['这个视频读不出画面，请换一个视频。'],
  ]);
});

test('who is no member hears at once of a film that can not be played, and does not try it on', async () => {
  // Only the card's own reply is replaced, with `member_allowed` false, so that the choice would
  // otherwise be one to try on as a draft.
  const { app, open } = await openService(({ method, url }) =>
    method === 'GET' && !url.pathname.endsWith('/card')
      ? { json: { ok: true, username: 'lin', page: {}, blocks: [], app_blocks: [], member_allowed: false } }
      : undefined,
  );
  app.deps.pickFiles = async () => [new File([await noFilm()], 'a.webm')];
  const design = new LooksEditorState(await open(), app);
  await design.pickAndUploadVideo('background');
  expect(design.draft.values.value).toEqual({});
});
