/*
 * Turns a price preset into typed text and back, and checks the text before it is sent. `read`
 * fills the fields, `findFault` judges them, `write` makes the body, and `saveRow` sends it and
 * gives the id from the answer. The deposit preview is computed from the same fields, so it
 * follows the typing without a save.
 */
import { computed } from '@preact/signals';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { type JsonObject, textOrEmpty, type Written } from '../../values/json.ts';
import { formatCentsAsYuan, parseAmountToCents } from '../../values/money.ts';
import { notACount, parseCount } from '../../values/typed-count.ts';
import { RowForm } from '../common/row-form.ts';
import type { OrdersApi } from './orders-api.ts';
import {
  depositOf,
  type PresetFields,
  type PricePreset,
  typedFieldsOf,
  writePreset,
} from './price-preset.ts';

const emptyFields: PresetFields = {
  name: '',
  people: 1,
  photoCount: '',
  price: '',
  depositRatio: '',
  deliverDays: '',
};

/** The one form in which presets are made and changed. */
export class PresetForm extends RowForm<PresetFields, PricePreset> {
  readonly #api: OrdersApi;

  /** Deposit and balance in yuan; empty while there is no price. */
  readonly depositPreview = computed(() => {
    // A text that is no amount counts as 0 and so shows no preview. “299” with ratio “30” is 29900
    // cents: the deposit is 9000 and the balance 20900, shown as ¥90 and ¥209.
    const price = parseAmountToCents(this.fields.value.price) ?? 0;
    const ratio = parseCount(this.fields.value.depositRatio);
    if (price < 1 || ratio === undefined) return '';
    const deposit = depositOf(price, ratio ?? 0);
    return `定金 ¥${formatCentsAsYuan(deposit)} · 尾款 ¥${formatCentsAsYuan(price - deposit)}`;
  });

  constructor(api: OrdersApi, recover: ErrorRecovery) {
    super({ client: api.client, kind: 'preset', recover, empty: () => emptyFields });
    this.#api = api;
  }

  protected read(preset: PricePreset): PresetFields {
    return typedFieldsOf(preset);
  }

  protected write(fields: PresetFields): Written<PresetFields> {
    return writePreset(fields);
  }

  protected nameOf({ name }: JsonObject): string {
    return textOrEmpty(name);
  }

  protected findFault(fields: PresetFields, shown: PresetFields) {
    if (!fields.name.trim()) return ['请填写名称。', 'name'] as const;
    // A price that is no amount passes only while it is still the text that was shown, so a preset
    // priced “面议” can be changed in its other fields.
    const isPriced = parseAmountToCents(fields.price) !== undefined || fields.price === shown.price;
    if (!isPriced) return ['价格只能填数字。', 'price'] as const;
    // Only the first wrong count, in this order, is reported.
    const wrongCount = (['photoCount', 'depositRatio', 'deliverDays'] as const).find(
      (key) => parseCount(fields[key]) === undefined,
    );
    return wrongCount && ([notACount, wrongCount] as const);
  }

  protected fetchRows(): Promise<readonly PricePreset[]> {
    return this.#api.fetchPresets();
  }

  protected async saveRow(id: number | undefined, body: JsonObject): Promise<number | undefined> {
    return (await this.#api.savePreset(id, body)).id;
  }
}
