import { isSameValue } from '../../state/merge-rows.ts';
import { FirstSave } from '../../state/saving/first-save.ts';
import type { SavingPhone } from '../../state/saving/unanswered-saves.ts';
import type { ScreenState } from '../../state/screen-state.ts';
import { type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { ScheduleApi } from './schedule-api.ts';
import { readTemplate, type SlotTemplate } from './schedule-records.ts';

const keyOf = (body: JsonObject) => {
  const { name, slots } = readTemplate(body);
  return [name, ...slots.map(({ start, end }) => `${start}-${end}`)].join(' ');
};

/** Saves the new templates of a form, each once. */
export const saveNewTemplates = (
  form: ScreenState,
  api: ScheduleApi,
  phone: SavingPhone,
): FirstSave<SlotTemplate> =>
  new FirstSave({
    client: api.client,
    phone,
    form,
    kind: 'slot-template',
    nameOf: ({ name }) => textOrEmpty(name),
    keyOf,
    list: async () => (await api.fetchSlotTemplates()).map(({ id, ...body }) => ({ id, body })),
    add: (body) => api.createSlotTemplate(body),
    // The service changes none: another name or other slots make another template.
    change: async (id, body, sent) =>
      isSameValue(body, sent) ? { ...readTemplate(body), id } : api.createSlotTemplate(body),
    idOf: ({ id }) => id,
  });
