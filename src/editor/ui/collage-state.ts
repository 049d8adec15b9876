import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { collageImageIndexForCell, isStackLayout, layoutCollage } from '../collage/collage-layout.ts';
import { type CellTransform, type CollageSettings, untouched } from '../collage/collage-settings.ts';
import { sizeOfPlan } from '../pixels/picture-plan.ts';
import type { EditorImage } from '../session/editor-image.ts';
import type { CollageRecipe, EditorSnapshot } from '../session/recipes.ts';
import type { ImageEditorState } from './image-editor-state.ts';

type CollageLook = Omit<CollageSettings, 'cells' | 'transforms'> & {
  /** The background was picked beside the usual colours. */
  readonly isCustom: boolean;
};

/** Which picture lies where in which cell. */
interface Arrangement extends Pick<CollageSettings, 'cells' | 'transforms'> {
  /** -1 for none. */
  readonly selectedCell: number;
}

/** Until a picture has come. */
const usualSize: PictureSize = { width: 3, height: 4 };

const sizeOf = ({ preview }: EditorImage): PictureSize => preview.value?.picture ?? usualSize;

/** Joins all pictures that are no collages into one. */
export class CollageState {
  readonly #editor: ImageEditorState;
  readonly #look;
  readonly look: ReadonlySignal<CollageLook>;
  /** What can't be read is left out. */
  readonly inputs = computed(() =>
    this.#editor.session.images.value.filter(
      ({ kind, isUnreadable }) => kind !== 'collage' && !isUnreadable.value,
    ),
  );
  readonly template = computed(() => {
    const { templates } = this.#editor.session.config;
    return templates.find(({ code }) => code === this.look.value.template) ?? templates[0]!;
  });
  readonly #key = computed(() =>
    [this.template.value.code, ...this.inputs.value.map(({ id }) => id)].join(','),
  );
  /** As the user has arranged them, with what they were arranged for. */
  readonly #arranged = signal<{ readonly key: string; readonly now: Arrangement } | undefined>(undefined);
  readonly arrangement = computed<Arrangement>(() => {
    const arranged = this.#arranged.value;
    if (arranged?.key === this.#key.value) return arranged.now;
    const [template, count] = [this.template.value, this.inputs.value.length];
    const length = isStackLayout(template) ? count : template.cells.length;
    return {
      cells: Array.from({ length }, (_, cell) => (cell < count ? cell : -1)),
      transforms: Array.from({ length }, () => untouched),
      selectedCell: -1,
    };
  });
  readonly settings = computed<CollageSettings>(() => {
    const { isCustom: _, ...look } = this.look.value;
    const { cells, transforms } = this.arrangement.value;
    return { ...look, cells, transforms };
  });
  /** Nothing without pictures. */
  readonly layout = computed(() => {
    const inputs = this.inputs.value;
    if (inputs.length === 0) return undefined;
    const template = this.template.value;
    // Only stacked pictures have a say in it: the others may still be on their way.
    const sizes = isStackLayout(template) ? inputs.map(sizeOf) : [];
    return layoutCollage(template, this.settings.value, sizes);
  });

  constructor(editor: ImageEditorState) {
    this.#editor = editor;
    const { templates, colors, sizes } = editor.session.config;
    this.#look = signal<CollageLook>({
      template: templates[0]!.code,
      margin: 0,
      gap: 8,
      radius: 0,
      background: colors[0]!,
      size: sizes[0]![0],
      isCustom: false,
    });
    this.look = this.#look;
  }

  change(change: Partial<CollageLook>): void {
    this.#look.value = { ...this.#look.peek(), ...change };
  }

  /** Also when it is the same one: its cells are filled anew. */
  setTemplate(template: string): void {
    this.#arranged.value = undefined;
    this.change({ template });
  }

  #arrange(change: Partial<Arrangement>): void {
    this.#arranged.value = { key: this.#key.peek(), now: { ...this.arrangement.peek(), ...change } };
  }

  selectCell(selectedCell: number): void {
    this.#arrange({ selectedCell });
  }

  transformCell(cell: number, transform: CellTransform): void {
    this.#arrange({ transforms: this.arrangement.peek().transforms.with(cell, transform) });
  }

  /** The pictures of two cells change places. */
  swapCells(from: number, to: number): void {
    const { cells, transforms } = this.arrangement.peek();
    const isStack = isStackLayout(this.template.peek());
    const filled = isStack ? cells.filter((picture) => picture >= 0) : cells;
    if (from === to || !(from in filled) || !(to in filled)) return;
    this.#arrange({
      cells: filled.with(from, filled[to]!).with(to, filled[from]!),
      transforms: isStack ? transforms : transforms.with(from, untouched).with(to, untouched),
      selectedCell: to,
    });
  }

  /** The picture that a cell shows. */
  imageInCell(cell: number): EditorImage | undefined {
    return this.inputs.value[collageImageIndexForCell(this.template.value, this.settings.value, cell)];
  }

  apply(): Promise<void> {
    const { session } = this.#editor;
    const recipe = this.#recipe();
    return this.#editor.edit(recipe ? 1 : 0, async () => {
      if (!recipe) return '先选图';
      // What was missing for want of a connection shows in its cell as well.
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
      this.#editor.select(image);
      showSnackMessage(`拼图已生成（${width}×${height}），放在第一张`);
      return undefined;
    });
  }

  /** With the pictures as they are now, and only those that are to be seen. */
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
