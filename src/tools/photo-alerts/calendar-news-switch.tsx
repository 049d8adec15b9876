/*
 * Renders the control that switches between the calendar and the alerts. Choosing the other side
 * first asks `mayLeave`, if the page gave one, and then opens the route of that side.
 */
import { useAppScope } from '../../app-scope.ts';
import { ChoiceGroup, type Options } from '../../ui/inputs/choices.tsx';
import css from './news-parts.module.css';

type Side = 'calendar' | 'alerts';

const sides: Options<Side> = [
  ['calendar', '日历'],
  ['alerts', '资讯'],
];
const paths = { calendar: '/mini-apps/photo-calendar', alerts: '/mini-apps/photo-calendar/alerts' };

interface CalendarNewsProps {
  readonly current: Side;
  readonly keyPrefix: string;
  /** Asks the user when unsaved input would be lost. */
  readonly mayLeave?: () => Promise<boolean>;
}

/** Switches between the photo calendar and its news. */
export function CalendarNewsSwitch({ current, keyPrefix, mayLeave }: CalendarNewsProps) {
  const app = useAppScope();
  const show = async (side: Side) => {
    // The present side ends here before the user is asked anything. When `mayLeave` gives false,
    // the page stays as it is.
    if (side === current || (mayLeave && !(await mayLeave()))) return;
    app.openRoute(paths[side], { returns: true });
  };
  return (
    <ChoiceGroup
      options={sides}
      value={current}
      onSelect={(side) => void show(side)}
      leadsOn
      label="摄影日历"
      keyPrefix={keyPrefix}
      class={css.track}
      choiceClass={`${css.segment} ${css.side}`}
    />
  );
}
