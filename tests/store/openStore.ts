/*
 * Joins the renderer's store code to the main process's own database code inside one test, with a
 * fake shell in between and a temporary folder as disk. A call on the stubbed `desktopApi` goes
 * through `connection.request` to the shell's handler, then through `afterAnswer`, and only then
 * back to the page. Tests call `openStore`, then `signIn` before touching rows, and `close` at the
 * end, which also undoes the global stubs and spies.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Database as Connection } from 'better-sqlite3-multiple-ciphers';
import { vi } from 'vitest';
import { members, type RequestChannel } from '../../bridge';
import { createAccountFiles, DATA_FOLDERS, registerFiles } from '../../main/files';
import { registerRecordings } from '../../main/recordings';
import { DatabaseManager, registerDatabase } from '../../main/store';
import { AuthStore } from '../../renderer/core/session';
import { openAccountDatabase } from '../../renderer/store';
import { createFakeShell } from '../../shell/fakeShell';
import { createDesktopApi } from '../../shell/page/desktopApi';

const TABLES = [
  'messages',
  'conversations',
  'groups',
  'group_members',
  'group_members_cache',
  'meetings',
  'meeting_participants',
  'meeting_recordings',
  'meeting_chats',
  'choices',
];

export type TestStore = ReturnType<typeof openStore>;

/** A page's bridge to the real main-process database, whose files lie in a folder of their own. */
export function openStore() {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const userData = mkdtempSync(join(tmpdir(), 'tavio-store-'));
  const shell = createFakeShell();
  shell.computer.paths = { ...shell.computer.paths, userData };
  const files = createAccountFiles(userData);
  const { esDeLosDatos } = files;
  const database = new DatabaseManager({ userData, keyStore: shell.keyStore, esDeLosDatos });
  registerDatabase(shell, { database, files, dataFolders: DATA_FOLDERS });
  // `window` is declared further down, so it has to be passed as a function: reading it here
  // directly would throw.
  registerFiles(shell, { files, mainWindow: () => window });
  // Tests change `host` on this same object once their server has a port; a new object would not
  // reach the recordings code.
  const jobs = { protocol: 'http://', host: 'localhost:1', domain: 'localhost' };
  registerRecordings(shell, { files, mainWindow: () => window, jobs });
  shell.ipc.handle('persistent-store:set', () => ({ success: true }));
  const window = shell.windows.create();

  const store = {
    database,
    userData,
    /** Where recordings are sent to. */
    jobs,
    /** Runs when the main process has answered, before the page learns of it. */
    afterAnswer: async (_channel: RequestChannel): Promise<void> => {},

    async signIn(id: string): Promise<void> {
      AuthStore.setState({ user: { id, username: id } as never });
      await openAccountDatabase(id);
    },

    /** Every row of the open database. */
    rows: () => TABLES.map((table) => database.all(`SELECT * FROM ${table} ORDER BY 1, 2`, [])),

    /** From now on nothing more fits on the disk. */
    fillDisk(): void {
      // SQLite never sets this limit below the present size, so existing pages stay usable and
      // only growth fails.
      const { store } = Reflect.get(database, 'open') as { store: { connection: Connection } };
      store.connection.pragma('max_page_count = 1');
    },

    close(): void {
      database.close();
      AuthStore.setState({ user: null });
      vi.unstubAllGlobals();
      vi.restoreAllMocks();
      rmSync(userData, { recursive: true });
    },
  };

  const connection = {
    async request(channel: RequestChannel, args: unknown[]) {
      const answer = await shell.ask(window, channel, ...(args as never));
      // Looked up anew for each request, so a test can replace the hook midway.
      await store.afterAnswer(channel);
      return answer;
    },
  };
  vi.stubGlobal('desktopApi', createDesktopApi(members, connection as never));
  return store;
}
