import { createDatabaseRequests } from './databaseRequests';

const { run, select } = createDatabaseRequests('MessagesDB');

/**
 * The path of a file that came with another message, which this one names from now on, too: a file goes with
 * the last message that names it. Whether it still lies there the disk knows.
 */
export async function takeKnownFile(messageId: string, fileId: string): Promise<string | null> {
  const [message] = await select<{ path: string }>(
    'Error looking for a known file',
    `UPDATE messages SET file_local_path = known.path, file_status = 'downloaded'
    FROM (
      SELECT file_local_path AS path FROM messages
      WHERE file_id = ? AND file_local_path IS NOT NULL
      ORDER BY rowid DESC LIMIT 1
    ) AS known
    WHERE id = ? AND deleted_at IS NULL
    RETURNING file_local_path AS path`,
    [fileId, messageId],
  );
  return message?.path ?? null;
}

/** All messages that bring this file name it, in one go. Answers whether any is left that does. */
export async function keepFile(messageId: string, fileId: string, path: string): Promise<boolean> {
  const { changes } = await run(
    'Error keeping a file',
    `UPDATE messages SET file_local_path = ?, file_status = 'downloaded'
    WHERE deleted_at IS NULL AND (id = ? OR (file_id = ? AND file_local_path IS NULL))`,
    [path, messageId, fileId],
  );
  return changes > 0;
}
