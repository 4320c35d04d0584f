import type { Migration } from './migration';

/**
 * Deletions were dated by the newest message alone. One that its sender had dated in the future kept
 * every later message away until then.
 */
export const deletionTime: Migration = {
  version: 21,
  name: 'limit_deletion_watermark',
  up(connection) {
    const { changes } = connection
      .prepare(`
        UPDATE deleted_conversations SET hasta_sent_at = deleted_at
        WHERE hasta_sent_at > deleted_at
      `)
      .run();
    console.log(`✅ [Migration 21] Marcas de borrado traídas del futuro: ${changes} filas`);
  },
};
