/** What people on Tavlo are, in the order in which it is shown and saved. */
export const identityCatalog: ReadonlyMap<string, string> = new Map([
  ['photographer', '摄影师'],
  ['cosplayer', 'Cosplayer'],
  ['model', '模特'],
  ['illustrator', '画师'],
  ['makeup_artist', '化妆师'],
  ['stylist', '造型师'],
  ['retoucher', '修图师'],
  ['enthusiast', '摄影爱好者'],
  ['other', '其他'],
]);

export const genderLabels: ReadonlyMap<string, string> = new Map([
  ['female', '女'],
  ['male', '男'],
]);

/** An identity that the app does not know yet shows as it is. */
export const identitiesText = (identities: readonly string[]): string =>
  identities.map((identity) => identityCatalog.get(identity) ?? identity).join('、');
