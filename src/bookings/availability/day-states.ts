interface DayState {
  readonly label: string;
  readonly colour: string;
}

/** The service's numbers for a day, in the order in which they are offered. */
export const dayStates: ReadonlyMap<number, DayState> = new Map([
  [1, { label: '可约', colour: '#15803d' }],
  [2, { label: '少量', colour: '#b45309' }],
  [3, { label: '已满', colour: '#be123c' }],
  [4, { label: '休息', colour: '#64748b' }],
]);

export const colourOfState = (state: number): string => (dayStates.get(state) ?? dayStates.get(4))!.colour;
