/*
 * Lists the whole icon table by name, so a new entry appears without a change here, then adds a
 * filled heart and a painted glyph.
 */
import { ChipWrap } from '../inputs/buttons.tsx';
import { GlyphPainter, icons, PathIcon } from '../look/icons.tsx';

export const title = 'Icons';

/**
 * Both outlines run clockwise, so the inner one is a hole only through `evenOdd`: a point inside
 * it is enclosed twice, which is even. The nonzero rule would fill it.
 */
const glyph = {
  viewBox: [0, 0, 40, 20],
  paths: [
    {
      colour: '#7349D8',
      evenOdd: true,
      commands: [
        ['M', 0, 0],
        ['L', 40, 0],
        ['L', 40, 20],
        ['L', 0, 20],
        ['Z'],
        ['M', 10, 5],
        ['L', 30, 5],
        ['C', 30, 15, 10, 15, 10, 5],
        ['Z'],
      ],
    },
  ],
} as const;

export default function Icons() {
  return (
    <ChipWrap>
      {Object.entries(icons).map(([name, commands]) => (
        <span key={name} title={name}>
          <PathIcon commands={commands} size={32} filled={name === 'more'} />
        </span>
      ))}
      <PathIcon commands={icons.heart} size={32} filled colour="var(--liked)" />
      <span style={{ display: 'block', width: '48px', height: '32px' }}>
        <GlyphPainter glyph={glyph} />
      </span>
    </ChipWrap>
  );
}
