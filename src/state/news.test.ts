/*
 * Checks that news reaches all listeners except those of the owner passed as `by`, and none after
 * the undo.
 */
import { expect, test } from 'vitest';
import { News } from './news.ts';

test('a change reaches every screen but the one that made it', () => {
  const heard: string[] = [];
  const news = new News();
  const page = {};
  const undo = [news.listen(() => heard.push('page'), page), news.listen(() => heard.push('calendar'))];
  // Only the calendar hears this: `page` owns the other listener.
  news.tell(undefined, page);
  news.tell();
  for (const stop of undo) stop();
  news.tell();
  expect(heard).toEqual(['calendar', 'page', 'calendar']);
});
