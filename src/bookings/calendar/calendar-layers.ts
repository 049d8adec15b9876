/*
 * Defines the layers that can be switched on and off, with their labels and colours, and reads the
 * user's stored choice. The catalogue is the one source: both the colour table and the result of
 * `readLayers` are built from its keys, so a layer added there appears in both.
 */
import { asJsonMap } from '../../values/json.ts';

export type CalendarLayer = 'bookings' | 'events' | 'dues' | 'schedule' | 'holidays' | 'todos';

interface LayerInfo {
  readonly key: CalendarLayer;
  readonly label: string;
  readonly colour: string;
}

/** What the calendar can show and hide, in the order of its menu. */
export const calendarLayerCatalog: readonly LayerInfo[] = [
  { key: 'bookings', label: '正片', colour: '#3b63d6' },
  { key: 'events', label: '漫展', colour: '#2a8c67' },
  { key: 'dues', label: '交片截止', colour: '#e07a12' },
  { key: 'schedule', label: '我的活动日程', colour: '#7b4fd0' },
  { key: 'holidays', label: '节假日', colour: '#d23b5a' },
  { key: 'todos', label: '待办', colour: '#0b7f86' },
];

export const layerColours = Object.fromEntries(
  calendarLayerCatalog.map(({ key, colour }) => [key, colour]),
) as Readonly<Record<CalendarLayer, string>>;

/**
 * Kept outside the catalogue because cancelled orders are no layer with a switch.
 */
export const cancelledColour = '#9a96a3';

export type CalendarLayers = Readonly<Record<CalendarLayer, boolean>>;

/** Reads the choice that the phone has stored: only `false` hides a layer. */
export function readLayers(stored: string | undefined): CalendarLayers {
  const map = asJsonMap(parse(stored));
  // A layer that the stored text does not mention is shown: `{"events":false}` hides the events
  // and nothing else.
  return Object.fromEntries(
    calendarLayerCatalog.map(({ key }) => [key, map[key] !== false]),
  ) as unknown as CalendarLayers;
}

function parse(text: string | undefined): unknown {
  try {
    // With nothing stored, the empty text makes the parser throw, which ends in the same
    // `undefined` as broken JSON.
    return JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
}
