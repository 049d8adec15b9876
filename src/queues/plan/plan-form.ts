/*
 * Keeps the values of a plan's form in signals, which `fill` writes and `fields` reads as one
 * `PlanFields`. The prop list can be written only inside the class; its methods put a new array in
 * place of the old one, because a signal tells its readers of a new value, not of a change within
 * it.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { ImagePlace } from '../../artwork/places/image-place.ts';
import { type FieldSignals, fillFields, readFields } from '../../state/field-signals.ts';
import { firstCharacters } from '../../ui/inputs/characters.ts';
import { longestProp, mostProps, type PlanFields, type PlanProp } from '../shoot-plan.ts';

/** The fields of a plan's form. */
export class PlanForm {
  readonly shootDate = signal('');
  readonly place = signal<ImagePlace | null>(null);
  /** The inputs write into these signals. */
  readonly character = signal('');
  readonly costume = signal('');
  readonly notes = signal('');
  /** A prop that is typed but not on the list yet. */
  readonly newProp = signal('');
  readonly #props = signal<readonly PlanProp[]>([]);
  readonly props: ReadonlySignal<readonly PlanProp[]> = this.#props;

  /**
   * `newProp` is left out on purpose: `fields` doesn't contain it, so code that saves or keeps a
   * draft has to handle it separately.
   */
  readonly #signals: FieldSignals<PlanFields> = {
    shootDate: this.shootDate,
    place: this.place,
    character: this.character,
    costume: this.costume,
    props: this.#props,
    notes: this.notes,
  };
  readonly fields = computed(() => readFields(this.#signals));

  fill(fields: PlanFields): void {
    fillFields(this.#signals, fields);
  }

  /**
   * The index must be on the list: `with` throws a RangeError for one beyond its end.
   */
  setDone(index: number, done: boolean): void {
    const props = this.#props.peek();
    this.#props.value = props.with(index, { ...props[index]!, done });
  }

  removeProp(index: number): void {
    this.#props.value = this.#props.peek().toSpliced(index, 1);
  }

  /** Gives an error message when the list is full. */
  addProp(): string {
    // Blank input counts as nothing to add, not as an error. When the list is full, the typed text
    // stays in the input.
    const text = this.newProp.peek().trim();
    if (text === '') return '';
    if (this.#props.peek().length >= mostProps) return `道具最多 ${mostProps} 项。`;
    batch(() => {
      this.#props.value = [...this.#props.peek(), { text: firstCharacters(text, longestProp), done: false }];
      this.newProp.value = '';
    });
    return '';
  }
}
