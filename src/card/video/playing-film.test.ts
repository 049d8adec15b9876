/*
 * Offers three films, then withdraws the playing one each time to see which follows.
 */
import { expect, test } from 'vitest';
import { Film, offerFilm, playingFilm } from './playing-film.ts';

test('one film plays: the most important, then the newest, whoever was ready first', () => {
  // Age is set by the order of creation here, not by the order of the offers below.
  const [ground, older, newer] = [new Film(0), new Film(1), new Film(1)];
  const stopNewer = offerFilm(newer);
  const stopGround = offerFilm(ground);
  const stopOlder = offerFilm(older);
  expect(playingFilm.value).toBe(newer);
  stopNewer();
  expect(playingFilm.value).toBe(older);
  stopOlder();
  expect(playingFilm.value).toBe(ground);
  stopGround();
  expect(playingFilm.value).toBeUndefined();
});
