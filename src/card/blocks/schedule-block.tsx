/*
 * Lists dates with their event, venue, role and time, and offers calendar files for one entry or
 * for the whole block. calendarOf gives the base address or nothing, and without it neither kind
 * of button appears. The address gets an item or a block as its query, and CalendarButton opens it
 * through openCardAddress. A block can be split over pages by from and to: each part draws its own
 * rows, and the button for the whole block follows the last of them.
 */
import { useAppScope } from '../../app-scope.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import { type CardTheme, themeOnSurface } from '../model/card-theme.ts';
import type { CardView } from '../model/card-view.ts';
import { cardOwnerUsername } from '../model/read-card.ts';
import { BlockFrame, type CardBlockProps, itemsInRange } from './block-parts.tsx';
import { openCardAddress } from './card-taps.ts';
import css from './dates.module.css';

/** Where and when the owner appears. Visitors can take it over into their own calendar. */
export function ScheduleBlock({ card, block, from, to }: CardBlockProps) {
  const all = block.configList('items');
  const items = itemsInRange({ from, to }, all);
  // The part may be empty although the block has items, and then no frame is drawn either.
  if (items.length === 0) return null;
  const theme = themeOnSurface(card.theme);
  const calendar = calendarOf(card);
  // Only the part that reaches the end has the button for all: of 8 items, the part from 0 to 5
  // goes without and the part from 5 to 8 has it.
  const showsEnd = to === undefined || to >= all.length;
  // The search for an ics_id goes through the whole block, not only the rows shown here, because
  // the button covers entries on earlier pages too.
  return (
    <BlockFrame theme={theme}>
      <ul>
        {items.map((item, index) => (
          <ScheduleRow
            key={index}
            item={item}
            isLive={block.configText('kind') === 'live'}
            theme={theme}
            calendar={calendar}
          />
        ))}
      </ul>
      {calendar && showsEnd && all.some(({ ics_id }) => textOrEmpty(ics_id) !== '') && (
        <CalendarButton
          label="全部加入日历"
          address={`${calendar}?block=${block.id}`}
          theme={theme}
          testId={`sched-ics-all-${block.id}`}
        />
      )}
    </BlockFrame>
  );
}

/** The owner's calendar file; nothing when they publish none. */
function calendarOf(card: CardView): string | undefined {
  const username = cardOwnerUsername(card);
  // The flag must be exactly true. The name is encoded, so that a space or a slash in it can't
  // change the path: 'a b' gives /u/a%20b/schedule.ics.
  return card.json.ics === true && username ? `/u/${encodeURIComponent(username)}/schedule.ics` : undefined;
}

interface ScheduleRowProps {
  readonly item: JsonObject;
  readonly isLive: boolean;
  readonly theme: CardTheme;
  readonly calendar: string | undefined;
}

function ScheduleRow({ item, isLive, theme, calendar }: ScheduleRowProps) {
  const date = textOrEmpty(item.date);
  // The parts between the hyphens, of which the first, the year, is dropped. A text without a
  // hyphen has only that first part, so month and day are undefined and the day stays blank.
  const [, month, day] = date.split('-').map(jsonIntOrNull);
  const note = theme.textStyle(12, { lineHeight: 1.4, colour: theme.fadedColour });
  // Missing values become empty texts, and each of these leaves out its own line or button.
  const [role, time, icsId] = [item.role, item.time, item.ics_id].map(textOrEmpty);
  // The event and the venue are joined by a dot only when both are there. URLSearchParams encodes
  // the id, so 'a&b' stays one value, as item=a%26b.
  return (
    <li class={css.entry}>
      <span class={css.date}>
        <span style={theme.textStyle(11, { lineHeight: 1.2, colour: theme.fadedColour })}>
          {/* A date without a month and day is shown as it was typed. */}
          {month === undefined ? date : `${month}月`}
        </span>
        <span style={theme.textStyle(22, { weight: 800, lineHeight: 1.1 })}>{day}</span>
      </span>
      <span class={css.details}>
        <span class={css.title} style={theme.textStyle(14, { weight: 700, lineHeight: 1.4 })}>
          {isLive && (
            <span class={css.live} data-testid="sched-live">
              LIVE
            </span>
          )}
          {[item.event, item.venue].map(textOrEmpty).filter(Boolean).join(' · ')}
        </span>
        {role && <span style={note}>{role}</span>}
        {time && <span style={note}>{time}</span>}
      </span>
      {calendar && icsId && (
        <CalendarButton
          label="加入日历"
          address={`${calendar}?${new URLSearchParams({ item: icsId })}`}
          theme={theme}
          testId={`sched-ics-${icsId}`}
        />
      )}
    </li>
  );
}

interface CalendarButtonProps {
  readonly label: string;
  readonly address: string;
  readonly theme: CardTheme;
  readonly testId: string;
}

function CalendarButton({ label, address, theme, testId }: CalendarButtonProps) {
  const app = useAppScope();
  return (
    <Pressable
      class={css.calendar!}
      style={theme.textStyle(12, { weight: 700, lineHeight: 1.3, colour: theme.fadedColour })}
      testId={testId}
      onTap={() => openCardAddress(app, address)}
    >
      <PathIcon commands={icons.calendar} size={14} />
      {label}
    </Pressable>
  );
}
