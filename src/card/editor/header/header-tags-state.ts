import { computed, signal } from '@preact/signals';
import { ScreenState } from '../../../state/screen-state.ts';
import { firstCharacters } from '../../../ui/inputs/characters.ts';
import { asStringList } from '../../../values/json.ts';
import type { CardEditorState } from '../card-editor-state.ts';

const mostTags = 5;
export const longestTag = 12;

/** The small tags in the card's header. One that is typed but not added yet is added when the form closes. */
export class HeaderTagsState extends ScreenState {
  readonly #editor: CardEditorState;
  readonly tags = computed(() => asStringList(this.#editor.saves.part('header').inForm.value.tags));
  readonly hasRoom = computed(() => this.tags.value.length < mostTags);
  /** The text of the input field, which writes it directly. */
  readonly typed = signal('');

  constructor(editor: CardEditorState) {
    super();
    this.#editor = editor;
    this.register(() => this.add());
  }

  add(): void {
    const tag = firstCharacters(this.typed.peek().trim(), longestTag);
    if (tag === '' || !this.hasRoom.peek() || this.tags.peek().includes(tag)) return;
    this.#editor.queueHeaderChange({ tags: [...this.tags.peek(), tag] });
    this.typed.value = '';
  }

  remove(tag: string): void {
    this.#editor.queueHeaderChange({ tags: this.tags.peek().filter((one) => one !== tag) });
  }
}
