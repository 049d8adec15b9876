import { known, namesakes, whoLacks, whoLacksAll } from '../scripts/missing-features.mjs';

interface Missing {
  /** Each with the object that has it; the window has its interfaces. */
  readonly members: readonly (readonly [owner: string, name: string])[];
  readonly events: readonly string[];
}

/** Every function that at least one of the supported browsers lacks. */
export function missingFeatures(): Missing {
  const owners = [...Object.entries(known.api), ...Object.entries(known.javascript.builtins)];
  const members = owners.flatMap(([owner, features]) =>
    whoLacks(features).length > 0
      ? [['Window', owner] as const]
      : Object.keys(features)
          .filter((name) => !name.startsWith('__') && whoLacks(features[name]).length > 0)
          .map((name) => [owner, name.replace(/_static$/, '')] as const),
  );
  const events = [...namesakes]
    .filter(([name, features]) => name.endsWith('_event') && whoLacksAll(features).length > 0)
    .map(([name]) => name.replace(/_event$/, ''));
  return { members, events };
}

/** Runs in the page before the app does. */
export function takeAway({ members, events }: Missing): void {
  const globals = window as unknown as Record<string, { readonly prototype?: object } | undefined>;
  for (const [owner, name] of members) {
    const places = owner === 'Window' ? [window] : [globals[owner], globals[owner]?.prototype];
    for (const place of places) if (place) Reflect.deleteProperty(place, name);
  }
  const { addEventListener } = EventTarget.prototype;
  EventTarget.prototype.addEventListener = function (type, ...rest) {
    if (!events.includes(type)) addEventListener.call(this, type, ...rest);
  };
}
