import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { DatabaseManager } from '../../main/store';
import { CONVERSATIONS_WITH_NEWEST } from '../../main/store/conversations';
import { databaseKeyFor } from '../../main/store/keyFile';
import { migrations } from '../../main/store/migrations';
import { addHistory, createOldDatabase, messageRow, noKeyStore } from '../../main/store/testing';
import { type Figure, median } from './figure';

/** The encrypted store with the history of many years, beside the bare library on the same file. */
export async function measureStore(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const { log, warn } = console;
  console.log = console.warn = () => undefined;
  try {
    const long = createAccount(join(folder, 'long'), { messages: 1_000_000, conversations: 5000 });
    const short = createAccount(join(folder, 'short'), { messages: 10_000, conversations: 50 });
    const figures = [
      measureInsert(long),
      measureNewestPage(long, short, 'first'),
      measureNewestPage(long, short, 'again'),
      measureConversationList(long),
      measureOpening(long),
    ];
    long.database.close();
    short.database.close();
    return figures;
  } finally {
    Object.assign(console, { log, warn });
    rmSync(folder, { recursive: true });
  }
}

interface Account {
  database: DatabaseManager;
  path: string;
  key: string;
  conversations: number;
}

function createAccount(
  userData: string,
  history: { messages: number; conversations: number },
): Account {
  mkdirSync(userData);
  const database = new DatabaseManager({
    userData,
    keyStore: noKeyStore,
    esDeLosDatos: () => null,
  });
  const path = database.rutaDe('ana');
  const key = databaseKeyFor(userData, 'ana', noKeyStore);
  const connection = createOldDatabase(path, migrations.length, key);
  connection.pragma('cache_size = -400000');
  addHistory(connection, history);
  connection.close();
  database.abrirPara('ana');
  return { database, path, key, conversations: history.conversations };
}

function measureInsert({ database, path, key }: Account): Figure {
  // A file of its own, so that neither side finds its pages changed by the other.
  database.close();
  copyFileSync(path, `${path}.bare`);
  database.abrirPara('ana');
  const bare = openBare(`${path}.bare`, key);
  const columns = Object.keys(messageRow(''));
  const marks = columns.map(() => '?');
  const statement = bare.prepare(`INSERT INTO messages (${columns}) VALUES (${marks})`);

  const messagesAtATime = 200;
  const rowsPerSecond = (insert: (message: ReturnType<typeof messageRow>) => void) => {
    let count = 0;
    return () => {
      const messages = Array.from({ length: messagesAtATime }, () =>
        messageRow(`new ${count}`, { sent_at: 1_800_000_000_000 + count++ }),
      );
      const elapsedMs = timeMs(() => messages.forEach(insert));
      return (messagesAtATime / elapsedMs) * 1000;
    };
  };
  const { value, baseline } = inTurn(
    50,
    rowsPerSecond((message) => database.insertMessage(message)),
    rowsPerSecond((message) => statement.run(Object.values(message))),
  );
  bare.close();
  return {
    name: 'messages stored one by one',
    value,
    baseline,
    unit: 'rows/s',
    limit: 'at least half as fast as a prepared insert',
    isKept: value >= baseline / 2,
  };
}

function measureNewestPage(long: Account, short: Account, look: 'first' | 'again'): Figure {
  const open = ({ database, conversations }: Account) => {
    let count = 0;
    return () => {
      if (look === 'first') {
        count += 31;
        // Whatever was read before is forgotten.
        database.run('PRAGMA shrink_memory', []);
      }
      return timeMs(() => database.getMessages(`ana_${count % conversations}`));
    };
  };
  return {
    name: `newest page among 1,000,000 messages and 10,000, ${look === 'first' ? 'seen for the first time' : 'seen again'}`,
    ...atMostOneAndAHalfTimes(inTurn(500, open(long), open(short))),
  };
}

function measureConversationList({ database, path, key }: Account): Figure {
  const bare = openBare(path, key);
  const statement = bare.prepare(CONVERSATIONS_WITH_NEWEST);
  const times = inTurn(
    15,
    () => timeMs(() => database.getConversations()),
    () => timeMs(() => statement.all()),
  );
  bare.close();
  return { name: 'list of 5,000 conversations', ...atMostOneAndAHalfTimes(times) };
}

function measureOpening({ database, path, key }: Account): Figure {
  database.close();
  const times = inTurn(
    7,
    () => {
      const elapsedMs = timeMs(() => database.abrirPara('ana'));
      database.close();
      return elapsedMs;
    },
    () => {
      const startedAt = performance.now();
      const bare = openBare(path, key);
      for (const sql of OPENING_STATEMENTS) bare.exec(sql);
      const elapsedMs = performance.now() - startedAt;
      bare.close();
      return elapsedMs;
    },
  );
  return { name: 'opening a database of 1,000,000 messages', ...atMostOneAndAHalfTimes(times) };
}

const OPENING_STATEMENTS = [
  'SELECT COUNT(*) FROM sqlite_master',
  'PRAGMA foreign_keys = ON',
  'PRAGMA journal_mode = WAL',
  'SELECT version FROM schema_version WHERE id = 1',
  `UPDATE messages SET file_status = 'pending', file_download_progress = 0
    WHERE file_status = 'downloading'`,
  `UPDATE meeting_recordings SET state = 'guardada', updated_at = 0
    WHERE state IN ('grabando', 'pausada')`,
];

function openBare(path: string, key: string): Database.Database {
  const connection = new Database(path);
  connection.pragma(`key = '${key}'`);
  return connection;
}

/** Both sides take turns, so that what slows the machine slows both. */
function inTurn(rounds: number, ours: () => number, bare: () => number) {
  const values: number[] = [];
  const baselines: number[] = [];
  for (let round = 0; round < rounds; round++) {
    values.push(ours());
    baselines.push(bare());
  }
  return { value: median(values), baseline: median(baselines) };
}

function atMostOneAndAHalfTimes(times: { value: number; baseline: number }) {
  return {
    ...times,
    unit: 'ms' as const,
    limit: 'at most 1.5 times',
    isKept: times.value <= 1.5 * times.baseline,
  };
}

function timeMs(work: () => void): number {
  const startedAt = performance.now();
  work();
  return performance.now() - startedAt;
}
