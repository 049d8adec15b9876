/*
 * Turns the scheduling actions into HTTP requests and the replies into typed records. Drafts,
 * previews and applying belong to one event and share `eventPath`; slot templates have a path of
 * their own without an event. Replies pass through the readers of the records module, which fill
 * in missing fields. No method catches a failed request: the rejection reaches the caller.
 */
import type { ApiClient } from '../../net/api-client.ts';
import { noteListed } from '../../state/saving/seen-records.ts';
import { asJsonMap, asJsonMapList, asStringList, type JsonObject } from '../../values/json.ts';
import {
  type KeptDraft,
  readDraft,
  readPreview,
  readTemplate,
  type ScheduleDraft,
  type SchedulePreview,
  type SlotTemplate,
} from './schedule-records.ts';

const templatesPath = '/api/app/v1/bookings/slot-templates';
const eventPath = (eventId: number, action: string) =>
  `/api/app/v1/bookings/events/${eventId}/auto-schedule/${action}`;

export interface PreviewRequest extends ScheduleDraft {
  readonly seed: number;
  /** The arrangement that the user has seen: the service looks for another one. */
  readonly avoid?: Readonly<Record<string, number | null>>;
}

/** The requests for assigning guests to time slots. */
export class ScheduleApi {
  /**
   * Public because `ScheduleDrafts` hands the same client to `saveChanges`.
   */
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  /**
   * The date of the result is the one asked for, not one from the reply. Unless the reply says
   * `saved: true`, the draft has no choices.
   */
  async fetchAutoScheduleDraft(eventId: number, date: string, signal?: AbortSignal): Promise<KeptDraft> {
    const options = { query: { date }, signal };
    const reply = await this.client.requestJson('GET', eventPath(eventId, 'draft'), options);
    return readDraft(asJsonMap(reply.draft), date);
  }

  /**
   * Choices are indexes into the slots sent with them, so both must come from the same draft.
   */
  saveAutoScheduleDraft(eventId: number, draft: ScheduleDraft): Promise<JsonObject> {
    return this.client.requestJson('PUT', eventPath(eventId, 'draft'), { body: { ...draft } });
  }

  /**
   * Guests who cannot be placed are no failure: the promise still resolves, with `isComplete`
   * false and the conflicts filled in.
   */
  async previewAutoSchedule(
    eventId: number,
    request: PreviewRequest,
    signal?: AbortSignal,
  ): Promise<SchedulePreview> {
    const options = { body: { ...request }, signal };
    return readPreview(await this.client.requestJson('POST', eventPath(eventId, 'preview'), options));
  }

  /** Writes the times into the orders; gives how many orders were changed. */
  async applyAutoSchedule(eventId: number, { date, appointments }: SchedulePreview): Promise<number> {
    // Sends the times the user saw in the preview, not slots looked up again, so later edits of
    // the plan do not alter what is written.
    const assignment = appointments.map(({ id, startTime, endTime }) => ({
      booking_id: id,
      start_time: startTime,
      end_time: endTime,
    }));
    const options = { body: { date, assignment } };
    return asStringList((await this.client.requestJson('POST', eventPath(eventId, 'apply'), options)).updated)
      .length;
  }

  async fetchSlotTemplates(signal?: AbortSignal): Promise<SlotTemplate[]> {
    const { templates } = await this.client.requestJson('GET', templatesPath, { signal });
    return noteListed(this.client, 'slot-template', asJsonMapList(templates).map(readTemplate));
  }

  /**
   * The result is read from the reply, since the id comes from there; a reply without one gives id
   * 0.
   */
  async createSlotTemplate(body: JsonObject): Promise<SlotTemplate> {
    const { template } = await this.client.requestJson('POST', templatesPath, { body });
    return readTemplate(asJsonMap(template));
  }

  deleteSlotTemplate(templateId: number): Promise<JsonObject> {
    return this.client.requestJson('DELETE', `${templatesPath}/${templateId}`);
  }
}
