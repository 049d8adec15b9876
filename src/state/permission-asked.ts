import type { AppPermission } from '../platform/dependencies.ts';
import type { SecureStorage } from '../platform/secure-storage.ts';

// The system asks for a permission once. Whether it has done so decides between its question and the way
// to the phone's settings.

export const permissionAskedKey = (permission: AppPermission): string => `perm_asked_${permission}_v1`;

export const wasPermissionAsked = async (storage: SecureStorage, permission: AppPermission) =>
  (await storage.read(permissionAskedKey(permission))) === '1';

/** To be called once the system has asked: a note made earlier would pass for a refusal. */
export const markPermissionAsked = (storage: SecureStorage, permission: AppPermission) =>
  storage.write(permissionAskedKey(permission), '1');
