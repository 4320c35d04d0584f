/**
 * The shape of an address, for logs and reports: no ids and no values, only which door was knocked
 * at. "https://host/users/42/avatar?size=64" becomes "https://host/users/:x/:x?size".
 */
export function urlTemplate(address: string): string {
  // A query may follow the host at once, as in "tavio://join?t=...": it is no part of the host.
  const origin = /^[a-z][a-z0-9+.-]*:\/\/[^/?]+/i.exec(address)?.[0] ?? '';
  const [path = '', query = ''] = address.slice(origin.length).split('?');
  const [first = '', ...further] = path.split('/').filter((segment) => segment !== '');
  const shape = `${origin}/${first}${'/:x'.repeat(further.length)}`;
  const names = query
    .split('&')
    .map((parameter) => parameter.replace(/=.*/s, ''))
    .filter((name) => name !== '');
  return names.length > 0 ? `${shape}?${names.join('&')}` : shape;
}
