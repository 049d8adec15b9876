/*
 * Puts restrictions, appeals and reports from the service into single lines of text for the user.
 */
import { type JsonObject, textOrEmpty } from '../../values/json.ts';

// Times are shown as the service sends them.

export const restrictionText = ({ label, expires_at: until }: JsonObject): string =>
  `${textOrEmpty(label)}${until === undefined || until === null ? '（长期）' : `（至 ${textOrEmpty(until)} UTC）`}`;

function appealOutcome({ status, result, note, reply_by: replyBy }: JsonObject): string {
  if (status !== 'done') return `处理中，${textOrEmpty(replyBy)} 前答复`;
  // The colon belongs to the note: without a note, the line ends with the result.
  return textOrEmpty(result) + (textOrEmpty(note) && `：${textOrEmpty(note)}`);
}

export function appealText(appeal: JsonObject): string {
  const [id, kind, created] = [appeal.id, appeal.kind_label, appeal.created_at].map(textOrEmpty);
  // Only a takedown names its target. The space is part of that piece, so other kinds leave no
  // gap.
  const picture = appeal.kind === 'takedown' ? ` ${textOrEmpty(appeal.target_id)}` : '';
  return `#${id} ${kind}${picture} · ${created}（UTC）· ${appealOutcome(appeal)}`;
}

export function reportText(report: JsonObject): string {
  const [id, target, reason, created] = [
    report.id,
    report.target_label,
    report.reason_label,
    report.created_at,
  ].map(textOrEmpty);
  const outcome = report.status === 'done' ? textOrEmpty(report.result) : '处理中';
  return `#${id} ${target} · ${reason} · ${created}（UTC）· ${outcome}`;
}
