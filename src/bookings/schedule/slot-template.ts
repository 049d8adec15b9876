import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { FirstSave } from '../../state/first-save.ts';
import { readSlots } from './clock-slots.ts';
import type { ScheduleApi } from './schedule-api.ts';

export const templateIdOf = (template: JsonObject): number | undefined => jsonIntOrNull(template.template_id);

const contentOf = ({ name, slots }: JsonObject) => JSON.stringify([name, readSlots(slots)]);

/** Saves new templates, each once. */
export function saveNewTemplates(api: ScheduleApi): FirstSave<JsonObject> {
  const add = async ({ name, slots }: JsonObject) =>
    asJsonMap((await api.createSlotTemplate(textOrEmpty(name), readSlots(slots))).template);
  return new FirstSave({
    client: api.client,
    kind: 'slot-template',
    list: async () =>
      asJsonMapList((await api.fetchSlotTemplates()).templates).map((template) => ({
        id: templateIdOf(template) ?? 0,
        body: { name: template.name, slots: readSlots(template.slots) },
      })),
    add,
    // The service changes none: another name or other slots make another template.
    change: async (id, body, sent = {}) =>
      contentOf(body) === contentOf(sent) ? { ...body, template_id: id } : add(body),
    idOf: templateIdOf,
  });
}
