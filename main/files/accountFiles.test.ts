import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeEach, describe, expect, it } from 'vitest';
import { type AccountFiles, createAccountFiles } from './accountFiles';

const userData = mkdtempSync(join(tmpdir(), 'tavio-files-'));
afterAll(() => rmSync(userData, { recursive: true }));

let files: AccountFiles;
beforeEach(() => {
  files = createAccountFiles(userData);
  files.switchAccount('ana');
});

describe('a path from a page', () => {
  const cat = join(userData, 'media_files', 'ana', 'cat.png');

  it.each([
    [cat, cat],
    [`file://${cat}`, cat],
    [`${userData}/media_files/./ana/x/../cat.png`, cat],
    // Nothing decodes it: it is a name like any other.
    [`${userData}/media_files/ana/%2e%2e/a`, `${userData}/media_files/ana/%2e%2e/a`],
  ])('counts inside a data folder of the account: %s', (text, path) => {
    expect(files.esDeLosDatos(text)).toBe(path);
  });

  it.each([
    ['', 'empty'],
    [join(userData, 'media_files', 'ana'), 'the folder itself'],
    [join(userData, 'media_files', 'bea', 'cat.png'), 'what belongs to another account'],
    [join(userData, 'media_files', 'ana2', 'cat.png'), 'an account whose id only begins alike'],
    [join(userData, 'media_files_old', 'cat.png'), 'a folder whose name only begins alike'],
    [join(userData, 'actas_descargas', 'acta.pdf'), 'a folder that is not for pages'],
    [`${userData}/media_files/../tavio.db`, 'out of the folder'],
    [`file://${userData}/translated_audio/../../../etc/passwd`, 'far out of the folder'],
    [`${cat}\n`, 'a line break'],
    [`${cat}\0.txt`, 'a zero byte'],
    [`${cat}\u007f`, 'a control character'],
    [`file%3A%2F%2F${cat}`, 'an encoded scheme'],
    [undefined, 'no text'],
    [[cat], 'a list'],
  ])('is refused: %j (%s)', (text, _what) => {
    expect(files.esDeLosDatosOElegida(text)).toBeNull();
  });

  it('also counts when the person picked it, until the account changes', () => {
    files.pick('/home/ana/cat.png');
    expect(files.esDeLosDatosOElegida('file:///home/ana/x/../cat.png')).toBe('/home/ana/cat.png');
    expect(files.esDeLosDatos('/home/ana/cat.png')).toBeNull();
    files.switchAccount('bea');
    expect(files.esDeLosDatosOElegida('/home/ana/cat.png')).toBeNull();
    expect(files.esDeLosDatosOElegida(cat)).toBeNull();
    for (const nobody of [null, '..']) {
      files.switchAccount(nobody);
      expect(files.esDeLosDatosOElegida(cat)).toBeNull();
    }
  });

  it('is forgotten once five hundred others were picked after it', () => {
    for (let number = 0; number < 500; number++) files.pick(`/pictures/${number}`);
    files.pick('/pictures/0');
    expect(files.esDeLosDatosOElegida('/pictures/0')).not.toBeNull();
    files.pick('/pictures/500');
    expect(files.esDeLosDatosOElegida('/pictures/0')).toBeNull();
    expect(files.esDeLosDatosOElegida('/pictures/1')).not.toBeNull();
  });
});

it('gives each account a folder of its own, inside the data folder', () => {
  const folders = [null, 'a-1_B', '../../b', '..'].map((account) => {
    files.switchAccount(account);
    return files.carpetaDeLaCuenta('translated_audio');
  });
  const root = join(userData, 'translated_audio');
  expect(folders).toEqual([root, join(root, 'a-1_B'), join(root, 'b'), root]);
  expect(folders.every(existsSync)).toBe(true);
});

describe('a name from a page', () => {
  it.each([
    [['42', 'Mañana a las 8.pdf'], '42_Ma_ana_a_las_8.pdf'],
    [['../../.bashrc'], '____.bashrc'],
    [['a\\b:c\0.txt'], 'a_b_c_.txt'],
    [['x', '...'], 'x__'],
    [['😀.png'], '__.png'],
    [['1700000000000', ''], '1700000000000_'],
    [[`${'n'.repeat(245)}.jpeg`], `${'n'.repeat(195)}.jpeg`],
    [[`${'n'.repeat(237)}.notextension`], 'n'.repeat(200)],
  ])('%j becomes %s', (parts, name) => {
    const path = files.joinSafeName('/files', ...parts);
    expect(path && basename(path)).toBe(name);
    expect(path).toBe(`/files/${name}`);
  });

  it.each(['', '.', '..', '_', '/'])('%j is refused', (name) => {
    expect(files.joinSafeName('/files', name)).toBeNull();
  });
});
