import { accountDatabase, hasDatabase } from './accountDatabase';
import { createDatabaseRequests } from './databaseRequests';

const { run, select } = createDatabaseRequests('Elecciones');

/** What the person chose here last. Like the next one, it never rejects. */
export async function readChoice(name: string): Promise<string | undefined> {
  if (!hasDatabase()) return undefined;
  const sql = 'SELECT value FROM choices WHERE name = ?';
  const rows = await select<{ value: string }>('Error reading a choice', sql, [name]).catch(
    () => [],
  );
  return rows[0]?.value;
}

/** Null takes it back. */
export async function keepChoice(name: string, value: string | null): Promise<void> {
  if (!hasDatabase()) return;
  const db = accountDatabase();
  const kept =
    value === null
      ? run('Error forgetting a choice', 'DELETE FROM choices WHERE name = ?', [name], db)
      : run(
          'Error keeping a choice',
          'INSERT OR REPLACE INTO choices (name, value) VALUES (?, ?)',
          [name, value],
          db,
        );
  await kept.catch(() => {});
}
