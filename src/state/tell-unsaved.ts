import { showSnackMessage } from '../ui/layers/messages.tsx';

const readingMs = 8000;

/** For a change that failed after the user left its screen: they would believe that it was saved. */
export const tellUnsaved = (text = '刚才的修改可能没有保存，请核对。'): void =>
  showSnackMessage(text, { ms: readingMs });
