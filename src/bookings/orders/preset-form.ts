import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { FirstSave } from '../../state/first-save.ts';
import { mergeChanges } from '../../state/merge-changes.ts';
import { formatCentsAsYuan, parseAmountToCents } from '../../state/money.ts';
import { saveChanges } from '../../state/save-changes.ts';
import { recoverInForm } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { notACount, parseCount } from '../../state/typed-count.ts';
import { sendChange } from '../common/send-change.ts';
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
export class PresetForm extends ScreenState {
  readonly #api: OrdersApi;
  readonly #fields = signal(emptyFields);
  readonly fields: ReadonlySignal<PresetFields> = this.#fields;
  /** What the form held when the preset was opened. */
  #shown = emptyFields;
  readonly #editingId = signal<number | undefined>(undefined);
  readonly #firstSave: FirstSave<PricePreset>;
  readonly #recover: ErrorRecovery;

  /** What price and share come to; empty while there is no price. */
  readonly depositPreview = computed(() => {
    const price = parseAmountToCents(this.#fields.value.price) ?? 0;
    const ratio = parseCount(this.#fields.value.depositRatio);
    if (price < 1 || ratio === undefined) return '';
    const deposit = depositOf(price, ratio ?? 0);
    return `定金 ¥${formatCentsAsYuan(deposit)} · 尾款 ¥${formatCentsAsYuan(price - deposit)}`;
  });

  constructor(api: OrdersApi, recover: ErrorRecovery) {
    super();
    this.#api = api;
    this.#recover = recoverInForm(this, recover);
    this.#firstSave = new FirstSave({
      client: api.client,
      kind: 'preset',
      list: async () =>
        (await api.fetchPresets()).map((preset) => ({
          id: preset.id ?? 0,
          body: writePreset(typedFieldsOf(preset)),
        })),
      add: (body) => api.savePreset(undefined, body),
      change: (id, body) => api.savePreset(id, body),
      idOf: ({ id }) => id,
    });
  }

  get isNew(): boolean {
    return this.#editingId.value === undefined;
  }

  change<K extends keyof PresetFields>(key: K, value: PresetFields[K]): void {
    this.#fields.value = { ...this.#fields.value, [key]: value };
  }

  /**
   * Shows a preset for editing; without one the form is empty and makes a new one. What is being saved stays:
   * it may have to be saved once more.
   */
  loadPreset(preset?: PricePreset): void {
    if (!this.busy.peek()) this.#show(preset);
  }

  /** Another phone may have changed the preset that is being edited: it shows so around what was typed. */
  follow(presets: readonly PricePreset[]): void {
    const id = this.#editingId.peek();
    const preset = presets.find((one) => one.id === id);
    if (id === undefined || !preset || this.busy.peek()) return;
    const now = typedFieldsOf(preset);
    this.#fields.value = mergeChanges(this.#fields.peek(), this.#shown, now);
    this.#shown = now;
  }

  #show(preset?: PricePreset): void {
    this.#firstSave.forget();
    this.#editingId.value = preset?.id;
    this.#shown = preset ? typedFieldsOf(preset) : emptyFields;
    this.#fields.value = this.#shown;
  }

  /** True when the service has taken it. */
  async save(): Promise<boolean> {
    const fields = this.#fields.value;
    const body = writePreset(fields);
    const isPriced = typeof body.price === 'number' || fields.price === this.#shown.price;
    if (!body.name || !isPriced) {
      if (body.name) this.showError('价格只能填数字。', 'price');
      else this.showError('请填写名称。', 'name');
      return false;
    }
    const wrongCount = (['photoCount', 'depositRatio', 'deliverDays'] as const).find(
      (key) => parseCount(fields[key]) === undefined,
    );
    if (wrongCount) {
      this.showError(notACount, wrongCount);
      return false;
    }
    return this.run(async () => {
      const id = this.#editingId.value;
      await sendChange(this, this.#api.client, () =>
        id === undefined ? this.#firstSave.send(body) : this.#change(id, fields),
      );
      this.#show();
    }, this.#recover);
  }

  #change(id: number, typed: PresetFields): Promise<PricePreset> {
    return saveChanges({
      client: this.#api.client,
      typed,
      shown: this.#shown,
      read: async () => {
        const now = (await this.#api.fetchPresets()).find((preset) => preset.id === id);
        return now && typedFieldsOf(now);
      },
      write: (merged) => this.#api.savePreset(id, writePreset(merged)),
    });
  }
}
