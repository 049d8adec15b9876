declare module 'fs-native-extensions' {
  /** Locks the open file for this process alone, until it is closed; false when another one has it. */
  export function tryLock(file: number): boolean;
}
