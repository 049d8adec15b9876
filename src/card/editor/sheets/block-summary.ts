import { textOrEmpty } from '../../../values/json.ts';
import type { EditorCardBlock } from '../editor-data.ts';

const tellingKeys = ['label', 'title', 'text', 'caption', 'url'];

/** What tells a block from others of its kind, on one line. */
export function blockSummaryLine({ config }: EditorCardBlock): string {
  const text = tellingKeys.map((key) => textOrEmpty(config[key])).find((one) => one.trim() !== '');
  return (text ?? '').replaceAll(/\r\n|\r|\n/g, ' ');
}
