import { expect, test } from 'vitest';
import { tornClips } from '../frame/clips.ts';
import { ticketTear } from './ticket-tear.ts';

const { atTop, atBottom } = tornClips;

// How far the ticket is torn; then how the stub and the pass lie, and what is left of the line between them.
test.each([
  ['whole', 0, false, ['0px 0px', 0, ''], ['0 0%', 0, ''], 1],
  ['a loose edge', 0.036, false, ['0px 0px', 1.2, ''], ['0 0%', 0, atBottom], 0.88],
  ['held by a finger', 0.2, false, ['0px 0px', 6.67, atTop], ['0 0%', 0, atBottom], 0.33],
  ['shaking', 0.2, true, ['0.87px 0px', 6.67, atTop], ['0 0%', 0, atBottom], 0.33],
  ['gone', 1, true, ['0px 1000px', 22, atTop], ['0 -118%', -5, atBottom], 0],
] as const)('%s', (_, torn, isFromRest, stub, pass, line) => {
  const round = (text: string) =>
    text.replace(/-?[\d.]+(e-\d+)?/g, (figure) => String(+(+figure).toFixed(2)));
  const tear = ticketTear(torn, isFromRest);
  const seen = [tear.stub, tear.pass].map(({ translate, rotate, clipPath }) => [
    round(translate).replaceAll('-0', '0'),
    +Number.parseFloat(rotate).toFixed(2) + 0,
    clipPath,
  ]);
  expect([...seen, +tear.perforation.toFixed(2)]).toEqual([stub, pass, line]);
});
