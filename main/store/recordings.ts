import type { Connection } from './store';

/**
 * No microphone is on while a database opens: what a recording of an ended process holds up to then
 * is a playable file.
 */
export function reconciliarGrabacionesAMedias(connection: Connection): void {
  try {
    const { changes } = connection
      .prepare(`
        UPDATE meeting_recordings SET state = 'guardada', updated_at = ?
        WHERE state IN ('grabando', 'pausada')
      `)
      .run(Date.now());
    if (changes > 0) {
      console.log(`📦 [DatabaseManager] Grabaciones de una sesión muerta recuperadas: ${changes}`);
    }
  } catch (error) {
    console.error('❌ [DatabaseManager] Error reconciliando grabaciones a medias:', error);
  }
}
