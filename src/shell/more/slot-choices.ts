/*
 * Holds the two questions about the navigation bar, one from each side: which entry goes into a
 * given cell, and which cell takes a given entry. Both turn the layout into options for the sheet
 * and return the answer without saving it. Undefined means that nothing is to be changed.
 */
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { entryWithId, type MiniAppsLayout } from './mini-apps-layout.ts';
import { type NavOptionGroup, showNavOptionsSheet } from './nav-options.tsx';

/**
 * The order here is the order in the sheet. An entry whose group is not in this list is not
 * offered.
 */
const groups = [
  ['core', '常用'],
  ['mini_app', '工具'],
  ['bookings', '排单表'],
  ['mine', '我的'],
] as const;

/** Asks which entry a cell of the navigation bar is to hold. */
export function chooseEntryForSlot(layout: MiniAppsLayout, index: number): Promise<string | undefined> {
  const slotIds = layout.slots.map(({ id }) => id);
  const options = groups.map(([group, caption]): NavOptionGroup => {
    const entries = layout.entries.filter((entry) => entry.group === group);
    return {
      caption,
      options: entries.map(({ id, label, icon, memberOnly }) => {
        // -1 for an entry outside the bar. With search, ranking and a in the bar and index 0,
        // search is marked as current and ranking gets the hint that it is in cell 2.
        const at = slotIds.indexOf(id);
        return {
          value: id,
          label,
          icon,
          isCurrent: at === index,
          detail: at >= 0 && at !== index ? `在第 ${at + 1} 格，选它会和这一格互换` : undefined,
          badge: memberOnly ? '会员' : undefined,
        };
      }),
    };
  });
  return showNavOptionsSheet(
    `第 ${index + 1} 格放什么`,
    options.filter((group) => group.options.length > 0),
  );
}

/** Asks into which cell an entry is to go. One that has a cell stays there, and the user is told. */
export async function chooseSlotForEntry(layout: MiniAppsLayout, id: string): Promise<number | undefined> {
  const at = layout.slots.findIndex((slot) => slot.id === id);
  if (at >= 0) {
    showSnackMessage(`已在导航栏第 ${at + 1} 格`);
    return undefined;
  }
  // An entry that isn't found, or has an empty label, is named by its id.
  const labelOf = (entryId: string) => entryWithId(layout, entryId)?.label || entryId;
  const options = layout.slots.map((slot, index) => ({
    value: String(index),
    label: `第 ${index + 1} 格`,
    detail: `替换“${labelOf(slot.id)}”`,
  }));
  const chosen = await showNavOptionsSheet(`把“${labelOf(id)}”放到哪一格`, [{ options }]);
  // The first cell comes back as 0, so callers have to compare with undefined and not test for
  // truth.
  return chosen === undefined ? undefined : Number(chosen);
}
