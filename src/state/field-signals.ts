import { batch, type Signal } from '@preact/signals';

/** The signals that a form's inputs write into: types name a field without one. */
export type FieldSignals<Fields> = { readonly [Name in keyof Fields]: Signal<Fields[Name]> };

const entriesOf = <Fields>(signals: FieldSignals<Fields>) =>
  Object.entries(signals) as [keyof Fields, Signal<unknown>][];

export const readFields = <Fields>(signals: FieldSignals<Fields>): Fields =>
  Object.fromEntries(entriesOf(signals).map(([name, { value }]) => [name, value])) as Fields;

export function fillFields<Fields>(signals: FieldSignals<Fields>, fields: Fields): void {
  batch(() => {
    for (const [name, signal] of entriesOf(signals)) signal.value = fields[name];
  });
}
