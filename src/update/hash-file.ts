import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';

/** A slow phone hashes that much within a frame or two. */
const pieceSize = 256 * 1024;

/** The file's SHA-256, piece by piece: the page stays free for the user, and the memory too. */
export async function hashFile(file: Blob, signal: AbortSignal): Promise<string> {
  const hash = sha256.create();
  for (let start = 0; start < file.size; start += pieceSize) {
    signal.throwIfAborted();
    hash.update(new Uint8Array(await file.slice(start, start + pieceSize).arrayBuffer()));
  }
  return bytesToHex(hash.digest());
}
