/*
 * Shows the photos picked on this phone as tiles, each with a button to remove it, and a last tile
 * for adding more. The picks belong to the `PictureChoice`: taps call its methods, and the changed
 * signal draws the list again.
 */
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { LocalPicture } from '../../../ui/pictures/local-picture.tsx';
import css from './device-picks.module.css';
import type { DevicePick, PictureChoice } from './picture-choice.ts';

/** The photos that were picked from this phone. */
export function DevicePicks({ choice }: { choice: PictureChoice }) {
  // Tiles are keyed by the photo's own key, so removing one leaves the others in place. The test
  // ids count positions and do shift: after the first is removed, the second becomes
  // `pc-device-0`.
  return (
    <>
      <p class={css.notice}>
        设备里的图不会上传，也没有 Tag；文案只按你填的“补充一句”和所选作品的 Tag 生成。
      </p>
      <ul class={css.tiles}>
        {choice.devicePicks.value.map((pick, index) => (
          <li key={pick.source.key} class={css.tile} data-testid={`pc-device-${index}`}>
            <Thumb pick={pick} />
            <Pressable
              class={css.remove!}
              label={`移除 ${pick.source.label}`}
              testId={`pc-device-remove-${index}`}
              onTap={() => choice.removeDeviceImage(pick)}
            >
              <PathIcon commands={icons.close} size={14} strokeWidth={3} />
            </Pressable>
          </li>
        ))}
        <li class={css.tile}>
          <Pressable
            class={css.add!}
            label="添加照片"
            testId="pc-device-add"
            onTap={() => void choice.addDeviceImages()}
          >
            <PathIcon commands={icons.add} size={28} />
          </Pressable>
        </li>
      </ul>
    </>
  );
}

/** Shows a small copy: decoding the photo itself would take too much time and memory. */
function Thumb({ pick: { thumb, source } }: { pick: DevicePick }) {
  // Until there is a small copy the tile stays empty, but the photo can already be removed. The
  // signal is read here, so its arrival redraws this thumb and not the whole list.
  if (!thumb.value) return null;
  return <LocalPicture picture={thumb.value} fallback={<span class={css.unreadable}>{source.label}</span>} />;
}
