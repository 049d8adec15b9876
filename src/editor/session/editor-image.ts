import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { ScreenPicture } from '../pixels/screen-picture.ts';
import type { EditorSnapshot, ImageSource, Recipe } from './recipes.ts';

/** "" for a picture that was chosen, not made here. */
export type ImageKind = '' | 'slice' | 'collage';
export type EditKey = 'mask' | 'slice' | 'collage';

/** A small picture for lists and collages, with the recipe that it was drawn from. */
export interface Preview {
  readonly picture: ScreenPicture;
  readonly recipe: Recipe | undefined;
  /** The longer side that was asked for. */
  readonly side: number;
}

export interface ImageOptions {
  readonly kind?: ImageKind;
  readonly thumbUrl?: string;
  readonly recipe?: Recipe;
}

/** One picture to be published. */
export class EditorImage {
  readonly id: string;
  readonly source: ImageSource;
  readonly kind: ImageKind;
  /** The thumbnail of a chosen work. */
  readonly thumbUrl: string;
  readonly #recipe = signal<Recipe | undefined>(undefined);
  readonly recipe: ReadonlySignal<Recipe | undefined> = this.#recipe;
  readonly #editKeys = signal<ReadonlySet<EditKey>>(new Set());
  readonly editKeys: ReadonlySignal<ReadonlySet<EditKey>> = this.#editKeys;
  readonly edited = computed(() => this.editKeys.value.size > 0);
  readonly #preview = signal<Preview | undefined>(undefined);
  readonly preview: ReadonlySignal<Preview | undefined> = this.#preview;
  readonly #problem = signal('');
  /** Why it can't be shown; empty without a problem. */
  readonly problem: ReadonlySignal<string> = this.#problem;
  readonly #isUnreadable = signal(false);
  /** The file itself can't be read. After other problems a retry may help. */
  readonly isUnreadable: ReadonlySignal<boolean> = this.#isUnreadable;

  constructor(id: string, source: ImageSource, { kind = '', thumbUrl = '', recipe }: ImageOptions = {}) {
    this.id = id;
    this.source = source;
    this.kind = kind;
    this.thumbUrl = thumbUrl;
    this.#recipe.value = recipe;
  }

  capture(): EditorSnapshot {
    // By the source, so that a work keeps its id when it is removed and chosen again.
    return { pictureId: this.source.key || this.id, source: this.source, recipe: this.#recipe.peek() };
  }

  /** Called only by the session, which updates the undo history too. */
  change(key: EditKey, recipe: Recipe | undefined = this.#recipe.peek()): void {
    batch(() => {
      this.#recipe.value = recipe;
      this.#editKeys.value = new Set([...this.#editKeys.peek(), key]);
    });
  }

  /** Replaces the preview, and frees the former one. */
  show(preview: Preview | undefined): void {
    const former = this.#preview.peek();
    batch(() => {
      this.#preview.value = preview;
      this.#problem.value = '';
      if (preview) this.#isUnreadable.value = false;
    });
    former?.picture.close();
  }

  showProblem(text: string, isUnreadable: boolean): void {
    batch(() => {
      this.#problem.value = text;
      this.#isUnreadable.value = isUnreadable;
    });
  }

  /** Called before a retry. */
  forgetProblem(): void {
    this.#problem.value = '';
  }
}
