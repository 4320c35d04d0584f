import { cpSync, mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, type Plugin } from 'vite';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** What the main window of this build has on it, for tests that do what no person can do as fast. */
export interface Stores {
  conversations: typeof import('../../renderer/conversations');
  session: typeof import('../../renderer/core/session');
  sockets: typeof import('../../renderer/core/sockets');
}

const putStoresOnWindow: Plugin = {
  name: 'put-stores-on-window',
  enforce: 'pre',
  transform(code, id) {
    if (!id.endsWith('/renderer/app/main.tsx')) return;
    return `${code}
      import * as conversations from '../conversations';
      import * as session from '../core/session';
      import * as sockets from '../core/sockets';
      window.stores = { conversations, session, sockets };`;
  },
};

/** The programs as they are, beside pages of their own. They lie where they find their packages. */
export async function buildWithStores() {
  const local = join(root, '.local');
  mkdirSync(local, { recursive: true });
  const folder = mkdtempSync(join(local, 'with-stores-'));
  cpSync(join(root, 'build'), join(folder, 'build'), { recursive: true });
  symlinkSync(join(root, 'resources'), join(folder, 'resources'));
  symlinkSync(local, join(folder, '.local'));
  await build({
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'error',
    plugins: [putStoresOnWindow],
    build: { outDir: join(folder, 'dist'), minify: false },
  });
  return {
    program: join(folder, 'build', 'main.js'),
    remove: () => rmSync(folder, { recursive: true, force: true }),
  };
}
