/*
 * Checks that a lighting diagram is taken by its file ending in either case, and that an empty or
 * absent list takes any name.
 */
import { expect, test } from 'vitest';
import { UploadConfig, UploadToolSwitches } from './upload-config.ts';

test.each([
  [['.JPG', '.png'], 'SHOT.jpg', true],
  [['.jpg', '.png'], 'diagram.webp', false],
  [['.jpg'], 'diagram', false],
  [[], 'diagram.webp', true],
  [undefined, 'diagram', true],
])('with %j the lighting diagram %s: %j', (suffixes, name, isTaken) => {
  const config = new UploadConfig({ tools: { lighting: { enabled: true, suffixes } } });
  expect(new UploadToolSwitches(config, true).takesLighting(name)).toBe(isTaken);
});
