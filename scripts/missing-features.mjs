import { createRequire } from 'node:module';
import { promisedBrowsers } from './promised-browsers.mjs';

/** Which browser has which feature, and since which version. */
export const known = createRequire(import.meta.url)('@mdn/browser-compat-data');

const phones = { chrome: 'chrome_android', safari: 'safari_ios', firefox: 'firefox_android' };

const numberOf = (version) => {
  const [major, minor = 0] = version.replace('≤', '').split('.').map(Number);
  return major * 1000 + minor;
};

/** The promised browsers that lack a feature. Those that have it with faults don't count: tests find them. */
export function whoLacks(feature, { orPrefixed = false } = {}) {
  const isThere = (support, version) =>
    typeof support.version_added === 'string' &&
    (orPrefixed || !support.prefix) &&
    !(support.alternative_name || support.flags) &&
    numberOf(support.version_added) <= numberOf(version) &&
    !(support.version_removed && numberOf(support.version_removed) <= numberOf(version));
  return Object.entries(promisedBrowsers)
    .filter(([name, version]) => {
      const support = feature?.__compat?.support[phones[name]];
      return support && ![support].flat().some((one) => isThere(one, version));
    })
    .map(([name, version]) => `${name} ${version}`);
}

/**
 * A feature may be listed with several interfaces: it counts as missing only if some browser lacks it in each
 * of them.
 */
export function whoLacksAll(features = []) {
  const lacks = features.map((feature) => whoLacks(feature));
  return lacks.every((browsers) => browsers.length > 0) ? (lacks[0] ?? []) : [];
}

/** The browser's features by their names, whichever interface they belong to; events end with "_event". */
export const namesakes = new Map();
for (const [owner, members] of Object.entries(known.api)) {
  for (const [member, feature] of Object.entries({ ...members, [owner]: members })) {
    const name = member.replace(/_static$/, '');
    namesakes.set(name, [...(namesakes.get(name) ?? []), feature]);
  }
}
