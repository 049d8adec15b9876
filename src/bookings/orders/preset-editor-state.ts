/*
 * Loads the price presets for the page and holds the form that edits them. Fetched presets are
 * passed on to that form through `accept`; opening and saving are handed to it, while deleting and
 * importing run here through `change`.
 */
import { LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import { OrdersApi } from './orders-api.ts';
import { PresetForm } from './preset-form.ts';
import type { PricePreset } from './price-preset.ts';

/** The user's price presets with the form below them. */
export class PresetEditorState extends LedgerPageState<readonly PricePreset[]> {
  readonly #api: OrdersApi;
  readonly form: PresetForm;

  constructor(app: LedgerScope) {
    super(app);
    this.#api = new OrdersApi(app.api);
    this.form = this.include(new PresetForm(this.#api, this.recover));
  }

  protected fetch(signal: AbortSignal): Promise<readonly PricePreset[]> {
    return this.#api.fetchPresets(signal);
  }

  protected override accept(presets: readonly PricePreset[]): void {
    this.form.follow(presets);
  }

  save(): Promise<boolean> {
    return this.form.save();
  }

  /** Shows a preset for editing. */
  loadPreset(preset: PricePreset): Promise<void> {
    return this.form.open(preset);
  }

  deletePreset(preset: PricePreset): Promise<boolean> {
    return this.change(async () => {
      await this.#api.deletePreset(preset.id ?? 0);
      return undefined;
    });
  }

  importFromCard(): Promise<boolean> {
    return this.change(async () => {
      const { added, skipped } = await this.#api.importPresetsFromCard();
      // 3 added and 2 skipped give “导入 3 个，跳过 2 个（…）”; with 0 skipped the second half is left out.
      return `导入 ${added} 个${skipped > 0 ? `，跳过 ${skipped} 个（同名或价格里没有数字）` : ''}`;
    });
  }
}
