/*
 * Builds the entries of the drop-downs for event, queue and price preset from the options that the
 * service offers. Each list begins with an entry whose id is `undefined`, for no choice. Events
 * and queues also get entries for values that the order still holds though the options lack them.
 */
import { formatDayRange } from '../../values/days.ts';
import { formatCentsAsYuan } from '../../values/money.ts';
import type { FormOptions } from './form-options.ts';
import type { OrderDetails } from './order-details.ts';

export type Choice = readonly [number | undefined, string];

/**
 * Adds an entry for the value that the order holds, where the list has none. Without it the drop-down would
 * show its first entry, while the order keeps the old value.
 */
function withHeld(choices: Choice[], held: number | undefined, label: string): Choice[] {
  // A `held` of `undefined` matches the list's first entry, so nothing is added for an order
  // without a choice.
  return choices.some(([id]) => id === held) ? choices : [...choices, [held, label]];
}

export function eventChoices(
  { events }: FormOptions,
  { event }: OrderDetails,
  held: number | undefined,
  now: number,
): Choice[] {
  const choices: Choice[] = [[undefined, '不挂漫展（正片）']];
  for (const { id, title, startDate, endDate } of events) {
    choices.push([id, `${title}（${formatDayRange(startDate, endDate, now)}）`]);
  }
  // The order's own event goes first, because its title is known: if 5 is archived and held, this
  // adds it by title, and the next call finds 5 and adds nothing.
  const withOwn = event ? withHeld(choices, event.id, `${event.title}（已归档）`) : choices;
  return withHeld(withOwn, held, '（已不可用）');
}

const lostQueue = '（队列已不可用）';

export function queueChoices(
  { queues }: FormOptions,
  { lostQueueId }: OrderDetails,
  held: number | undefined,
): Choice[] {
  const choices: Choice[] = [[undefined, '不关联']];
  for (const { id, name, isShared } of queues) choices.push([id, isShared ? `${name}（共享给我）` : name]);
  return withHeld(withHeld(choices, lostQueueId, lostQueue), held, lostQueue);
}

export function presetChoices({ presets }: FormOptions): Choice[] {
  return [
    [undefined, presets.length === 0 ? '还没有价位预设' : '选择价位预设'],
    ...presets.map(({ id, name, price }): Choice => [id, `${name} · ¥${formatCentsAsYuan(price)}`]),
  ];
}
