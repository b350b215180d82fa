/*
 * Derives 32 bytes from a password with scrypt and a random salt kept beside them, so that a check
 * can derive them again.
 */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const derive = promisify(scrypt) as (password: string, salt: Buffer, length: number) => Promise<Buffer>;

/** "salt:key", both in base 64. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')}:${(await derive(password, salt, 32)).toString('base64')}`;
}

/**
 * Text without a 32-byte key is refused first, since timingSafeEqual throws on different lengths.
 */
export async function isPassword(password: string, stored: string): Promise<boolean> {
  const [salt, key] = stored.split(':').map((part) => Buffer.from(part, 'base64'));
  if (!salt || key?.length !== 32) return false;
  return timingSafeEqual(await derive(password, salt, 32), key);
}
