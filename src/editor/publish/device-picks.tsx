/*
 * Shows the picked photos as small pills: a tap on a photo's pill removes it, and the last pill
 * asks for more. The keys come from the source and not from the index, so the remaining pills keep
 * their identity after a removal.
 */
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { icons } from '../../ui/look/icons.tsx';
import type { PublishAssistantState } from './publish-assistant-state.ts';

/** The photos of this phone that were picked. */
export function DevicePicks({ state }: { state: PublishAssistantState }) {
  return (
    <ChipWrap>
      {state.devicePicks.value.map((pick, index) => (
        <ActionPillButton
          key={pick.source.key}
          label={pick.source.label}
          icon={icons.close}
          compact
          testId={`pc-device-${index}`}
          onTap={() => state.removeDeviceImage(pick)}
        />
      ))}
      <ActionPillButton
        label="添加照片"
        icon={icons.add}
        compact
        testId="pc-device-add"
        onTap={() => void state.addDeviceImages()}
      />
    </ChipWrap>
  );
}
