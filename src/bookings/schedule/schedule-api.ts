import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
import type { ClockSlot } from './clock-slots.ts';

const templatesPath = '/api/app/v1/bookings/slot-templates';
const eventPath = (eventId: number, action: string) =>
  `/api/app/v1/bookings/events/${eventId}/auto-schedule/${action}`;

/** The slots of one day, and for each guest who takes part the slots that suit. */
export interface ScheduleDraft {
  readonly date: string;
  readonly slots: readonly ClockSlot[];
  readonly choices: Readonly<Record<string, readonly number[]>>;
}

export interface PreviewRequest extends ScheduleDraft {
  readonly seed: number;
  /** The arrangement that the user has seen and wants to differ from. */
  readonly avoid?: Readonly<Record<string, number | null>>;
}

/** The requests that hand out appointment times for a day of an event. */
export class ScheduleApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  fetchAutoScheduleDraft(eventId: number, date: string, signal?: AbortSignal): Promise<JsonObject> {
    return this.client.requestJson('GET', eventPath(eventId, 'draft'), { query: { date }, signal });
  }

  saveAutoScheduleDraft(eventId: number, draft: ScheduleDraft): Promise<JsonObject> {
    return this.client.requestJson('PUT', eventPath(eventId, 'draft'), { body: { ...draft } });
  }

  previewAutoSchedule(eventId: number, request: PreviewRequest, signal?: AbortSignal): Promise<JsonObject> {
    return this.client.requestJson('POST', eventPath(eventId, 'preview'), { body: { ...request }, signal });
  }

  applyAutoSchedule(eventId: number, date: string, assignment: readonly JsonObject[]): Promise<JsonObject> {
    return this.client.requestJson('POST', eventPath(eventId, 'apply'), { body: { date, assignment } });
  }

  fetchSlotTemplates(signal?: AbortSignal): Promise<JsonObject> {
    return this.client.requestJson('GET', templatesPath, { signal });
  }

  createSlotTemplate(name: string, slots: readonly ClockSlot[]): Promise<JsonObject> {
    return this.client.requestJson('POST', templatesPath, { body: { name, slots } });
  }

  deleteSlotTemplate(templateId: number): Promise<JsonObject> {
    return this.client.requestJson('DELETE', `${templatesPath}/${templateId}`);
  }
}
