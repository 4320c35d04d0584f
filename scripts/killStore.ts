import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { DatabaseManager } from '../main/store';
import { databaseKeyFor } from '../main/store/keyFile';
import { addHistory, createOldDatabase, leaveAsKilled, noKeyStore } from '../main/store/testing';

const root = fileURLToPath(new URL('..', import.meta.url));

/** What a process finds when it opens the store: nothing, a database to encrypt, one to migrate. */
const STARTS = ['new', 'plain', 'old'] as const;
type Start = (typeof STARTS)[number];

export interface Trial {
  start: Start;
  /** The last thing that the process told. */
  last: string;
  /** Empty when the next start finds every message. */
  problem: string;
}

/**
 * Each trial lets a process open a store and write to it until that process is stopped, and looks at
 * what the next start finds.
 */
export async function createStoreTrials(historyLength: number) {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-kills-'));
  const history = createStores(folder, historyLength);
  const copyOf = (start: Start, name: string) => {
    cpSync(join(folder, start), join(folder, name), { recursive: true });
    return join(folder, name);
  };

  const openingMs = { new: 0, plain: 0, old: 0 };
  for (const start of STARTS) {
    let beganAt = 0;
    await runStoreProcess(copyOf(start, `timed-${start}`), {
      onLine: (line, kill) => {
        if (line === 'begins') beganAt = performance.now();
        if (line !== 'open') return;
        openingMs[start] = performance.now() - beganAt;
        kill();
      },
    });
  }

  async function tryOn(start: Start, name: string, run: Parameters<typeof runStoreProcess>[1]) {
    const userData = copyOf(start, name);
    const lines = await runStoreProcess(userData, run);
    const problem = findProblem(userData, start === 'new' ? NO_HISTORY : history, lines);
    return { start, last: lines.at(-1) ?? '', problem };
  }

  return {
    /** The seed decides what there is to open, and how far the process comes. */
    async kill(seed: number): Promise<Trial & { afterMs: number }> {
      const start = STARTS[seed % STARTS.length] ?? 'new';
      const afterMs = Math.round(fractionOf(seed) * (openingMs[start] + 50));
      const trial = await tryOn(start, `killed-${seed}`, {
        onLine: (line, kill) => {
          if (line === 'begins') setTimeout(kill, afterMs);
        },
      });
      return { ...trial, afterMs };
    },
    /** No file can grow beyond so many KiB. */
    runOutOfRoom: (start: Start, limitKib: number): Promise<Trial> =>
      tryOn(start, `full-${start}`, { limitKib }),
    remove: () => rmSync(folder, { recursive: true }),
  };
}

/** Answers what the process told until its end. */
async function runStoreProcess(
  userData: string,
  options: { onLine?: (line: string, kill: () => void) => void; limitKib?: number },
): Promise<string[]> {
  const command = [process.execPath, '--import', 'tsx', join(root, 'scripts/killedStore.ts')];
  const [program = '', ...args] = options.limitKib
    ? ['bash', '-c', `ulimit -f ${options.limitKib}; exec "$0" "$@"`, ...command]
    : command;
  const worker = spawn(program, [...args, userData, String(process.pid)], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const lines: string[] = [];
  for await (const line of createInterface({ input: worker.stdout })) {
    lines.push(line);
    options.onLine?.(line, () => worker.kill('SIGKILL'));
  }
  return lines;
}

/** What the next start misses, of the history and of the messages that were told to be stored. */
function findProblem(userData: string, history: string, told: string[]): string {
  const database = new DatabaseManager({
    userData,
    keyStore: noKeyStore,
    esDeLosDatos: () => null,
  });
  try {
    database.abrirPara('ana');
    const damage = database.all('PRAGMA integrity_check', [])[0]?.integrity_check;
    if (damage !== 'ok') return `damaged: ${damage}`;
    if (fingerprint(database.all(HISTORY, [])) !== history) return 'the history differs';
    const stored = database.all("SELECT id FROM messages WHERE id LIKE 'new %' ORDER BY rowid", []);
    const toldCount = told.filter((line) => line.startsWith('stored')).length;
    const isInOrder = stored.every(({ id }, number) => id === `new ${number}`);
    if (stored.length < toldCount || !isInOrder) return `${toldCount} told, ${stored.length} there`;
    const left = readdirSync(userData).filter(
      (name) => !/^(llave-ana\.bin|messages-ana\.db(-wal|-shm)?)$/.test(name),
    );
    return left.length > 0 ? `left over: ${left}` : '';
  } catch (error) {
    return String(error);
  } finally {
    database.close();
  }
}

function createStores(folder: string, messages: number): string {
  const pathIn = (start: Start, name: string) => join(folder, start, name);
  for (const start of STARTS) mkdirSync(join(folder, start));
  const oldKey = databaseKeyFor(join(folder, 'old'), 'ana', noKeyStore);
  const plain = createOldDatabase(pathIn('plain', 'unfinished'), 12);
  const old = createOldDatabase(pathIn('old', 'unfinished'), 1, oldKey);
  for (const connection of [plain, old]) addHistory(connection, { messages, conversations: 20 });
  const history = fingerprint(plain.prepare(HISTORY).all());
  leaveAsKilled(plain, pathIn('plain', 'messages-ana.db'));
  leaveAsKilled(old, pathIn('old', 'messages-ana.db'));
  return history;
}

const HISTORY = "SELECT id, text, sent_at FROM messages WHERE id NOT LIKE 'new %' ORDER BY id";
const NO_HISTORY = fingerprint([]);

function fingerprint(rows: unknown[]): string {
  return createHash('sha256').update(JSON.stringify(rows)).digest('hex');
}

/** The same for the same seed, and spread evenly from 0 to 1. */
function fractionOf(seed: number): number {
  return createHash('sha256').update(String(seed)).digest().readUInt32BE() / 2 ** 32;
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const [times = 50, firstSeed = 1] = process.argv.slice(2).map(Number);
  const print = console.log;
  console.log = console.warn = console.error = () => undefined;
  const trials = await createStoreTrials(60_000);
  let problems = 0;
  for (let seed = firstSeed; seed < firstSeed + times; seed++) {
    const { start, afterMs, last, problem } = await trials.kill(seed);
    if (problem) problems++;
    print(`${seed}\t${start}\t${afterMs} ms\t${last}\t${problem || 'all there'}`);
  }
  trials.remove();
  print(`${times} processes killed, ${problems} stores with a loss`);
  process.exitCode = problems > 0 ? 1 : 0;
}
