/**
 * Ties each of the three event phases to its label and pair of colours, for the tags in event
 * lists.
 */
interface PhaseLook {
  readonly text: string;
  readonly fill: string;
  readonly colour: string;
}

const looks = {
  ongoing: { text: '进行中', fill: '#e6f5ef', colour: '#1e7a59' },
  ended: { text: '已结束', fill: '#f1f0f4', colour: '#5e5868' },
  upcoming: { text: '即将开始', fill: '#e7edff', colour: '#2e4fb8' },
};

/** What the service says of an event's days. */
export type EventPhase = keyof typeof looks;

/**
 * Widened to string keys with `undefined`, so a caller must handle a phase outside the three
 * above.
 */
export const eventPhases: Readonly<Record<string, PhaseLook | undefined>> = looks;
