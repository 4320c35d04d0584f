import { readUrl } from '../../core/helpers';

/** Opens a page in the browser. What a message names may be anything, and then nothing opens. */
export function openWebAddress(address: unknown): void {
  const url = typeof address === 'string' ? readUrl(address) : undefined;
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:') return;
  window.open(url.href, '_blank', 'noopener,noreferrer');
}
