import type { ApiError } from '../../net/api-error.ts';
import { recoveryAction } from '../../net/recovery-action.ts';

interface UploadFailure {
  /** For failures that the app itself finds; others show the service's message. */
  readonly text?: (detail: string) => string;
  /** No retry would help. A photo that was just added leaves the batch; any other can only be removed. */
  readonly isFinal?: (item: { draftId: string | undefined; restageOnRetry: boolean }) => boolean;
  /** The service has lost the draft, or a part of it: the file has to be uploaded again. */
  readonly isDraftLost?: boolean;
  /** Another phone of the account may have published or removed the draft. */
  readonly isDraftGone?: boolean;
}

/** The service refuses such a file. If the picture has a draft already, it means the lighting diagram. */
const badFile: UploadFailure = { isFinal: ({ draftId }) => !draftId };
const lostDraft: UploadFailure = { isDraftLost: true };

/**
 * What an error code means for the picture. Any other one shows the service's message, and allows a retry.
 */
const failures: Readonly<Record<string, UploadFailure>> = {
  unsupported_type: { ...badFile, text: (ending) => `不支持这种图片格式（.${ending}）。` },
  // The message comes from the upload config, which names the limit.
  too_large: badFile,
  file_type_unsupported: badFile,
  file_too_large: badFile,
  file_damaged: badFile,
  file_empty: badFile,
  file_unreadable: {
    text: () => '这张图读取失败，请重新选择。',
    isFinal: ({ restageOnRetry }) => !restageOnRetry,
  },
  draft_not_persisted: { text: () => '图片暂存失败，请重试。' },
  processing_failed: { text: (code) => `这张图处理失败${code && `（${code}）`}，请重新上传。` },
  upload_published: { text: () => '这张图已经在发布，不能再修改。' },
  upload_draft_not_found: {
    text: () => '这张图可能已在其他设备上发布或移出。',
    isDraftLost: true,
    isDraftGone: true,
  },
  upload_draft_file_missing: lostDraft,
  upload_draft_corrupt: lostDraft,
};

export const failureOf = (code: string): UploadFailure => failures[code] ?? {};

export const failureText = (code: string, detail = ''): string => failureOf(code).text?.(detail) ?? '';

/** The `errorCode` of items whose refusal asks something of the account first, such as a phone number. */
export const gateCode = 'gate';

export const isGate = (error: ApiError): boolean =>
  !['notice', 'update'].includes(recoveryAction(error).kind);
