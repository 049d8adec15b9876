import { showSnackMessage } from '../ui/layers/messages.tsx';

const readingMs = 8000;

/** To somebody who has left the screen whose change has failed: he would take it for made. */
export const tellUnsaved = (text = '刚才的修改可能没有保存，请核对。'): void =>
  showSnackMessage(text, { ms: readingMs });
