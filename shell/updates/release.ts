import { createPublicKey, sign, verify } from 'node:crypto';
import type { ReleaseInfo } from '../../bridge';
import { UpdateFailure } from './updateFailure';

/** One version for one kind of computer. */
export interface Release extends ReleaseInfo {
  platform: string;
  /** Name of the archive, which lies beside this description. */
  file: string;
  size: number;
  /** In hex, of the whole archive. */
  sha256: string;
  releaseNotes?: string;
}

/** Such as "linux-x64". */
export const PLATFORM = `${process.platform}-${process.arch}`;

/** The feed keeps a file for each platform, which describes its newest release. */
export const releaseFile = (platform: string) => `${platform}.json`;

/**
 * The file that goes into the feed. The signature covers every field, so that neither an older archive
 * nor one for another platform can be offered as the newest.
 */
export function signRelease(release: Release, privateKey: string): string {
  const signature = sign(null, signedBytes(release), privateKey).toString('base64');
  return `${JSON.stringify({ release, signature }, null, 2)}\n`;
}

/** Fails for everything that the owner of the key has not signed for this kind of computer. */
export function readRelease(text: string, publicKey: string): Release {
  if (!publicKey) throw new Error('This build takes no updates: it has no key to check them with');
  const { release, signature } = parse(text);
  const key = createPublicKey({
    key: Buffer.from(publicKey, 'base64'),
    format: 'der',
    type: 'spki',
  });
  if (!verify(null, signedBytes(release), key, Buffer.from(String(signature), 'base64'))) {
    throw new UpdateFailure('damaged', 'The update has no valid signature');
  }
  const signed = release as Release;
  if (signed.platform !== PLATFORM) {
    throw new UpdateFailure('unusable', 'The update is for another kind of computer');
  }
  return signed;
}

export function isNewer(version: string, than: string): boolean {
  return version.localeCompare(than, 'en', { numeric: true }) > 0;
}

/** Reading a description keeps the order of its fields, so that its text comes out the same again. */
function signedBytes(release: unknown): Buffer {
  return Buffer.from(JSON.stringify(release) ?? '');
}

function parse(text: string): { release?: unknown; signature?: unknown } {
  try {
    return JSON.parse(text) ?? {};
  } catch (cause) {
    const reason = 'The update service sent something that is no release';
    throw new UpdateFailure('damaged', reason, { cause });
  }
}
