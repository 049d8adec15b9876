import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { Clock } from '../../platform/dependencies.ts';
import { addDays, dayKeyYmd } from '../../values/days.ts';
import { addMinutesToTimeText, parseClockMinutes } from '../../values/hours.ts';
import { formatCentsAsYuan, parseAmountToCents } from '../../values/money.ts';
import { parseCount } from '../../values/typed-count.ts';
import { orderStatus } from '../common/ledger-codes.ts';
import { type FormOptions, readFormOptions } from './form-options.ts';
import {
  isOwnBalance,
  isUnpaid,
  type OrderFields,
  type OrderMessage,
  openBalance,
  readOrder,
} from './order-record.ts';
import { depositOf, type PricePreset } from './price-preset.ts';

type Amounts = Pick<OrderFields, 'price_total' | 'deposit' | 'balance'>;

const noMoney: Amounts = { price_total: '', deposit: '', balance: '' };

interface LoadedOrder {
  readonly exists: boolean;
  readonly saved?: OrderFields;
}

/** What an automatic match of a preset has replaced, so that it can be taken back. */
interface PresetMatch {
  readonly before: Amounts;
  readonly presetBefore: number | undefined;
  filledDeliverDays: boolean;
}

/**
 * The fields of the order form with the rules that fill one from another. The amounts follow the presets
 * until the user changes one, and the balance follows price and deposit until it is typed itself.
 */
export class OrderForm {
  readonly #clock: Pick<Clock, 'now'>;
  readonly #all = signal(readOrder({}));
  readonly all: ReadonlySignal<OrderFields> = this.#all;
  readonly #presetId = signal<number | undefined>(undefined);
  readonly presetId: ReadonlySignal<number | undefined> = this.#presetId;
  readonly #missing = signal<ReadonlySet<keyof OrderFields>>(new Set());
  /** Fields that a parsed message left open; each is marked until it is filled. */
  readonly missing: ReadonlySignal<ReadonlySet<keyof OrderFields>> = this.#missing;
  /** Each field on its own, so that typing redraws one input. */
  readonly fields = fieldSignals(this.#all);
  /** The day on which the pictures are due; empty without a date or a number of days. */
  readonly deadline = computed(() => {
    const days = parseCount(this.fields.deliver_days.value);
    return typeof days === 'number' ? addDays(this.fields.date.value, days) : '';
  });
  options: FormOptions = readFormOptions({});
  #moneyByHand = false;
  #balanceByHand = false;
  #match: PresetMatch | undefined;

  constructor(clock: Pick<Clock, 'now'>) {
    this.#clock = clock;
  }

  /**
   * Shows an order with what was typed into it; `saved` is what the service has. No preset changes the
   * amounts of an order that exists.
   */
  load(fields: OrderFields, { exists, saved = fields }: LoadedOrder): void {
    if (exists) this.#setMoneyByHand();
    if (fields.balance === saved.balance) this.#balanceByHand = false;
    this.#all.value = fields;
  }

  /** Puts a draft into the form. Its amounts may have been typed, so no preset changes them. */
  restore(fields: OrderFields): void {
    const amounts = [fields.price_total, fields.deposit, fields.balance].map(parseAmountToCents);
    this.#moneyByHand ||= amounts.some((cents) => cents !== 0);
    // A balance that was in the form already keeps its mark: typed by hand or not.
    if (fields.balance !== this.#all.peek().balance) this.#balanceByHand = isOwnBalance(fields);
    this.#match = undefined;
    this.#all.value = fields;
  }

  /** Takes over what the service found in a message, and marks what it did not find. */
  fillFromText({ fields: named, missing }: OrderMessage): void {
    const before = this.#all.value;
    const { people, photo_count, coop } = overlay(before, named);
    // A price that came from a preset does not stay when the message names other numbers.
    const open = this.#match ? this.#matchPresetByCounts({ ...before, people, photo_count, coop }) : before;
    const isPriced = 'price_total' in named || 'deposit' in named;
    if (isPriced || 'balance' in named) this.#setMoneyByHand();
    const fields = this.#withTerms(overlay(open, named), before);
    if ('balance' in named) this.#balanceByHand = isOwnBalance(fields);
    this.#all.value = isPriced ? this.#withBalance(fields) : fields;
    this.#missing.value = new Set(missing);
  }

  change<K extends keyof OrderFields>(key: K, value: OrderFields[K]): void {
    const before = this.#all.value;
    const fields = { ...before, [key]: value };
    if (this.#missing.value.has(key)) {
      this.#missing.value = new Set([...this.#missing.value].filter((name) => name !== key));
    }
    this.#all.value = this.#applyRules(key, fields, before);
  }

  #applyRules(key: keyof OrderFields, fields: OrderFields, before: OrderFields): OrderFields {
    switch (key) {
      case 'event_id': {
        const event = this.options.events.find(({ id }) => id === fields.event_id);
        return event && !fields.date ? { ...fields, date: event.startDate } : fields;
      }
      case 'start_time':
        return { ...fields, end_time: movedEnd(before, fields.start_time) };
      case 'character_text':
        return withoutForeignTag(fields, before);
      case 'coop':
        return this.#withTerms(fields, before);
      case 'people':
      case 'photo_count':
        return this.#matchPresetByCounts(fields);
      case 'price_total':
      case 'deposit':
        this.#setMoneyByHand();
        return this.#withBalance(fields);
      case 'balance':
        this.#setMoneyByHand();
        this.#balanceByHand = true;
        return fields;
      case 'deliver_days':
        if (this.#match) this.#match.filledDeliverDays = false;
        return fields;
      case 'needs_retouch':
        return fields.needs_retouch || fields.status !== orderStatus.retouched
          ? fields
          : { ...fields, status: orderStatus.shot };
      case 'deposit_received':
      case 'balance_received': {
        const date = fields[key] ? fields[`${key}_on`] || dayKeyYmd(this.#clock.now()) : '';
        return { ...fields, [`${key}_on`]: date };
      }
      default:
        return fields;
    }
  }

  /** Sets a character from the tags. `path` leads from below the root "角色" to its tag, which is last. */
  chooseCharacter(path: OrderFields['character_path']): void {
    const tag = path.at(-1);
    batch(() => {
      this.change('character_text', tag?.name ?? '');
      this.#all.value = { ...this.#all.value, character_tag_id: tag?.tag_id, character_path: path };
    });
  }

  choosePreset(id: number | undefined): void {
    const preset = id === undefined ? undefined : this.options.presets.find((one) => one.id === id);
    if (preset) {
      const fields = this.#withoutMatch(this.#all.value);
      this.#moneyByHand = false;
      this.#balanceByHand = false;
      this.#all.value = {
        ...applyPreset(fields, preset),
        people: preset.people ?? 1,
        photo_count: (preset.photoCount ?? 0) < 1 ? '' : String(preset.photoCount),
      };
    }
    this.#presetId.value = id;
  }

  /** The first preset for these people and photos sets the price; one that no longer fits is taken back. */
  #matchPresetByCounts(fields: OrderFields): OrderFields {
    if (this.#moneyByHand) return fields;
    const open = this.#withoutMatch(fields);
    const count = parseCount(fields.photo_count) ?? 0;
    const preset = this.options.presets.find(
      ({ people, photoCount }) => people === fields.people && photoCount === count,
    );
    if (!preset) return open;
    const { price_total, deposit, balance } = open;
    this.#match = {
      before: { price_total, deposit, balance },
      presetBefore: this.#presetId.value,
      filledDeliverDays: !open.deliver_days.trim() && preset.deliverDays !== undefined,
    };
    this.#presetId.value = preset.id;
    const filled = applyPreset(open, preset);
    return isUnpaid(fields.coop) ? { ...filled, ...noMoney } : filled;
  }

  /** Clears the price of a preset when the terms become unpaid, and brings it back when they become paid. */
  #withTerms(fields: OrderFields, before: OrderFields): OrderFields {
    if (this.#moneyByHand || isUnpaid(fields.coop) === isUnpaid(before.coop)) return fields;
    if (isUnpaid(fields.coop)) return { ...fields, ...noMoney };
    const preset = this.options.presets.find(({ id }) => id !== undefined && id === this.#presetId.value);
    return preset ? applyPreset(fields, preset) : fields;
  }

  #withoutMatch(fields: OrderFields): OrderFields {
    const match = this.#match;
    if (!match) return fields;
    this.#match = undefined;
    this.#presetId.value = match.presetBefore;
    return { ...fields, ...match.before, ...(match.filledDeliverDays && { deliver_days: '' }) };
  }

  #setMoneyByHand(): void {
    this.#moneyByHand = true;
    this.#match = undefined;
  }

  #withBalance(fields: OrderFields): OrderFields {
    const rest = this.#balanceByHand ? undefined : openBalance(fields);
    return rest === undefined ? fields : { ...fields, balance: formatCentsAsYuan(rest) };
  }
}

function fieldSignals(all: ReadonlySignal<OrderFields>) {
  const keys = Object.keys(all.peek()) as (keyof OrderFields)[];
  return Object.fromEntries(keys.map((key) => [key, computed(() => all.value[key])])) as unknown as {
    readonly [K in keyof OrderFields]: ReadonlySignal<OrderFields[K]>;
  };
}

function applyPreset(fields: OrderFields, preset: PricePreset): OrderFields {
  const deposit = depositOf(preset.price, preset.depositRatio);
  return {
    ...fields,
    price_total: formatCentsAsYuan(preset.price),
    deposit: deposit < 1 ? '' : formatCentsAsYuan(deposit),
    balance: formatCentsAsYuan(preset.price - deposit),
    deliver_days: fields.deliver_days.trim() ? fields.deliver_days : String(preset.deliverDays ?? ''),
  };
}

/** The end of a shoot that begins at another time: it takes as long, unless that would be past midnight. */
function movedEnd({ start_time, end_time }: OrderFields, start: string): string {
  const [from, to] = [parseClockMinutes(start_time), parseClockMinutes(end_time)];
  if (from === undefined || to === undefined || to <= from) return end_time;
  return addMinutesToTimeText(start, to - from) ?? end_time;
}

/** Writes what a message names over the form; the rest stays. */
function overlay(before: OrderFields, named: Partial<OrderFields>): OrderFields {
  const fields = { ...before, ...named };
  if (!('character_tag_id' in named)) return withoutForeignTag(fields, before);
  return 'character_path' in named ? fields : { ...fields, character_path: [] };
}

/** Unlinks the character's tag once the name is no longer that of the tag. */
function withoutForeignTag(fields: OrderFields, before: OrderFields): OrderFields {
  const known = before.character_path.at(-1)?.name ?? before.character_text.trim();
  if (fields.character_text.trim() === known) return fields;
  return { ...fields, character_tag_id: undefined, character_path: [] };
}
