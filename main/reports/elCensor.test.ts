import { describe, expect, it } from 'vitest';
import { elCensor } from './elCensor';

const SIGNED = 'eyJhbGciOi.eyJzdWIi.c2lnbmF0';
const TAG = /\[oculto:[0-9a-f]{4}\]/g;

describe('elCensor', () => {
  it.each([
    ['access_token=Xabc; x=1', 'access_token=#; x=1'],
    ['mytoken: Xabc', 'mytoken: #'],
    ['CONTRASENA = Xabc', 'CONTRASENA = #'],
    ['{"code_verifier":"Xabc","n":1}', '{"code_verifier":"#","n":1}'],
    [String.raw`["{\"apiKey\":\"Xabc\",\"n\":1}"]`, String.raw`["{\"apiKey\":\"#\",\"n\":1}"]`],
    ["{ clave: 'Xabc' }", "{ clave: '#' }"],
    ['Authorization: Bearer Xabc', 'Authorization: Bearer #'],
    ['"authorization":"Basic Xabc"', '"authorization":"Basic #"'],
    ['GET /j?token=Xabc&lang=es', 'GET /j?token=#&lang=es'],
  ])('hides only the value in %s', (text, censored) => {
    expect(elCensor(text)).toBe(censored.replace('#', '[oculto:79e5]'));
  });

  it.each([
    ['password=S3cr3t!pass', 'cr3t', 'pass'],
    ['password=p@ss+w0rd/==', 'p@ss', 'w0rd'],
    ['{"passphrase":"correct horse \\" battery"}', 'horse', 'battery'],
    ['"password":"cut off here', 'cut', 'here'],
    [`user ${SIGNED} left`, 'eyJ', 'c2lnbmF0'],
    [`x${SIGNED}`, 'eyJ', 'c2lnbmF0'],
  ])('leaves no piece of the secret in %s', (text, ...pieces) => {
    const censored = elCensor(text);
    expect(censored.match(TAG)).toHaveLength(1);
    for (const piece of pieces) expect(censored.replace('password', '')).not.toContain(piece);
  });

  it('gives a token the same tag wherever it stands', () => {
    const places = [SIGNED, `?t=${SIGNED}`, `token=${SIGNED}`, `"jwt":"${SIGNED}"`];
    const tags = places.flatMap((text) => elCensor(text).match(TAG));
    expect(new Set(tags).size).toBe(1);
    expect(tags).toHaveLength(places.length);
  });

  it('hides an opaque parameter of an address from eight characters on', () => {
    expect(elCensor('https://host/j?t=1234567')).toBe('https://host/j?t=1234567');
    expect(elCensor('https://host/j?a=1&pass=12345678#x')).toMatch(
      /^https:\/\/host\/j\?a=1&pass=\[oculto:[0-9a-f]{4}\]$/,
    );
  });

  it.each([
    'token=null',
    'access_token=abc; x=1',
    '{"token":"abc","n":1234}',
    '"password": True',
    'clave: undefined',
    'error_code=12345',
    'Unexpected token < in JSON',
    'https://host/j?page=12345678',
    '',
  ])('leaves "%s" as it is', (text) => {
    expect(elCensor(text)).toBe(text);
  });
});
