import { copyFileSync, cpSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type builtSettings from '../../settings.json';
import { versionFolder } from '../../shell/updates';
import { buildPrograms } from '../build';
import { launcher } from './launcher';
import { licences } from './licences';

const root = fileURLToPath(new URL('../..', import.meta.url));

export interface TavioPackage {
  version: string;
  settings: typeof builtSettings;
  /** Folder of the built page. */
  pages: string;
}

/** The packages that the bundled programs load at run time, and what each needs of its own folder. */
const MODULES = {
  'better-sqlite3-multiple-ciphers': ['lib', 'build/Release/better_sqlite3.node', 'LICENSE'],
  bindings: ['bindings.js', 'LICENSE.md'],
  'file-uri-to-path': ['index.js', 'LICENSE'],
  x11: ['lib', 'LICENSE'],
};

/** Only for the tests of its own package. */
const X_TEST_SERVER = join('x11', 'lib', 'xserver');

/** Writes the application into a new folder, from which it runs and which it can update. */
export async function layOut(folder: string, tavio: TavioPackage): Promise<void> {
  const { version, settings, pages } = tavio;
  const inside = join(folder, versionFolder(version));
  mkdirSync(inside, { recursive: true });
  const manifest = { name: 'tavio', version, type: 'module' };
  const programs = buildPrograms({
    outFolder: join(inside, 'build'),
    packaged: { 'settings.json': settings, 'package.json': manifest },
  });

  for (const [name, files] of Object.entries(MODULES)) {
    for (const file of ['package.json', ...files]) {
      const path = join('node_modules', name, file);
      const filter = (source: string) => !source.endsWith(X_TEST_SERVER);
      cpSync(join(root, path), join(inside, path), { recursive: true, filter });
    }
  }
  cpSync(pages, join(inside, 'dist'), { recursive: true });
  for (const file of ['icon.png', 'tavio.desktop']) {
    cpSync(join(root, 'resources', file), join(inside, 'resources', file));
  }
  writeFileSync(join(inside, 'package.json'), JSON.stringify(manifest));
  copyFileSync(process.execPath, join(inside, 'node'));
  writeFileSync(join(inside, 'tavio'), launcher, { mode: 0o755 });
  writeFileSync(join(inside, 'LICENCES.txt'), licences());
  copyFileSync(join(root, 'resources', 'README.txt'), join(folder, 'README.txt'));
  symlinkSync(join(versionFolder(version), 'tavio'), join(folder, 'tavio'));
  await programs;
}
