/*
 * Keeps the typed name and sends it off through `run` of the base class. The status text prefers
 * the waiting notice, then an error, then the message of the last result.
 */
import { computed, signal } from '@preact/signals';
import { ScreenState } from '../../state/screen-state.ts';
import type { TagCreateResult } from './create-tag.ts';

/** A new tag while its name is typed and the service makes it. */
export class TagAddFormState extends ScreenState {
  readonly name = signal('');
  readonly #create: (name: string) => Promise<TagCreateResult>;
  readonly #told = signal('');
  readonly statusText = computed(() =>
    this.busy.value
      ? '正在创建 Tag，并自动生成中 / 日 / 英 / 韩名称，请稍候…'
      : this.errorText.value || this.#told.value,
  );

  constructor(name: string, create: (name: string) => Promise<TagCreateResult>) {
    super();
    this.name.value = name;
    this.#create = create;
  }

  async submit(): Promise<void> {
    const name = this.name.value.trim();
    // A blank name ends here without a word, and nothing is created.
    if (!name) return;
    await this.run(async () => {
      // Emptied first, so that an earlier message does not return when this attempt throws.
      this.#told.value = '';
      this.#told.value = (await this.#create(name)).message;
    });
  }
}
