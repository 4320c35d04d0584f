/** Opens a page in the browser. What a message names may be anything, and then nothing opens. */
export function openWebAddress(address: unknown): void {
  if (typeof address !== 'string' || !URL.canParse(address)) return;
  const { protocol, href } = new URL(address);
  if (protocol !== 'https:' && protocol !== 'http:') return;
  window.open(href, '_blank', 'noopener,noreferrer');
}
