import { useAppScope } from '../../app-scope.ts';
import { ChoiceGroup, type Options } from '../../ui/inputs/choices.tsx';
import css from './news-parts.module.css';

type Side = 'calendar' | 'alerts';

const sides: Options<Side> = [
  ['calendar', '日历'],
  ['alerts', '资讯'],
];
const paths = { calendar: '/mini-apps/photo-calendar', alerts: '/mini-apps/photo-calendar/alerts' };

/** The photo calendar has two sides; the other one is a tap away. */
export function CalendarNewsSwitch({ current, keyPrefix }: { current: Side; keyPrefix: string }) {
  const app = useAppScope();
  return (
    <ChoiceGroup
      options={sides}
      value={current}
      onSelect={(side) => side !== current && app.openRoute(paths[side], { returns: true })}
      leadsOn
      label="摄影日历"
      keyPrefix={keyPrefix}
      class={css.track}
      choiceClass={`${css.segment} ${css.side}`}
    />
  );
}
