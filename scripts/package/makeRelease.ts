import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  createReadStream,
  mkdirSync,
  mkdtempSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { PLATFORM, releaseFile, signRelease } from '../../shell/updates';
import { layOut, type TavioPackage } from './layOut';

export interface ReleaseOptions extends TavioPackage {
  outFolder: string;
  /** Takes some 15 seconds and saves three quarters of the size. */
  compress: boolean;
  /** PEM. Without one the archive is made, but no installed Tavio will take it as an update. */
  privateKey?: string;
  releaseNotes?: string;
}

/**
 * Makes the archive that people unpack, and the description of it that goes into the feed. Returns the
 * names of these files, in the order in which they must be published.
 */
export async function makeRelease(options: ReleaseOptions): Promise<string[]> {
  const { version, outFolder, compress, privateKey, releaseNotes } = options;
  const file = `tavio-${version}-${PLATFORM}.tar${compress ? '.xz' : ''}`;
  mkdirSync(outFolder, { recursive: true });
  const draft = mkdtempSync(join(outFolder, '.package-'));
  const archive = join(draft, file);
  try {
    await layOut(join(draft, 'Tavio'), options);
    const source = ['--owner=0', '--group=0', '--directory', draft, 'Tavio'];
    const compression = compress ? ['--use-compress-program', 'xz --threads=0'] : [];
    await promisify(execFile)('tar', ['--create', '--file', archive, ...compression, ...source]);
    renameSync(archive, join(outFolder, file));
  } finally {
    rmSync(draft, { recursive: true, force: true });
  }
  if (!privateKey) return [file];

  const release = { version, platform: PLATFORM, file, releaseNotes };
  const content = await measure(join(outFolder, file));
  writeFileSync(
    join(outFolder, releaseFile(PLATFORM)),
    signRelease({ ...release, ...content }, privateKey),
  );
  return [file, releaseFile(PLATFORM)];
}

async function measure(file: string): Promise<{ size: number; sha256: string }> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(file), hash);
  return { size: statSync(file).size, sha256: hash.digest('hex') };
}
