import { mergeChanges } from '../../state/merge-changes.ts';
import type { PlanFields, PlanProp } from '../shoot-plan.ts';

/** What the user has made of the plan that was `shown`, over the plan as it is `now`. */
export function mergePlan(typed: PlanFields, shown: PlanFields, now: PlanFields): PlanFields {
  const merged = mergeChanges(typed, shown, now);
  const isChangedElsewhere = JSON.stringify(now.props) !== JSON.stringify(shown.props);
  return isChangedElsewhere ? { ...merged, props: mergeProps(typed.props, shown.props, now.props) } : merged;
}

type Props = readonly PlanProp[];

/** Two may pack for the same shoot: what one adds, ticks off or takes out stays beside what the other does. */
function mergeProps(typed: Props, shown: Props, now: Props): Props {
  const [mine, before, there] = [typed, shown, now].map(
    (props) => new Map(props.map(({ text, done }) => [text, done])),
  ) as [Map<string, boolean>, Map<string, boolean>, Map<string, boolean>];
  const kept = now
    .filter(({ text }) => mine.has(text) || !before.has(text))
    .map(({ text, done }) => {
      const isTicked = mine.has(text) && mine.get(text) !== before.get(text);
      return { text, done: isTicked ? mine.get(text)! : done };
    });
  return [...kept, ...typed.filter(({ text }) => !before.has(text) && !there.has(text))];
}
