import { type AppScope, useAppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { textOrEmpty } from '../../net/json.ts';
import { openCalendarEntry, openShootPlanRoute } from '../frame/entry-routes.ts';
import {
  bookingClientLabel,
  bookingColour,
  bookingTimeRangeText,
  isCancelled,
  joinParts,
  planTimeRangeText,
} from './calendar-entries.ts';
import { layerColours } from './calendar-layers.ts';
import { minutePx, type TimeBlock } from './time-blocks.ts';
import css from './time-grid.module.css';

interface BlockContent {
  readonly testId: string;
  readonly colour: string;
  readonly title: string;
  readonly time: string;
  readonly isCancelled?: boolean;
  readonly open?: (app: AppScope) => void;
}

function contentOf({ kind, entry }: TimeBlock): BlockContent {
  switch (kind) {
    case 'booking':
      return {
        testId: `cal-block-${textOrEmpty(entry.booking_id)}`,
        colour: bookingColour(entry),
        title: bookingClientLabel(entry),
        time: bookingTimeRangeText(entry),
        isCancelled: isCancelled(entry),
        open: (app) => openCalendarEntry(app, entry),
      };
    case 'plan':
      return {
        testId: `cal-plan-block-${textOrEmpty(entry.plan_id)}`,
        colour: layerColours.bookings,
        title: textOrEmpty(entry.title),
        time: joinParts(planTimeRangeText(entry), textOrEmpty(entry.scene)),
        open: (app) => openShootPlanRoute(app, textOrEmpty(entry.url)),
      };
    case 'schedule':
      return {
        testId: `cal-block-schedule-${textOrEmpty(entry.id)}`,
        colour: layerColours.schedule,
        title: textOrEmpty(entry.title),
        time: textOrEmpty(entry.time),
      };
  }
}

const compactBelow = 34;

/** An entry at its hours. Short ones have room for one line. */
export function TimeBlockView({ block, columns }: { block: TimeBlock; columns: number }) {
  const app = useAppScope();
  const { testId, colour, title, time, isCancelled: isOff, open } = contentOf(block);
  const height = Math.max(18, (block.end - block.start) * minutePx - 2);
  const share = block.column === undefined ? 100 : 100 / columns;
  const isCompact = height < compactBelow;
  const common = {
    class: `${css.block} ${isCompact ? css.compact : ''} ${isOff ? css.cancelled : ''}`,
    style: {
      top: `${block.start * minutePx}px`,
      left: `calc(${(block.column ?? 0) * share}% + 1px)`,
      width: `calc(${share}% - 3px)`,
      height: `${height}px`,
      lineHeight: isCompact ? `${height - 2}px` : undefined,
      background: colour,
    },
    'data-testid': testId,
  };
  const content = (
    <>
      <span class={css.title}>{title}</span>
      {isCompact && '  '}
      <span class={css.time}>{time}</span>
    </>
  );
  if (!open) return <div {...common}>{content}</div>;
  return (
    <button type="button" {...common} onClick={() => open(app)}>
      {content}
    </button>
  );
}

export const blockKey = ({ kind, entry }: { kind: TimeBlock['kind']; entry: JsonObject }): string =>
  `${kind}-${textOrEmpty(entry.booking_id ?? entry.plan_id ?? entry.id)}`;
