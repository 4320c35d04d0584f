import { statSync } from 'node:fs';

/** Whether a picture file is there and holds something. */
export function isPicture(path: string): boolean {
  const file = statSync(path, { throwIfNoEntry: false });
  return file?.isFile() === true && file.size > 0;
}
