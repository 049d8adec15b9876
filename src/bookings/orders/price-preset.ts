import { type JsonObject, jsonIntOrNull, textOrEmpty, type Written } from '../../values/json.ts';
import { formatCentsAsYuan, parseAmountToCents, typedAmountOf } from '../../values/money.ts';
import { parseCount } from '../../values/typed-count.ts';
import { peopleLabels } from '../common/ledger-codes.ts';

/** A named package with its price. Money is in cents, the deposit's share in percent. */
export const readPreset = (json: JsonObject) => ({
  id: jsonIntOrNull(json.preset_id),
  name: textOrEmpty(json.name),
  people: jsonIntOrNull(json.people),
  photoCount: jsonIntOrNull(json.photo_count),
  price: jsonIntOrNull(json.price) ?? 0,
  typedPrice: typedAmountOf(json.price),
  depositRatio: jsonIntOrNull(json.deposit_ratio) ?? 0,
  /** In cents, as the service has calculated it. */
  deposit: jsonIntOrNull(json.deposit) ?? 0,
  deliverDays: jsonIntOrNull(json.deliver_days),
});
export type PricePreset = Readonly<ReturnType<typeof readPreset>>;

/** A preset as it is typed; the price is in yuan. */
export interface PresetFields {
  readonly name: string;
  readonly people: number;
  readonly photoCount: string;
  readonly price: string;
  readonly depositRatio: string;
  readonly deliverDays: string;
}

export const typedFieldsOf = (preset: PricePreset): PresetFields => ({
  name: preset.name,
  people: preset.people ?? 1,
  photoCount: preset.photoCount ? String(preset.photoCount) : '',
  price: preset.typedPrice,
  depositRatio: String(preset.depositRatio),
  deliverDays: String(preset.deliverDays ?? ''),
});

/** As the service takes a preset. A price that is no amount, such as "面议", is sent back as it came. */
export const writePreset = (fields: PresetFields): Written<PresetFields> => ({
  name: fields.name.trim(),
  photo_count: parseCount(fields.photoCount) ?? 0,
  people: fields.people,
  price: parseAmountToCents(fields.price) ?? fields.price,
  deposit_ratio: parseCount(fields.depositRatio) ?? 0,
  deliver_days: parseCount(fields.deliverDays) ?? null,
});

/** The share of the price in whole yuan, halves up, and never more than the price. */
export function depositOf(price: number, ratio: number): number {
  const share = Math.min(Math.max(ratio, 0), 100);
  return Math.min(Math.floor((price * share + 5000) / 10_000) * 100, price);
}

/** "单人", "4 张", "¥299", "定金 30%（¥90）", "14 天交片" */
export function describePreset(preset: PricePreset): string[] {
  const { people, photoCount = 0, price, depositRatio, deposit, deliverDays } = preset;
  return [
    people && peopleLabels.get(people),
    photoCount > 0 && `${photoCount} 张`,
    `¥${formatCentsAsYuan(price)}`,
    depositRatio > 0 && `定金 ${depositRatio}%（¥${formatCentsAsYuan(deposit)}）`,
    deliverDays !== undefined && `${deliverDays} 天交片`,
  ].filter((part) => typeof part === 'string');
}
