import type { UploadQueueItem } from '../queue/upload-item.ts';
import type { BatchUploadState } from '../screen/batch-upload-state.ts';

/** What each part of a picture's card is given. */
export interface ItemViewProps {
  readonly screen: BatchUploadState;
  readonly item: UploadQueueItem;
}
