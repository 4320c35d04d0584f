import {
  appendFileSync,
  closeSync,
  existsSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import { join } from 'node:path';
import type { LogEntry } from '../bridge';
import type { DesktopShell } from '../shell/desktopShell';
import { elCensor } from './reports';

const MAX_SIZE_BYTES = 10 * 1024 * 1024;
const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000;

/** The one log file: what the pages ask to write down, a line each. */
export function registerLogFile(shell: DesktopShell): void {
  const path = join(shell.app.paths.userData, 'app-debug.log');
  const logFile = createRegistroEnDisco(path);
  shell.ipc.handle('log-get-path', () => path);
  shell.ipc.on('log-write', (_sender, entry) => {
    if (isEntry(entry)) logFile.write(entry);
  });
  logFile.open();
}

function createRegistroEnDisco(path: string) {
  const putAside = `${path}.1`;
  let file: number | undefined;

  function open(): void {
    if (file !== undefined) return;
    removeOld(path);
    removeOld(putAside);
    try {
      if (existsSync(path) && statSync(path).size >= MAX_SIZE_BYTES) {
        rmSync(putAside, { force: true });
        renameSync(path, putAside);
        console.log('📝 [MAIN] Registro apartado por tamaño');
      }
    } catch (error) {
      console.error('Error apartando el registro:', error);
    }
    try {
      file = openSync(path, 'a');
      append(`\n\n========== LOG SESSION STARTED: ${new Date().toISOString()} ==========\n`);
      console.log(`📝 [MAIN] Log file: ${path}`);
    } catch (error) {
      console.error('Error creating log stream:', error);
    }
  }

  /** A file that takes no more, such as one on a full disk, is closed: the next entry tries anew. */
  function append(text: string): void {
    if (file === undefined) return;
    try {
      appendFileSync(file, text);
    } catch (error) {
      closeSync(file);
      file = undefined;
      throw error;
    }
  }

  function write(entry: LogEntry): void {
    open();
    const line = elCensor(toLine(entry));
    try {
      append(`${line}\n`);
    } catch (error) {
      console.error('Error writing to the log file:', error);
    }
    console.log(line);
  }

  return { open, write };
}

/** Entries come from a page. */
function isEntry(entry: LogEntry | null | undefined): entry is LogEntry {
  return [entry?.level, entry?.category, entry?.message].every((part) => typeof part === 'string');
}

function toLine({ level, category, message, args }: LogEntry): string {
  const line = `[${new Date().toISOString()}] [${category}] [${level.toUpperCase()}] ${message}`;
  return Array.isArray(args) && args.length > 0 ? `${line} ${argumentsToText(args)}` : line;
}

function argumentsToText(args: unknown[]): string {
  try {
    return JSON.stringify(prepare(args));
  } catch {
    return '[args not serializable]';
  }
}

/** JSON would show nothing of an error. */
function prepare(value: unknown): unknown {
  if (value instanceof Error) {
    const { name, message, stack } = value;
    return { name, message, stack: stack?.split('\n').slice(0, 3).join('\n') };
  }
  if (Array.isArray(value)) return value.map(prepare);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, prepare(field)]));
}

/** One that cannot be removed stays. */
function removeOld(path: string): void {
  try {
    if (existsSync(path) && Date.now() - statSync(path).mtimeMs > MAX_AGE_MS) rmSync(path);
  } catch {}
}
