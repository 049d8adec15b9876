import { byCode, dayState } from '../common/ledger-codes.ts';

/** What a day can be marked as, in the order in which it is offered. The service reads these too. */
export const dayStates = byCode(dayState, {
  free: { label: '可约', colour: '#15803d' },
  few: { label: '少量', colour: '#b45309' },
  full: { label: '已满', colour: '#be123c' },
  rest: { label: '休息', colour: '#64748b' },
});

export const colourOfState = (state: number): string =>
  (dayStates.get(state) ?? dayStates.get(dayState.rest))!.colour;
