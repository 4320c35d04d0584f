import { type MessagingClientEvents, messagingSocketService } from '../../core/sockets';
import { forgetNote, keepNote, readNotes, type ToldNote, watchAccount } from '../../store';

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
  // In the database: what the page stores by itself is lost when the application is killed.
  await keepNote(note);
  tell(note);
}

/** For each new connection. */
export async function repeatUnconfirmed(): Promise<void> {
  connections += 1;
  for (const note of await readNotes<Event>()) tell(note);
}

function tell(note: ToldNote<Event>): void {
  messagingSocketService.emit(note.event, JSON.parse(note.payload));
  const usedConnection = connections;
  const isSameAccount = watchAccount();
  setTimeout(() => {
    const isHeard = messagingSocketService.isConnected() && connections === usedConnection;
    if (!isHeard || !isSameAccount()) return;
    void forgetNote(note);
  }, HEARD_AFTER_MS);
}
