import type { UploadApi } from '../upload-api.ts';
import type { Batch } from './batch.ts';
import type { UploadJournal } from './upload-journal.ts';
import type { UploadMessages } from './upload-messages.ts';
import type { UploadSession } from './upload-session.ts';

/** What every part of the queue works with, as long as one account uploads from this window. */
export interface UploadContext {
  readonly api: UploadApi;
  readonly batch: Batch;
  readonly messages: UploadMessages;
  readonly session: UploadSession;
  readonly journal: UploadJournal;
}
