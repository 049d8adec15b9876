import type { UploadQueueItem } from '../queue/upload-item.ts';
import type { BatchUploadState } from '../screen/batch-upload-state.ts';

/** The props of each part of a picture's card. */
export interface ItemViewProps {
  readonly screen: BatchUploadState;
  readonly item: UploadQueueItem;
}
