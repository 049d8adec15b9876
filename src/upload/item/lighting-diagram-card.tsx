/*
 * Shows a picture's lighting diagram with a button to remove it. Mounting the card asks the queue
 * to load the diagram; the loaded picture then arrives through the item's signal and takes the
 * place of the icon. Removal goes through the screen's actions and is offered only while the item
 * is editable.
 */
import { useComputed } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import type { ItemViewProps } from './item-view-props.ts';
import css from './lighting-diagram-card.module.css';

/** The lighting diagram beside its picture. An icon stands there until the diagram is loaded. */
export function LightingDiagramCard({ screen, item }: ItemViewProps) {
  const { actions, queue } = screen;
  const diagram = useComputed(() => item.now.lighting?.picture).value;
  // Runs again when the card gets another item or queue. The arrow function passes on what the
  // call returns, which Preact would use as the effect's clean-up if it is a function.
  useEffect(() => queue.lighting.loadItemLighting(item), [item, queue]);
  return (
    <figure class={css.card} data-testid="upload-lighting-card">
      <div class={css.diagram}>
        {diagram ? (
          <LocalPicture picture={diagram} contain />
        ) : (
          <PathIcon commands={icons.lightBulb} size={28} colour="rgb(255 255 255 / 70%)" />
        )}
        <span class={css.corner}>
          <Pressable
            class={css.remove!}
            label="移除灯位图"
            testId="upload-lighting-remove"
            onTap={actions.isItemEditable(item) ? () => void actions.removeLighting(item) : undefined}
          >
            <PathIcon commands={icons.close} size={16} />
          </Pressable>
        </span>
      </div>
      <figcaption class={css.caption}>灯位图</figcaption>
    </figure>
  );
}
