/*
 * Draws the row of pictures above the stage, a few more with each drawing step, and passes taps on
 * to `ImageEditorState`, which changes the session. The session's list of images is a signal, so a
 * move or removal comes back as a new rendering with new numbers and buttons. The two badges are
 * exported for use outside the strip.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import type { EditorImage } from '../session/editor-image.ts';
import type { ImageEditorState } from './image-editor-state.ts';
import css from './image-strip.module.css';
import { EditorItemPicture } from './item-picture.tsx';

/** The number of pictures that fit on the screen, and are drawn in one frame. */
export const inSight = 4;

interface StripProps {
  readonly editor: ImageEditorState;
}

/** The pictures in the order of publishing, with buttons to move and remove them. */
export function ImageStrip({ editor }: StripProps) {
  const images = editor.session.images.value;
  // With 14 pictures there are 4 steps: step 0 draws the first 4 and step 3 up to 16, which covers
  // them all. `slice` tolerates an end beyond the list.
  const step = useDrawingSteps(Math.ceil(images.length / inSight));
  return (
    <ul class={css.strip} data-testid="pe-strip">
      {images.slice(0, (step + 1) * inSight).map((image, index) => (
        <StripItem key={image.id} editor={editor} image={image} index={index} />
      ))}
    </ul>
  );
}

function StripItem({ editor, image, index }: StripProps & { image: EditorImage; index: number }) {
  // Decides with `index` which buttons work: the first picture can't go forward, the last can't go
  // back, and a single one can't be removed, which `remove` in the state refuses too.
  const count = editor.session.images.value.length;
  // Only builds the handler; the picture moves when the button is tapped. -1 is towards the front.
  const move = (by: -1 | 1) => () => editor.move(image, by);
  return (
    <li class={css.item}>
      <Pressable
        class={css.tile!}
        isOn={image === editor.selected.value}
        testId={`pe-thumb-${index}`}
        onTap={() => editor.select(image)}
      >
        <EditorItemPicture image={image} />
        <span class="for-readers">第</span>
        <NumberBadge number={index + 1} />
        <span class="for-readers">张</span>
        <EditedBadge image={image} />
      </Pressable>
      <div class={css.actions}>
        <StripAction
          icon={icons.chevronLeft}
          label="前移"
          testId={`pe-up-${index}`}
          onTap={index > 0 ? move(-1) : undefined}
        />
        <StripAction
          icon={icons.chevronRight}
          label="后移"
          testId={`pe-down-${index}`}
          onTap={index + 1 < count ? move(1) : undefined}
        />
        <StripAction
          icon={icons.close}
          label="移除"
          testId={`pe-remove-${index}`}
          onTap={count > 1 ? () => editor.remove(image) : undefined}
        />
      </div>
    </li>
  );
}

export const NumberBadge = ({ number }: { number: number }) => <span class={css.number}>{number}</span>;

/**
 * The empty key labels edited pictures that are neither a collage nor a slice. `EditedBadge` looks
 * here only after checking `edited`, so untouched pictures get no label.
 */
const kindNames = { collage: '拼图', slice: '切片', '': '已修' } as const;

/** A label for edited pictures. */
export const EditedBadge = ({ image }: { image: EditorImage }) =>
  image.edited.value ? <span class={css.edited}>{kindNames[image.kind]}</span> : null;

interface StripActionProps {
  readonly icon: IconCommands;
  readonly label: string;
  /**
   * `undefined` when the action isn't possible for this picture; the button keeps its place in the
   * row.
   */
  readonly onTap: (() => void) | undefined;
  readonly testId: string;
}

const StripAction = ({ icon, ...press }: StripActionProps) => (
  <Pressable {...press} class={css.action!}>
    <PathIcon commands={icon} size={16} />
  </Pressable>
);
