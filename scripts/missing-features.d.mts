/**
 * Types the compatibility data as opaque feature objects, which callers pass to the two functions
 * to get browsers with versions.
 */
type Feature = Readonly<Record<string, object>>;

export const known: {
  readonly api: Readonly<Record<string, Feature>>;
  readonly javascript: { readonly builtins: Readonly<Record<string, Feature>> };
};
export const namesakes: ReadonlyMap<string, readonly object[]>;
export function whoLacks(feature: object | undefined): string[];
export function whoLacksAll(features: readonly object[] | undefined): string[];
