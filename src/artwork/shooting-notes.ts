import { asJsonMap, isJsonObject, type JsonObject, textOrEmpty } from '../values/json.ts';

/** The camera settings of a work. */
export interface ShootingParams {
  /** Never empty. */
  readonly lines: readonly string[];
  readonly firstLineIsHeading: boolean;
}

/** How to bring somebody into the pose of a work. */
export interface PoseGuidance {
  readonly summary: string;
  readonly steps: readonly string[];
  readonly guidanceStart: string;
  readonly photographerNote: string;
  readonly warning: string;
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const trimmed = (value: unknown): string => textOrEmpty(value).trim();
const filled = (texts: readonly string[]): string[] => texts.filter((text) => text !== '');

export function parseShootingParams(value: unknown): ShootingParams | undefined {
  const { lines: list, camera, lens } = asJsonMap(value);
  const lines = filled(listOf(list).map((line) => (typeof line === 'string' ? line.trim() : '')));
  if (lines.length === 0) return undefined;
  const namesGear = textOrEmpty(camera) !== '' || textOrEmpty(lens) !== '';
  return { lines, firstLineIsHeading: namesGear && lines.length > 1 };
}

/** Removes the step's number, as the page numbers the list itself. "1.5 米" is a distance, not a number. */
export const withoutOwnNumber = (step: string): string =>
  step.replace(/^\s*[0-9]+\s*(?:、|[.．](?![0-9]))\s*/, '');

function stepText(step: unknown): string {
  const text = isJsonObject(step) ? textOrEmpty(step.text) || textOrEmpty(step.title) : textOrEmpty(step);
  return withoutOwnNumber(text).trim();
}

/** `undefined` for a work that has only a note or a warning. */
export function parsePoseGuidance(work: JsonObject): PoseGuidance | undefined {
  const { pose, pose_guidance_lines: plainLines } = work;
  if (!isJsonObject(pose)) return undefined;
  const steps = [pose.guidance_steps, pose.guidance, pose.steps, pose.tips]
    .map((list) => filled(listOf(list).map(stepText)))
    .find((texts) => texts.length > 0);
  const guidance = {
    summary: trimmed(pose.pose_summary ?? pose.summary),
    steps: steps ?? filled(listOf(plainLines).map(trimmed)),
    guidanceStart: trimmed(pose.guidance_start),
    photographerNote: trimmed(pose.photographer_note),
    warning: trimmed(pose.warning),
  };
  return guidance.summary || guidance.steps.length > 0 || guidance.guidanceStart ? guidance : undefined;
}
