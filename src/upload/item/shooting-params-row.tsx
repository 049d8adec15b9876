/*
 * Draws the switch for publishing the camera settings, with an info button that opens and closes
 * an explanation below it. The label and the explanation come from the batch rules. The switch
 * writes to the item through the queue, while the open state of the explanation belongs to the
 * screen's actions and not to a single picture.
 */
import { TopIconButton } from '../../ui/inputs/buttons.tsx';
import { ToggleSwitch } from '../../ui/inputs/switches.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons } from '../../ui/look/icons.tsx';
import type { ItemViewProps } from './item-view-props.ts';
import css from './shooting-params-row.module.css';

/** The switch that shows the camera settings to others. */
export function ShootingParamsRow({ screen, item }: ItemViewProps) {
  const { actions, queue } = screen;
  const { shootingParamsPublicHint, shootingParamsPublicLabel } = queue.batch.rules.value;
  // As this state lives outside the component, it isn't lost merely because the row is unmounted
  // along with its card.
  const isHintOpen = actions.isHintOpen.value;
  return (
    <div>
      <div class={css.row}>
        <span class={css.label}>{shootingParamsPublicLabel}</span>
        <span class={isHintOpen ? undefined : css.quiet}>
          <TopIconButton
            icon={icons.info}
            label="说明"
            testId="upload-shooting-public-info"
            onTap={() => actions.toggleHint()}
          />
        </span>
        <span class={css.switch}>
          <ToggleSwitch
            value={item.now.shootingParamsPublic}
            label={shootingParamsPublicLabel}
            testId="upload-shooting-public"
            onChange={(isPublic) => queue.editItem(item, { shootingParamsPublic: isPublic })}
          />
        </span>
      </div>
      {isHintOpen && <NoticeBanner message={shootingParamsPublicHint} testId="upload-shooting-public-hint" />}
    </div>
  );
}
