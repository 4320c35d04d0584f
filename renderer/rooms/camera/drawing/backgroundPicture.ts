import { readUrl } from '../../../core/helpers';
import { urlTemplate } from '../../../core/log';

/** Takes only the page's own pictures: others would tell their server who shows them, and when. */
export async function loadBackground(path: string): Promise<ImageBitmap> {
  if (!theSameOrigin(path, document.baseURI)) {
    throw new Error(`a background that is not ours was refused: ${urlTemplate(path)}`);
  }
  const answer = await fetch(path);
  if (!answer.ok) throw new Error(`the background did not load: ${urlTemplate(path)}`);
  return createImageBitmap(await answer.blob());
}

/** False also for what is no address. */
function theSameOrigin(address: string, base: string): boolean {
  const url = readUrl(address, base);
  return url !== undefined && url.origin === readUrl(base)?.origin;
}
