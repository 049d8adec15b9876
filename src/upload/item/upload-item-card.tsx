import type { UploadQueueItem } from '../queue/upload-item.ts';
import type { BatchUploadState } from '../screen/batch-upload-state.ts';

interface UploadItemCardProps {
  readonly screen: BatchUploadState;
  readonly item: UploadQueueItem;
}

/** The picture that is selected: what becomes of it, and what the user may still change. */
export function UploadItemCard({ item }: UploadItemCardProps) {
  return <div data-testid={`upload-item-${item.id}`}>{item.now.errorMessage}</div>;
}
