import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { formatDayRange } from '../../state/days.ts';
import { formatCentsAsYuan } from '../../state/money.ts';
import type { FormOptions } from './form-options.ts';

export type Choice = readonly [number | undefined, string];

/**
 * A drop-down shows its first entry for a value that is not in it, while the old one is sent: what the
 * order holds always has an entry of its own.
 */
function withHeld(choices: Choice[], held: number | undefined, label: string): Choice[] {
  return choices.some(([id]) => id === held) ? choices : [...choices, [held, label]];
}

export function eventChoices(
  { events }: FormOptions,
  order: JsonObject,
  held: number | undefined,
  now: number,
): Choice[] {
  const choices: Choice[] = [[undefined, '不挂漫展（正片）']];
  for (const { id, title, startDate, endDate } of events) {
    choices.push([id, `${title}（${formatDayRange(startDate, endDate, now)}）`]);
  }
  const own = asJsonMap(order.event);
  const ownId = jsonIntOrNull(own.event_id);
  const withOwn =
    ownId === undefined ? choices : withHeld(choices, ownId, `${textOrEmpty(own.title)}（已归档）`);
  return withHeld(withOwn, held, '（已不可用）');
}

export function queueChoices({ queues }: FormOptions, order: JsonObject, held: number | undefined): Choice[] {
  const choices: Choice[] = [[undefined, '不关联']];
  for (const { id, name, isShared } of queues) choices.push([id, isShared ? `${name}（共享给我）` : name]);
  const own = asJsonMap(order.queue);
  const isGone = 'queue_id' in own && own.available !== true;
  const withOwn = isGone ? withHeld(choices, jsonIntOrNull(own.queue_id), '（队列已不可用）') : choices;
  return withHeld(withOwn, held, '（队列已不可用）');
}

export function presetChoices({ presets }: FormOptions): Choice[] {
  return [
    [undefined, presets.length === 0 ? '还没有价位预设' : '选择价位预设'],
    ...presets.map(({ id, name, price }): Choice => [id, `${name} · ¥${formatCentsAsYuan(price)}`]),
  ];
}
