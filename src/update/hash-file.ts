import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';

/** Between two pieces a download can be stopped. */
const pieceSize = 256 * 1024;

/** The file's SHA-256, piece by piece: a whole package would fill the memory. */
export async function hashFile(file: Blob, signal: AbortSignal): Promise<string> {
  const hash = sha256.create();
  for (let start = 0; start < file.size; start += pieceSize) {
    signal.throwIfAborted();
    hash.update(new Uint8Array(await file.slice(start, start + pieceSize).arrayBuffer()));
  }
  return bytesToHex(hash.digest());
}
