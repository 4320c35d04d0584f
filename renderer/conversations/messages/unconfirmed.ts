import { desktopApi } from '../../core/desktop';
import { logger } from '../../core/log';
import { type MessagingClientEvents, messagingSocketService } from '../../core/sockets';
import { watchAccount } from '../../store';

/** A dead connection is found out before that. */
const HEARD_AFTER_MS = 60_000;

type Event = 'message_read' | 'delete_message';

interface Statement<Name extends Event = Event> {
  event: Name;
  payload: MessagingClientEvents[Name];
}

let connections = 0;

/**
 * Tells the service what it answers with nothing. Said just before a connection broke, or before the
 * application was killed, it may have got lost. So it is said again with each new connection, until
 * one has outlived it for long enough. A later statement about the same takes its place.
 */
export async function tellForSure<Name extends Event>(
  event: Name,
  about: string,
  payload: MessagingClientEvents[Name],
): Promise<void> {
  const note = { id: NOTES + about, text: JSON.stringify({ event, payload }) };
  await run(
    `INSERT OR REPLACE INTO messages
      (id, text, conversation_id, sender_id, receiver_id, sent_at, deleted_at)
    VALUES (?, ?, '', '', '', 0, 1)`,
    note,
  );
  tell(note);
}

/** For each new connection. */
export async function repeatUnconfirmed(): Promise<void> {
  connections += 1;
  const answer = await desktopApi.db.all('SELECT id, text FROM messages WHERE id GLOB ?', [
    `${NOTES}*`,
  ]);
  if (answer.success) for (const note of answer.data) tell(note as unknown as Note);
}

/**
 * Noted down among the deleted messages, which nobody sees: what the page stores by itself is lost
 * when the application is killed.
 */
interface Note {
  id: string;
  text: string;
}

const NOTES = 'sin-confirmar:';

function tell(note: Note): void {
  const { event, payload }: Statement = JSON.parse(note.text);
  messagingSocketService.emit(event, payload);
  const usedConnection = connections;
  const isSameAccount = watchAccount();
  setTimeout(() => {
    const isHeard = messagingSocketService.isConnected() && connections === usedConnection;
    if (isHeard && isSameAccount()) run('DELETE FROM messages WHERE id = ? AND text = ?', note);
  }, HEARD_AFTER_MS);
}

async function run(sql: string, { id, text }: Note): Promise<void> {
  try {
    const answer = await desktopApi.db.run(sql, [id, text]);
    if (!answer.success) throw new Error(answer.error);
  } catch (error) {
    logger.messaging.warn('[Unconfirmed] No se pudo anotar lo dicho:', error);
  }
}
