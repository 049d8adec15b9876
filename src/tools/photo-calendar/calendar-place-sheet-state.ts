import { signal } from '@preact/signals';
import { LiveSearch } from '../../state/live-search.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { typedNumber } from '../numbers.ts';
import type { CalendarWhere, FoundSpot, PhotoCalendarApi } from './photo-calendar-api.ts';

/** Finds the calendar's place by its name, or takes it as coordinates. */
export class CalendarPlaceSheetState extends ScreenState {
  readonly search: LiveSearch<FoundSpot>;
  readonly name = signal('');
  readonly latitude = signal('');
  readonly longitude = signal('');

  constructor(api: PhotoCalendarApi, recover?: ErrorRecovery) {
    super();
    this.search = new LiveSearch<FoundSpot>({
      pauseMs: 220,
      recover,
      find: (text, signal) => api.searchLocations(text, signal),
    });
    this.include(this.search);
  }

  type(name: string): void {
    this.name.value = name;
    this.search.type(name);
  }

  /** The typed point; nothing, and an error text, where there is none such on earth. */
  readCoordinates(): CalendarWhere | undefined {
    const lat = typedNumber(this.latitude.peek());
    const lon = typedNumber(this.longitude.peek());
    if (lat !== undefined && lon !== undefined && Math.abs(lat) <= 90 && Math.abs(lon) <= 180)
      return { lat: String(lat), lon: String(lon) };
    this.showError('经纬度不对：纬度 -90 到 90，经度 -180 到 180。');
    return undefined;
  }
}
