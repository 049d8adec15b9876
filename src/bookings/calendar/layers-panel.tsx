/*
 * Draws the drawer's calendar part: a check box row for each entry of the layer catalog, then the
 * reminder and feed sections. The outer component starts as an empty div and mounts the content
 * once `useLateContent` says so, so the content's signals are not read before that. A tap on a row
 * goes to the state, and the check mark is read back from the state's layers.
 */
import { useRef } from 'preact/hooks';
import { PathIcon } from '../../ui/look/icons.tsx';
import { useLateContent } from '../common/late-content.ts';
import { BookingsDrawerSectionLabel } from '../frame/drawer.tsx';
import { calendarLayerCatalog } from './calendar-layers.ts';
import type { BookingCalendarState } from './calendar-state.ts';
import { FeedSection } from './feed-section.tsx';
import css from './layers-panel.module.css';
import { ReminderSection } from './reminder-section.tsx';

/** In the drawer: the layers of the calendar, its reminders, and its subscription. */
export function LayersPanel({ state }: { state: BookingCalendarState }) {
  const panel = useRef<HTMLDivElement>(null);
  // The empty div has to be there from the first render, because the hook's effect listens on that
  // element.
  const isDrawn = useLateContent(panel);
  return <div ref={panel}>{isDrawn && <PanelContent state={state} />}</div>;
}

function PanelContent({ state }: { state: BookingCalendarState }) {
  const layers = state.layers.value;
  // The two settings load separately, so one of them is enough for the heading. Until then no
  // heading stands over empty sections.
  const hasSettings = state.reminders.settings.value || state.feed.settings.value;
  return (
    <>
      <BookingsDrawerSectionLabel text="我的日历" />
      {calendarLayerCatalog.map(({ key, label, colour }) => (
        // biome-ignore lint/a11y/useSemanticElements: the whole row is the box's touch area.
        <button
          key={key}
          type="button"
          role="checkbox"
          aria-checked={layers[key]}
          class={css.layer}
          style={{ '--layer': colour }}
          data-testid={`cal-layer-${key}`}
          onClick={() => state.toggleLayer(key)}
        >
          <span class={css.box}>
            {layers[key] && (
              <PathIcon commands={['p:M6 12.5l4 4 8-9']} size={14} strokeWidth={3} colour="#fff" />
            )}
          </span>
          {label}
        </button>
      ))}
      {hasSettings && <BookingsDrawerSectionLabel text="设置" />}
      <ReminderSection reminders={state.reminders} />
      <FeedSection feed={state.feed} />
    </>
  );
}
