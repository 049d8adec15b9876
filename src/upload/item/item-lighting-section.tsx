/*
 * Offers a button that lets the user pick a diagram and attach it to the picture, as long as the
 * config has the lighting section on.
 */
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import css from './item-place-section.module.css';
import type { ItemViewProps } from './item-view-props.ts';

/** The row that adds a lighting diagram to the picture. */
export function ItemLightingSection({ screen, item }: ItemViewProps) {
  const { actions } = screen;
  const tools = screen.setup.tools.value;
  if (!tools.isSectionOn('lighting')) return null;
  const add = () => void actions.addItemLighting(item, tools);
  // While the picture can't be edited the row stays visible, but its button has no action.
  return (
    <div class={css.row}>
      <PathIcon commands={icons.lightBulb} size={20} />
      <span class={css.label}>灯位图</span>
      <TextLinkButton
        label="添加灯位图"
        testId="upload-add-lighting"
        onTap={actions.isItemEditable(item) ? add : undefined}
      />
    </div>
  );
}
