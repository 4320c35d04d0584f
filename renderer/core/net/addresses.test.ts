import { describe, expect, it } from 'vitest';
import { API_HOST, API_HTTP, API_URL } from '../constants';
import { isTrustedHost, resolveAvatarUrl, resolveFileUrl, resolveMediaUrl } from './addresses';

const ORIGIN = API_HTTP + API_HOST;

it.each([
  [`${ORIGIN}/x?y#z`, true],
  [ORIGIN.toUpperCase(), true],
  [`http://${API_HOST}/x`, false],
  [`${ORIGIN}:8443/x`, false],
  [`${ORIGIN}.example.org/x`, false],
  [`https://example.org/${ORIGIN}`, false],
  [`https://${API_HOST}@example.org/x`, false],
  ['//example.org/x', false],
  ['/users/me', false],
])('trusts %s: %s', (address, isTrusted) => {
  expect(isTrustedHost(address)).toBe(isTrusted);
});

describe('a reference', () => {
  it.each([
    // [reference, file, picture of a person, anything to load]
    ['files/7', `${API_URL}/files/7`, `${ORIGIN}/files/7`, `${API_URL}/files/7`],
    [' /api/files/7 ', `${API_URL}/files/7`, `${ORIGIN}/api/files/7`, `${API_URL}/files/7`],
    ['/apiary/7', `${API_URL}/apiary/7`, `${ORIGIN}/apiary/7`, `${API_URL}/apiary/7`],
    [`${ORIGIN}/a.png`, `${ORIGIN}/a.png`, `${ORIGIN}/a.png`, `${ORIGIN}/a.png`],
    ['https://example.org/a.png', 'https://example.org/a.png', undefined, undefined],
    ['/pictures/null', `${API_URL}/pictures/null`, undefined, `${API_URL}/pictures/null`],
    ['/pictures/', `${API_URL}/pictures/`, undefined, `${API_URL}/pictures/`],
    ['  ', undefined, undefined, undefined],
    [undefined, undefined, undefined, undefined],
    [7, undefined, undefined, undefined],
  ])('%s finds its address', (reference, file, picture, media) => {
    expect(resolveFileUrl(reference)).toBe(file);
    expect(resolveAvatarUrl(reference)).toBe(picture);
    expect(resolveMediaUrl(reference)).toBe(media);
  });

  it('to something else than the web is only loaded from this page itself', () => {
    expect(resolveMediaUrl('blob:http://tavio.localhost/1')).toBe('blob:http://tavio.localhost/1');
    expect(resolveMediaUrl('file:///etc/passwd')).toBeUndefined();
    expect(resolveMediaUrl('data:text/html,x')).toBeUndefined();
  });
});
