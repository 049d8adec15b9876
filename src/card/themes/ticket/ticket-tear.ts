import { cubicCurve } from '../../deck/cubic-curve.ts';
import { tornClips } from '../frame/clips.ts';

const letGo = cubicCurve(0.55, 0, 0.8, 0.3);

/** The styles of a piece of the ticket. */
export interface PieceMotion {
  readonly translate: string;
  readonly rotate: string;
  readonly clipPath: string;
}

interface TicketTear {
  readonly pass: PieceMotion;
  readonly stub: PieceMotion;
  /** How much is left of the line between them, 0 to 1. */
  readonly perforation: number;
}

/**
 * What a tear does to a ticket: the stub is loosened and falls, then the pass flies off. Torn by itself, the
 * stub shakes first.
 */
export function ticketTear(torn: number, isFromRest: boolean): TicketTear {
  const loosened = Math.min(1, torn / 0.3);
  const fallen = letGo((torn - 0.3) / 0.7);
  const lifted = letGo((torn - 0.55) / 0.45);
  const shake = isFromRest ? Math.sin(4 * Math.PI * loosened) * 3 * (1 - loosened) : 0;
  return {
    pass: {
      translate: `0 ${-118 * lifted}%`,
      rotate: `${-5 * lifted}deg`,
      clipPath: torn > 0 ? tornClips.atBottom : '',
    },
    stub: {
      translate: `${shake}px ${1000 * fallen}px`,
      rotate: `${10 * loosened + 12 * fallen}deg`,
      clipPath: torn > 0.036 ? tornClips.atTop : '',
    },
    perforation: 1 - loosened,
  };
}
