/*
 * Draws one timed entry as a positioned block in a day's column. `contentOf` first reduces the
 * three kinds of entry to one set of texts, colour and action, and the view then needs just that
 * and the minutes and column from the layout. Minutes become pixels through `minutePx`, the scale
 * that the hours use too.
 */
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { joinParts } from '../common/join-parts.ts';
import { describeClient, hoursOf, isCancelled } from '../common/listed-order.ts';
import { openCalendarEntry, openShootPlanRoute } from '../frame/entry-routes.ts';
import { bookingColour, planHours } from './calendar-entries.ts';
import { layerColours } from './calendar-layers.ts';
import { minutePx, type TimeBlock } from './time-blocks.ts';
import css from './time-grid.module.css';

interface BlockContent {
  readonly testId: string;
  readonly colour: string;
  readonly title: string;
  readonly time: string;
  readonly isCancelled?: boolean;
  /**
   * Without it the block is a plain `div` that cannot be tapped, as for the user's own schedule.
   */
  readonly open?: (app: AppScope) => void;
}

function contentOf({ kind, entry }: TimeBlock): BlockContent {
  switch (kind) {
    case 'booking':
      return {
        testId: `cal-block-${entry.id}`,
        colour: bookingColour(entry),
        title: describeClient(entry),
        time: hoursOf(entry),
        isCancelled: isCancelled(entry),
        open: (app) => openCalendarEntry(app, entry),
      };
    case 'plan':
      return {
        testId: `cal-plan-block-${entry.id}`,
        colour: layerColours.bookings,
        title: entry.title,
        time: joinParts(planHours(entry), entry.scene),
        open: (app) => openShootPlanRoute(app, entry.path),
      };
    case 'schedule':
      return {
        testId: `cal-block-schedule-${entry.id}`,
        colour: layerColours.schedule,
        title: entry.title,
        time: entry.time,
      };
  }
}

const compactBelow = 34;

/** An entry as a block in the hours. A short block has its texts on one line. */
export function TimeBlockView({ block, columns }: { block: TimeBlock; columns: number }) {
  const app = useAppScope();
  const { testId, colour, title, time, isCancelled: isOff, open } = contentOf(block);
  // Two pixels are left as a gap to the next block. An hour gives 48 - 2 = 46, half an hour 22,
  // which is compact. A quarter would give 10 and is raised to 18, so it reaches a little past its
  // end.
  const height = Math.max(18, (block.end - block.start) * minutePx - 2);
  // A block without a column takes the whole width. In a day of 2 columns, column 1 starts at 50%
  // and is 50% wide, less the pixels between neighbours.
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

/**
 * The kind is part of the key because a booking and a plan in the same column may have the same
 * id.
 */
export const blockKey = ({ kind, entry }: TimeBlock): string => `${kind}-${entry.id}`;
