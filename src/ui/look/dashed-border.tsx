import css from './dashed-border.module.css';

interface DashedBorderProps {
  readonly colour: string;
  readonly strokeWidth: number;
  readonly isDashed: boolean;
  /** How far it stays away from what it surrounds, in pixels. */
  readonly outset: number;
  /** Of what it surrounds; a pill's ends are round, whatever its size. */
  readonly cornerRadius: number | 'pill';
}

/** An outline around the positioned box that it stands in; takes no touches. */
export function DashedBorderPainter(props: DashedBorderProps) {
  const { colour, strokeWidth, isDashed, outset, cornerRadius } = props;
  const radius = cornerRadius === 'pill' ? '50cqmin' : `${cornerRadius + outset}px`;
  return (
    <span class={css.frame} style={{ inset: `${-outset}px` }}>
      <svg class={css.drawing} aria-hidden="true">
        <rect
          width="100%"
          height="100%"
          style={{ rx: radius }}
          fill="none"
          stroke={colour}
          stroke-width={strokeWidth}
          stroke-dasharray={isDashed ? '4 3' : undefined}
        />
      </svg>
    </span>
  );
}
