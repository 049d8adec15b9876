/*
 * Draws a round stamp as SVG, setting the rim text one character at a time around the ring between
 * two circles. The spacing follows from the number of characters, so a longer text closes up
 * instead of leaving a gap.
 */
import { charactersOf } from '../../ui/inputs/characters.ts';
import { cardFontTextStyle, interTextStyle } from '../../ui/look/text-styles.ts';

const red = '#D63A62';

/** The round stamp of somebody who has been let in, with the text on its rim. Fills its parent. */
export function TicketStamp({ text }: { readonly text: string }) {
  // The last dot separates the end of the text from its beginning, where the ring closes.
  const rim = charactersOf(`TAVLO · 检票 · ${text} ·`);
  // Each character is placed 43 right of the centre, turned upright to the rim, then swung round.
  // The added 180 degrees start the text at the left: of 40 characters, number 10 stands at the
  // top.
  return (
    <svg
      viewBox="0 0 120 120"
      width="100%"
      height="100%"
      style={{ '--text-unit': '1px', display: 'block' }}
      fill={red}
      text-anchor="middle"
      aria-hidden="true"
      data-testid="card-intro-stamp"
    >
      <circle cx={60} cy={60} r={55.5} fill="none" stroke={red} stroke-width={3.6} />
      <circle cx={60} cy={60} r={33} fill="none" stroke={red} stroke-width={1.6} />
      {rim.map((character, index) => (
        <text
          key={index}
          style={interTextStyle(10.5, { weight: 800 })}
          dominant-baseline="central"
          transform={`rotate(${(360 * index) / rim.length + 180} 60 60) translate(103 60) rotate(90)`}
        >
          {character}
        </text>
      ))}
      <text x={60} y={60} style={interTextStyle(19, { weight: 900 })}>
        已检
      </text>
      <text
        x={60}
        y={75}
        style={cardFontTextStyle(red, 8.4, { fonts: ['playfair'], weight: 800, letterSpacing: 1.6 })}
      >
        ADMITTED
      </text>
    </svg>
  );
}
