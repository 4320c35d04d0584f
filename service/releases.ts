import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { bytes, type Router, refuse } from './http';

/** No way out of the folder, and nothing that is still being written. */
const FILE_NAME = /^\w[\w.-]*$/;

/** The files that installed applications update themselves from, as they lie in the folder. */
export function addReleaseFeed(router: Router, folder: string): void {
  router.open('GET', '/releases/:file', async ({ params: { file = '' } }) => {
    if (!FILE_NAME.test(file)) return refuse(404, 'NOT_FOUND');
    const content = await readFile(join(folder, file)).catch(() => null);
    return content ? bytes(content, 'application/octet-stream') : refuse(404, 'NOT_FOUND');
  });
}
