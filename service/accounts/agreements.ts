/** The documents that every account agrees to; a new version is asked for once more. */
export const agreements = [
  { slug: 'terms', title: '用户协议', url: '/user-agreement', version: '2026.10' },
  { slug: 'privacy', title: '隐私政策', url: '/user-agreement/privacy', version: '2026.10' },
] as const;

export type Agreed = Record<string, string>;

export const currentAgreements = (): Agreed =>
  Object.fromEntries(agreements.map(({ slug, version }) => [slug, version]));

export const openAgreements = (agreed: Agreed) =>
  agreements.filter(({ slug, version }) => agreed[slug] !== version);

/**
 * Stands for the present versions of the documents. The app sends it back, so that nobody agrees to other
 * ones than they have read.
 */
export const agreementToken = (): string =>
  agreements.map(({ slug, version }) => `${slug}@${version}`).join('+');
