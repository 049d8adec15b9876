/**
 * Texts under keys, stored encrypted. Every operation may fail; operations take effect in the order
 * in which they were called.
 */
export interface SecureStorage {
  read(key: string): Promise<string | undefined>;
  write(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
  /** The keys that start with the prefix. */
  keys(prefix: string): Promise<string[]>;
  /** Runs the action while no other window of the app runs one of the same name. */
  exclusive<T>(name: string, action: () => Promise<T>): Promise<T>;
}
