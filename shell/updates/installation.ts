import { execFile } from 'node:child_process';
import {
  accessSync,
  constants,
  existsSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
} from 'node:fs';
import { mkdtemp, open, readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { isNewer } from './release';
import { UpdateFailure } from './updateFailure';

const run = promisify(execFile);

/**
 * An unpacked archive: a folder for each version, and beside them the program, a link into one of them.
 * An update adds a folder and then turns the link, so that at any moment one whole version starts.
 */
export interface Installation {
  has(version: string): boolean;
  /** Not where somebody else installed it for everybody. */
  mayChange(): boolean;
  /** Makes a version ready to be used. `fetchArchive` writes its archive into the given new file. */
  add(version: string, fetchArchive: (file: string) => Promise<void>): Promise<void>;
  /** From the next start on. Never goes back to an older version. */
  use(version: string): void;
  /** Removes older versions that no longer run, and what an interrupted update has left. */
  tidy(): Promise<void>;
}

/**
 * Begins like the program's own name: whoever looks for its processes by the program's path finds them.
 */
export const versionFolder = (version: string) => `tavio-${version}`;

const DRAFT = /^\.update-(\d+)-/;

export function openInstallation(program: string): Installation {
  const folder = dirname(program);
  const folderOf = (version: string) => join(folder, versionFolder(version));
  const usedVersion = () => versionOf(dirname(readlinkSync(program))) ?? '';

  return {
    has: (version) => existsSync(folderOf(version)),

    mayChange() {
      try {
        accessSync(folder, constants.W_OK);
        return true;
      } catch {
        return false;
      }
    },

    async add(version, fetchArchive) {
      await run('xz', ['--version']).catch((cause) => {
        const reason = 'This computer has no "xz", in which the updates are packed';
        throw new UpdateFailure('unusable', reason, { cause });
      });
      // Beside its later place, since a folder can't be moved in one step to another disk.
      const draft = await mkdtemp(join(folder, `.update-${process.pid}-`)).catch((cause) => {
        throw new UpdateFailure('unusable', `Tavio may not change its own folder, ${folder}`, {
          cause,
        });
      });
      try {
        const archive = join(draft, 'archive');
        await fetchArchive(archive);
        const unpack = ['--extract', '--file', archive, '--directory', draft];
        await run('tar', [...unpack, '--strip-components=1', '--no-same-owner']);
        const unpacked = join(draft, versionFolder(version));
        await tryOut(unpacked);
        await writeThrough(unpacked);
        await rename(unpacked, folderOf(version));
      } finally {
        await rm(draft, { recursive: true, force: true });
      }
    },

    use(version) {
      if (!isNewer(version, usedVersion())) return;
      const link = join(folder, `.update-${process.pid}-link`);
      rmSync(link, { force: true });
      symlinkSync(join(versionFolder(version), basename(program)), link);
      renameSync(link, program);
    },

    async tidy() {
      const used = usedVersion();
      for (const name of await readdir(folder)) {
        const version = versionOf(name);
        const [, writer] = DRAFT.exec(name) ?? [];
        const isLeft = version
          ? isNewer(used, version) && !(await isRunning(folderOf(version)))
          : writer !== undefined && !existsSync(`/proc/${writer}`);
        if (isLeft) await rm(join(folder, name), { recursive: true, force: true });
      }
    },
  };
}

function versionOf(folderName: string): string | undefined {
  return /^tavio-(\d[\d.]*)$/.exec(folderName)?.[1];
}

/** A newer Node.js, or the one native module, can ask for more than this computer's system has. */
async function tryOut(folder: string): Promise<void> {
  const openDatabase = "new (require('better-sqlite3-multiple-ciphers'))(':memory:')";
  await run(join(folder, 'node'), ['-e', openDatabase], { cwd: folder }).catch((cause) => {
    throw new UpdateFailure('unusable', "The new version can't run on this computer", { cause });
  });
}

/** A power cut after the change must find the files whole. */
async function writeThrough(folder: string): Promise<void> {
  const paths = await readdir(folder, { recursive: true });
  await Promise.all(
    paths.map(async (path) => {
      const entry = await open(join(folder, path));
      await entry.sync().finally(() => entry.close());
    }),
  );
}

/** Another user-data folder can have an instance of its own, from a version that was replaced since. */
async function isRunning(folder: string): Promise<boolean> {
  return (await readdir('/proc')).some((id) => {
    try {
      return readFileSync(`/proc/${id}/cmdline`, 'utf8').startsWith(`${folder}/`);
    } catch {
      return false; // no process, or one that has just ended
    }
  });
}
