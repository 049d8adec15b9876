/*
 * Builds the save function for slot templates on top of `saveEdit`, which decides when to list,
 * read and write. Between calls the closure holds at most one edit: a call with the same words
 * hands that edit back to `saveEdit`, other words start a fresh one. A caller has to keep using
 * one saver, since a new one remembers nothing.
 */
import { isSameValue } from '../../state/merge-rows.ts';
import { type Edit, joinFields, saveEdit } from '../../state/saving/edit.ts';
import type { ScreenState } from '../../state/screen-state.ts';
import { joinParts } from '../common/join-parts.ts';
import type { ScheduleApi } from './schedule-api.ts';
import type { SlotTemplate } from './schedule-records.ts';

type NewTemplate = Omit<SlotTemplate, 'id'>;

/** Saves new templates, each once. The service can't change one: with other slots or another name it is a new one. */
export function templateSaver(form: ScreenState, api: ScheduleApi) {
  let lost: Edit<NewTemplate> | undefined;
  return async (words: NewTemplate): Promise<SlotTemplate> => {
    const typed = lost && isSameValue(lost.words, words) ? lost : { base: words, words };
    let saved = { ...words, id: 0 };
    await saveEdit<NewTemplate>(typed, {
      client: api.client,
      kind: 'slot-template',
      form,
      join: joinFields,
      bodyOf: (fields) => ({ ...fields }),
      // The mark takes in the name and each slot in order: one name with 10:00–10:20 and again
      // with 10:00–10:30 gives two marks.
      marksOf: ({ name, slots }) => [joinParts(name, ...slots.map(({ start, end }) => `${start}–${end}`))],
      list: async () => (await api.fetchSlotTemplates()).map(({ id, ...fields }) => ({ id, fields })),
      read: async () => words,
      write: async (id, fields) => {
        // With an id, nothing is sent: the record exists, so only the result is put together.
        saved = id === undefined ? await api.createSlotTemplate({ ...fields }) : { ...fields, id };
        return saved.id;
      },
      keep: (edit) => {
        lost = edit.sent && edit;
      },
    });
    return saved;
  };
}
