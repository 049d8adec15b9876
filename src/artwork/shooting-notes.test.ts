/*
 * Checks with tables of raw values how camera settings and pose steps are cleaned, and when there
 * are none.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../values/json.ts';
import { parsePoseGuidance, parseShootingParams } from './shooting-notes.ts';

// The first line is a heading only if a camera or lens is named and a second line follows. Blank
// lines and the number 8 are dropped before that count.
test.each<[unknown, ReturnType<typeof parseShootingParams>]>([
  [
    { lines: [' ', ' f/2 ', 8], camera: 'A7' },
    { lines: ['f/2'], firstLineIsHeading: false },
  ],
  [
    { lines: ['A7', 'f/2'], lens: '50mm' },
    { lines: ['A7', 'f/2'], firstLineIsHeading: true },
  ],
  [{ lines: ['A7', 'f/2'] }, { lines: ['A7', 'f/2'], firstLineIsHeading: false }],
  [{ lines: [''], camera: 'A7' }, undefined],
  ['f/2', undefined],
])('camera settings %j', (value, params) => {
  expect(parseShootingParams(value)).toEqual(params);
});

// The first list with any text wins. In "2、3 步外蹲下" only "2、" goes, while "1.5" stays whole because
// a digit follows the point. `pose_guidance_lines` keep their numbers. An empty list means that a
// summary alone makes guidance, `undefined` that there is none.
test.each<[JsonObject, readonly string[] | undefined]>([
  [
    { pose: { guidance_steps: [], steps: [{ title: '1. 侧身' }, '2、抬头', null, '3 . 看向镜头'] } },
    ['侧身', '抬头', '看向镜头'],
  ],
  [{ pose: { tips: ['12．放松'], photographer_note: '逆光' } }, ['放松']],
  [{ pose: { steps: ['1.5 米外站定', '2、3 步外蹲下'] } }, ['1.5 米外站定', '3 步外蹲下']],
  [{ pose: {}, pose_guidance_lines: ['1. 站直', ' '] }, ['1. 站直']],
  [{ pose: { pose_summary: null, summary: '回眸' } }, []],
  [{ pose: { photographer_note: '逆光', warning: '小心台阶' } }, undefined],
  [{ pose_guidance_lines: ['站直'] }, undefined],
])('steps towards the pose in %j', (work, steps) => {
  expect(parsePoseGuidance(work)?.steps).toEqual(steps);
});
