import { mergeChanges } from '../../state/merge-changes.ts';
import { mergeRows } from '../../state/merge-rows.ts';
import type { PlanFields, PlanProp } from '../shoot-plan.ts';

/**
 * Applies the user's changes of the plan that was `shown` to the plan as it is `now`. Two people may edit the
 * notes and the props of one shoot at once: both people's changes are kept.
 */
export function mergePlan<Plan extends PlanFields>(typed: Plan, shown: Plan, now: Plan): Plan {
  const merged = mergeChanges(typed, shown, now);
  return {
    ...merged,
    notes: mergeNotes(typed.notes, shown.notes, now.notes),
    props: isSame(now.props, shown.props) ? merged.props : mergeProps(typed.props, shown.props, now.props),
  };
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

const mergeLines = (typed: readonly string[], shown: readonly string[], now: readonly string[]) =>
  mergeRows(shown, typed, now);

function mergeNotes(...notes: [typed: string, shown: string, now: string]): string {
  const [typed, shown, now] = notes.map((text) => (text === '' ? [] : text.split('\n')));
  return mergeLines(typed!, shown!, now!).join('\n');
}

function mergeProps(...lists: [typed: Props, shown: Props, now: Props]): Props {
  const [typed, shown, now] = lists.map((props) => props.map(({ text }) => text));
  const [mine, before, there] = lists.map((props) => new Map(props.map(({ text, done }) => [text, done])));
  return mergeLines(typed!, shown!, now!).map((text) => {
    const done = mine!.get(text);
    const isTicked = done !== undefined && done !== (before!.get(text) === true);
    return { text, done: (isTicked ? done : there!.get(text)) === true };
  });
}

type Props = readonly PlanProp[];
