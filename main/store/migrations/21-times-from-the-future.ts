import type { Migration } from './migration';

const YEAR_MS = 365 * 24 * 3_600_000;

/**
 * Senders may claim any time. A message from far in the future stood below all later ones, and a
 * deletion that was dated by it kept every later message away until then.
 */
export const timesFromTheFuture: Migration = {
  version: 21,
  name: 'limit_times_from_the_future',
  up(connection) {
    const now = Date.now();
    const messages = connection
      .prepare('UPDATE messages SET sent_at = ? WHERE sent_at > ?')
      .run(now, now + YEAR_MS);
    const deletions = connection
      .prepare(`
        UPDATE deleted_conversations SET hasta_sent_at = deleted_at
        WHERE hasta_sent_at > deleted_at
      `)
      .run();
    const changes = messages.changes + deletions.changes;
    console.log(`✅ [Migration 21] Fechas traídas del futuro: ${changes} filas`);
  },
};
