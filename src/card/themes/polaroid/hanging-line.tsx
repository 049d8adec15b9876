interface HangingLineProps {
  readonly class: string;
  /** In pixels. The line sags through half of it. */
  readonly height: number;
}

/** The string on which photos hang, as wide as its place. */
export const HangingLine = ({ class: place, height }: HangingLineProps) => (
  <svg
    class={place}
    height={height}
    viewBox={`0 0 100 ${height}`}
    preserveAspectRatio="none"
    aria-hidden="true"
  >
    <path
      d={`M0 4Q50 ${height} 100 4`}
      fill="none"
      stroke="#8A7A66"
      stroke-width="2"
      vector-effect="non-scaling-stroke"
    />
  </svg>
);
