import type { Work } from '../../../artwork/work.ts';
import type { JsonObject } from '../../../values/json.ts';
import type { EditorSession } from '../../session/editor-session.ts';
import type { CaptionSettings } from './caption-settings.ts';
import type { FocusLevels } from './focus-levels.ts';

/** The pictures that a text is for. */
export interface PostPictures {
  readonly works: readonly Work[];
  /** Photos from this phone: the service is told only how many there are. */
  readonly deviceKeys: readonly string[];
  /** How many pictures are published. The editor may have made more or fewer than were chosen. */
  readonly publishCount: number;
  /** `undefined` when the pictures were not opened in the editor. */
  readonly edit?: EditorSession['editSummary'];
}

export interface CaptionRequest {
  readonly isAi: boolean;
  readonly body: JsonObject;
}

interface FocusRequest {
  readonly levels: FocusLevels;
  readonly preset: string;
}

/** The request for a text with the present settings. `focus` is only for the AI. */
export function captionRequest(
  { choices, note, credits }: CaptionSettings,
  { works, deviceKeys, publishCount, edit }: PostPictures,
  isAi: boolean,
  focus?: FocusRequest,
): CaptionRequest {
  const { kind, platform, titleStyle, bodyStyle } = choices.peek();
  const names = Object.entries(credits).map(([role, name]) => [role, name.peek().trim()]);
  const body = {
    kind,
    image_ids: works.map(({ imageId }) => imageId),
    platform,
    style: bodyStyle,
    title_style: kind === 'video' ? bodyStyle : titleStyle,
    body_style: bodyStyle,
    note: note.peek().trim(),
    credits: Object.fromEntries(names),
    ...(deviceKeys.length > 0 && { device_count: deviceKeys.length }),
    ...(kind === 'caption' && { publish_count: publishCount }),
    ...(edit && { edit }),
    ...(isAi && focus && { focus: focus.levels }),
    ...(isAi && focus?.preset && { focus_preset: focus.preset }),
    lang: 'zh',
  };
  return { isAi, body };
}
