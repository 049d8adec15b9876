import { batch, computed, signal } from '@preact/signals';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { showTwoWayDialog } from '../../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { collageImageIndexForCell, isStackLayout, layoutCollage } from '../collage/collage-layout.ts';
import { type CellTransform, untouched } from '../collage/collage-settings.ts';
import { sizeOfPlan } from '../pixels/picture-plan.ts';
import type { CollageLook } from '../session/collage-draft.ts';
import type { EditorImage } from '../session/editor-image.ts';
import type { CollageRecipe, EditorSnapshot } from '../session/recipes.ts';
import type { ImageEditorState } from './image-editor-state.ts';

/** For a picture that isn't loaded yet. */
const usualSize: PictureSize = { width: 3, height: 4 };

const sizeOf = ({ preview }: EditorImage): PictureSize => preview.value?.picture ?? usualSize;

const askForCollage = (): Promise<boolean | undefined> =>
  showTwoWayDialog({
    message: '拼图排好了，还没有生成。要先生成吗？',
    confirmLabel: '生成拼图',
    cancelLabel: '不生成',
    confirmTestId: 'pe-collage-make',
    cancelTestId: 'pe-collage-skip',
  });

/** The state of the collage panel, which joins all other pictures into one. */
export class CollageState {
  readonly #editor: ImageEditorState;
  readonly #draft;
  readonly look;
  readonly inputs;
  readonly template;
  readonly settings;
  /** The selected cell, and the `key` that it is valid for. */
  readonly #selected = signal({ key: '', cell: -1 });
  readonly arrangement = computed(() => {
    const { key, cell } = this.#selected.value;
    /** -1 for none. */
    const selectedCell = key === this.#draft.key.value ? cell : -1;
    return { ...this.#draft.arrangement.value, selectedCell };
  });
  /** `undefined` without pictures. */
  readonly layout = computed(() => {
    const inputs = this.inputs.value;
    if (inputs.length === 0) return undefined;
    const template = this.template.value;
    // Only in stacks does the layout depend on the pictures' sizes.
    const sizes = isStackLayout(template) ? inputs.map(sizeOf) : [];
    return layoutCollage(template, this.settings.value, sizes);
  });

  constructor(editor: ImageEditorState) {
    this.#editor = editor;
    const { collage } = editor.session;
    this.#draft = collage;
    this.look = collage.look;
    this.inputs = collage.inputs;
    this.template = collage.template;
    this.settings = collage.settings;
  }

  change(change: Partial<CollageLook>): void {
    this.#draft.change(change);
  }

  setTemplate(template: string): void {
    batch(() => {
      this.selectCell(-1);
      this.#draft.setTemplate(template);
    });
  }

  selectCell(cell: number): void {
    this.#selected.value = { key: this.#draft.key.peek(), cell };
  }

  transformCell(cell: number, transform: CellTransform): void {
    this.#draft.arrange({ transforms: this.arrangement.peek().transforms.with(cell, transform) });
  }

  /** Swaps the pictures of two cells. */
  swapCells(from: number, to: number): void {
    const { cells, transforms } = this.arrangement.peek();
    const isStack = isStackLayout(this.template.peek());
    const filled = isStack ? cells.filter((picture) => picture >= 0) : cells;
    if (from === to || !(from in filled) || !(to in filled)) return;
    batch(() => {
      this.#draft.arrange({
        cells: filled.with(from, filled[to]!).with(to, filled[from]!),
        transforms: isStack ? transforms : transforms.with(from, untouched).with(to, untouched),
      });
      this.selectCell(to);
    });
  }

  /** The picture that a cell shows. */
  imageInCell(cell: number): EditorImage | undefined {
    return this.inputs.value[collageImageIndexForCell(this.template.value, this.settings.value, cell)];
  }

  /**
   * Asks whether to make the collage that was arranged. False when the user hasn't decided, or making it has
   * failed.
   */
  async settle(): Promise<boolean> {
    const isWanted = await askForCollage();
    if (isWanted) await this.apply();
    return isWanted === false || !this.#draft.isUnmade.peek();
  }

  apply(): Promise<void> {
    const { session } = this.#editor;
    const recipe = this.#recipe();
    return this.#editor.edit(recipe ? 1 : 0, async () => {
      if (!recipe) return '先选图';
      // Load pictures that were missing without a network, so that their cells show them too.
      session.previews.retry();
      const image = session.newDerivedImage({ kind: 'collage', recipe });
      const { width, height } = sizeOfPlan(await session.sources.plan(image.capture()));
      await session.previews.prepare(image);
      const message = session.replaceImages(0, [image], 0);
      if (message) {
        image.show(undefined);
        return message;
      }
      session.markEdited(image, 'collage');
      this.#draft.setMade();
      this.#editor.select(image);
      showSnackMessage(`拼图已生成（${width}×${height}），放在第一张`);
      return undefined;
    });
  }

  /** The recipe with the present pictures, without those that no cell shows. */
  #recipe(): CollageRecipe | undefined {
    const [inputs, settings] = [this.inputs.peek(), this.settings.peek()];
    if (inputs.length === 0) return undefined;
    const used: EditorSnapshot[] = [];
    const cells = settings.cells.map((picture) => {
      const image = inputs[picture];
      return image ? used.push(image.capture()) - 1 : -1;
    });
    return {
      kind: 'collage',
      inputs: used,
      template: this.template.peek(),
      settings: { ...settings, cells },
    };
  }
}
