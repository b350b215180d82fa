import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/**
 * What stands for a chat password wherever it is kept or sent: SHA-256 of password and uid, in hexadecimal.
 * The service compares the same text. The browser's own hash is missing on plain HTTP and never synchronous.
 */
export function chatPwdDigest(password: string, uid: string): string {
  return bytesToHex(sha256(utf8ToBytes(password + uid)));
}
