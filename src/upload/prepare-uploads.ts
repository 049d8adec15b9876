// The shell loads this after the start, when the phone is idle.
export { uploadQueueOf } from './queue/upload-queue-of.ts';
export { uploadSettingsOf } from './upload-settings-cache.ts';
