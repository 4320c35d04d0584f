import { desktopApi } from '../../core/desktop';
import { logger } from '../../core/log';
import { type MessagingClientEvents, messagingSocketService } from '../../core/sockets';
import { watchAccount } from '../../store';

/** A dead connection is found out before that. */
const HEARD_AFTER_MS = 60_000;

type Event = 'message_read' | 'delete_message';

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
  const note = { event, about, payload: JSON.stringify(payload) };
  await run('INSERT OR REPLACE INTO unconfirmed (event, about, payload) VALUES (?, ?, ?)', note);
  tell(note);
}

/** For each new connection. */
export async function repeatUnconfirmed(): Promise<void> {
  connections += 1;
  const answer = await desktopApi.db.all('SELECT event, about, payload FROM unconfirmed', []);
  if (answer.success) for (const note of answer.data) tell(note as unknown as Note);
}

/** Noted down in the database: what the page stores by itself is lost when the application is killed. */
interface Note {
  event: Event;
  about: string;
  payload: string;
}

function tell(note: Note): void {
  messagingSocketService.emit(note.event, JSON.parse(note.payload));
  const usedConnection = connections;
  const isSameAccount = watchAccount();
  setTimeout(() => {
    const isHeard = messagingSocketService.isConnected() && connections === usedConnection;
    if (!isHeard || !isSameAccount()) return;
    void run('DELETE FROM unconfirmed WHERE event = ? AND about = ? AND payload = ?', note);
  }, HEARD_AFTER_MS);
}

async function run(sql: string, { event, about, payload }: Note): Promise<void> {
  try {
    const answer = await desktopApi.db.run(sql, [event, about, payload]);
    if (!answer.success) throw new Error(answer.error);
  } catch (error) {
    logger.messaging.warn('[Unconfirmed] No se pudo anotar lo dicho:', error);
  }
}
