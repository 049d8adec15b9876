// What the shell loads once the phone has time for it.
export { uploadQueueOf } from './queue/upload-queue-of.ts';
export { uploadSettingsOf } from './upload-settings-cache.ts';
