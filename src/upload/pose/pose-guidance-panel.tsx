/*
 * Shows a pose description, which arrives as loose JSON, below the picture it is about. Each text
 * is read by its key and its element is left out when there is none, so an incomplete reply gives
 * a shorter panel.
 */
import { withoutOwnNumber } from '../../artwork/shooting-notes.ts';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { isJsonObject, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { useBlobAddress } from '../pictures/use-blob-address.ts';
import css from './pose.module.css';

interface PoseGuidanceProps {
  readonly pose: JsonObject;
  readonly picture: Blob | undefined;
  /** How far the user has turned the picture, in degrees. */
  readonly rotation: number;
}

/** The AI's description of the pose in a picture. */
export function PoseGuidancePanel({ pose, picture, rotation }: PoseGuidanceProps) {
  // The address is set in a layout effect, so it is `undefined` in the first render and the
  // picture is left out until then.
  const address = useBlobAddress(picture);
  const text = (key: string) => textOrEmpty(pose[key]);
  // A turn by 90 or 270 degrees swaps the sides and needs the sideways frame. This holds for
  // negative turns too: -90 % 180 is -90, not 0.
  return (
    <div class={css.panel} data-testid="upload-pose-panel">
      {address && (
        <div class={rotation % 180 === 0 ? css.upright : css.sideways}>
          <img class={css.photo} src={address} alt="" style={{ rotate: `${rotation}deg` }} />
        </div>
      )}
      <span class={css.badge}>AI 生成</span>
      {text('pose_summary') && <p class={css.summary}>{text('pose_summary')}</p>}
      {text('guidance_start') && <p>{text('guidance_start')}</p>}
      {stepsOf(pose).map((step, index) => (
        <p key={index} class={css.step}>
          {index + 1}. {step}
        </p>
      ))}
      {text('photographer_note') && <p class={css.note}>摄影提示：{text('photographer_note')}</p>}
      {text('warning') && <NoticeBanner message={text('warning')} />}
    </div>
  );
}

/**
 * A step may be a plain text or an object with `text`. The panel counts from 1 itself, so a number
 * that the AI wrote, as in "1. 回头", would appear twice. Anything but an array gives no steps.
 */
const stepsOf = ({ guidance_steps: steps }: JsonObject): string[] =>
  Array.isArray(steps)
    ? steps.map((step) => withoutOwnNumber(textOrEmpty(isJsonObject(step) ? step.text : step)))
    : [];
