/*
 * Checks how a list typed here is joined with what another phone has made of the same list. A case
 * gives the setting's path, the list before both changes, the one typed here, the one the service
 * has now and the expected outcome.
 */
import { expect, test } from 'vitest';
import { joinSettings } from './card-part.ts';

const [one, two] = [{ label: '一' }, { label: '二' }];
const picture = (id: number, caption: string) => ({ id, caption });

test.each([
  ['tags, each with another new one', 'tags', ['a', 'b'], ['a', 'x'], ['a', 'y'], ['a', 'y', 'x']],
  ['two parts of one picture', 'config.cells', [], [{}, two], [one], [one, two]],
  ['parts of a picture in an earlier version of the card', 'config.cells', [one, two], [one, two], [], []],
  [
    'a part of a picture, emptied here and linked there',
    'config.cells',
    [one, two],
    [{ label: '' }, two],
    [one, { ...two, link_url: 'b.cn' }],
    [{ label: '' }, { ...two, link_url: 'b.cn' }],
  ],
  [
    'words at pictures of which one was deleted there',
    'config.images',
    [picture(1, ''), picture(2, '')],
    [picture(1, ''), picture(2, '夜景')],
    [picture(2, '')],
    [picture(2, '夜景')],
  ],
])('%s', (_name, path, before, value, theirs, merged) => {
  // The typed value goes in first and the older one second, unlike their order in a case.
  const { fields } = joinSettings({ [path]: value }, { [path]: before }, { [path]: theirs });
  expect(fields).toEqual({ [path]: merged });
});
