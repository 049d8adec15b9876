/** Texts under keys, enciphered at rest. Every operation may fail. */
export interface SecureStorage {
  read(key: string): Promise<string | undefined>;
  write(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
  /** The keys that start with the prefix. */
  keys(prefix: string): Promise<string[]>;
}
