import { closeSync, fsyncSync, openSync, renameSync, rmSync } from 'node:fs';

/**
 * The file appears whole or not at all, whenever the process or the computer stops: it is written
 * beside its place and moved there once it is on the disk.
 */
export function replaceFile(path: string, write: (temporaryPath: string) => void): void {
  const temporaryPath = unfinishedPath(path);
  try {
    rmSync(temporaryPath, { force: true });
    write(temporaryPath);
    const file = openSync(temporaryPath, 'r+');
    try {
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(temporaryPath, path);
  } catch (error) {
    rmSync(temporaryPath, { force: true });
    throw error;
  }
}

/** Where a replacement lies until it is whole; it stays there when the process ends meanwhile. */
export function unfinishedPath(path: string): string {
  return `${path}.a-medias`;
}
