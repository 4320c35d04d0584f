import { currentAccountId, sameAccount } from '../../core/session';
import { type MessagingClientEvents, messagingSocketService } from '../../core/sockets';
import { storage } from '../../core/storage';

/** Followed by the account's id. */
const STORED_AS = 'tavio.sinConfirmar.';
/** A dead connection is found out before that. */
const HEARD_AFTER_MS = 60_000;

type Event = 'message_read' | 'delete_message';

interface Statement {
  event: Event;
  payload: MessagingClientEvents[Event];
}

let connections = 0;

/**
 * Tells the service what it answers with nothing. Said just before a connection broke, or before the
 * application was killed, it may have got lost. So it is said again with each new connection, until
 * one has outlived it for long enough. A later statement about the same takes its place.
 */
export function tellForSure<Name extends Event>(
  event: Name,
  about: string,
  payload: MessagingClientEvents[Name],
): void {
  const statement = { event, payload };
  write({ ...read(), [about]: statement });
  tell(about, statement);
}

/** For each new connection. */
export function repeatUnconfirmed(): void {
  connections += 1;
  for (const [about, statement] of Object.entries(read())) tell(about, statement);
}

function tell(about: string, { event, payload }: Statement): void {
  messagingSocketService.emit(event, payload);
  const usedConnection = connections;
  const accountId = currentAccountId();
  setTimeout(() => {
    const isHeard = messagingSocketService.isConnected() && connections === usedConnection;
    if (!isHeard || !sameAccount(accountId, currentAccountId())) return;
    const { [about]: said, ...others } = read();
    if (JSON.stringify(said?.payload) === JSON.stringify(payload)) write(others);
  }, HEARD_AFTER_MS);
}

const storageKey = () => STORED_AS + currentAccountId();

function read(): Record<string, Statement> {
  return storage.getObject(storageKey()) ?? {};
}

function write(statements: Record<string, Statement>): void {
  storage.setObject(storageKey(), statements);
}
