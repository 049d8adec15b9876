import { FirstSave } from '../../state/first-save.ts';
import { isSameValue } from '../../state/merge-rows.ts';
import type { ScheduleApi } from './schedule-api.ts';
import { readTemplate, type SlotTemplate } from './schedule-records.ts';

/** Saves new templates, each once. */
export const saveNewTemplates = (api: ScheduleApi): FirstSave<SlotTemplate> =>
  new FirstSave({
    client: api.client,
    kind: 'slot-template',
    list: async () => (await api.fetchSlotTemplates()).map(({ id, ...body }) => ({ id, body })),
    add: (body) => api.createSlotTemplate(body),
    // The service changes none: another name or other slots make another template.
    change: async (id, body, sent) =>
      isSameValue(body, sent) ? { ...readTemplate(body), id } : api.createSlotTemplate(body),
    idOf: ({ id }) => id,
  });
