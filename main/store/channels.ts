/*
 * Registers the request handlers through which pages open, close, query and wipe an account's
 * database. Each request passes through one wrapper, `serve`, which runs the work, adds its result
 * to a success answer and turns whatever it throws into a failure answer. The open database and
 * the current account in `files` are two halves of one state, so opening and closing change both,
 * in a fixed order. Account ids and raw SQL are checked at run time before they are used.
 */
import {
  type BridgeFailure,
  KEY_STORE_LOCKED,
  KEY_STORE_MISSING,
  type RequestChannel,
  type Requests,
} from '../../bridge';
import { DATABASE_PARTS, forgetWipe, noteWipe, wipeAccountFiles } from './accountWipe';
import type { DatabaseManager } from './databaseManager';
import { KeyStoreShut } from './keyFile';
import { isAllowedStatement } from './rawStatements';

/** Of an account's files only those go that can be had again. */
const NOTHING_MORE = { withRecordings: false, withDatabase: false, isLater: false };

/** What the channels use of the desktop shell. */
export interface DatabaseShell {
  app: { paths: { userData: string } };
  keyStore: { onOpened(listener: () => void): void };
  ipc: {
    handle<Channel extends RequestChannel>(
      channel: Channel,
      handler: (
        sender: unknown,
        ...args: Parameters<Requests[Channel]>
      ) => ReturnType<Requests[Channel]>,
    ): void;
  };
}

export interface DatabaseChannelNeeds {
  database: DatabaseManager;
  /** Learns which account's database is open. */
  files: { currentAccount(): string | null; switchAccount(id: string | null): void };
  /** Folders of the user data that hold a folder for each account. */
  dataFolders: readonly string[];
}

/** The pages' only way to their account's database. No failure leaves a channel as a rejection. */
export function registerDatabase(shell: DatabaseShell, needs: DatabaseChannelNeeds): void {
  const { database, files, dataFolders } = needs;

  // Callers see this signature, which ties the work's arguments and result to the channel; the
  // looser one below only lets the body compile.
  function serve<Channel extends DatabaseChannel>(
    channel: Channel,
    label: string,
    work: Work<Channel>,
  ): void;
  function serve(
    channel: DatabaseChannel,
    label: string,
    work: (...args: never[]) => object | undefined,
  ): void {
    // The work must be synchronous: the `try` catches what is thrown before it returns, not a
    // later rejection. Spreading `undefined` adds nothing, so a void work answers `{ success: true
    // }`, while `{ data: [] }` becomes `{ success: true, data: [] }`.
    shell.ipc.handle(channel, (_sender, ...args) => {
      try {
        return { success: true, ...work(...(args as never[])) } as never;
      } catch (error) {
        return failed(label, error);
      }
    });
  }

  // The account is cleared only once the database has closed; if closing throws, `files` still
  // names the old account.
  function close(): void {
    database.close();
    files.switchAccount(null);
  }

  shell.keyStore.onOpened(() => database.sealKey());

  serve('db-open-for-user', 'Error opening user database', (userId, isKeyStoreLeftShut) => {
    checkUserId(userId);
    // Reopening the current account skips the close. For another account the old one is closed
    // first, so if opening then fails, no account is current.
    if (files.currentAccount() !== userId) close();
    database.abrirPara(userId, { mayLieOpen: isKeyStoreLeftShut === true });
    // Reached only after a successful open: a failed one leaves the noted wipe standing.
    forgetWipe(shell.app.paths.userData, userId);
    files.switchAccount(userId);
  });
  serve('db-cerrar-la-de-esta-cuenta', 'Error closing user database', close);
  serve(
    'borrar-los-ficheros-de-la-cuenta',
    'Error borrando los ficheros de la cuenta',
    (userId, { withRecordings, withDatabase, isLater } = NOTHING_MORE) => {
      checkUserId(userId);
      // `filter` makes a new array, so the push below leaves the shared `dataFolders` unchanged.
      // With folders `a` and `meeting_recordings` and only `withDatabase` set, the parts are `a`
      // followed by `DATABASE_PARTS`.
      const parts = dataFolders.filter(
        (folder) => withRecordings === true || folder !== 'meeting_recordings',
      );
      if (withDatabase === true) parts.push(...DATABASE_PARTS);
      const { userData } = shell.app.paths;
      // Returns before the close, so a wipe put off until later leaves the open database in use.
      if (isLater === true) return noteWipe(userData, parts, userId);
      // The database has to be closed before its files go, but only if it belongs to this account;
      // another account's stays open.
      if (withDatabase === true && files.currentAccount() === userId) close();
      const failures = wipeAccountFiles(userData, parts, userId);
      if (failures.length > 0) throw new Refusal(failures.join(', '));
    },
  );

  serve('db-insert-message', 'Error inserting message', (message) => ({
    wasNew: database.insertMessage(message),
  }));
  serve('db-get-messages', 'Error getting messages', (conversationId, limit, offset) => ({
    data: database.getMessages(conversationId, limit, offset),
  }));
  serve('db-get-message', 'Error getting message', (id) => ({ data: database.getMessage(id) }));
  // Handed over detached from its object, as are the others passed this way, so it must work
  // without `this`; an object it returns would be merged into the answer.
  serve('db-update-message', 'Error updating message', database.updateMessage);
  serve('db-delete-message', 'Error deleting message', database.deleteMessage);

  serve('db-get-conversations', 'Error getting conversations', (ids) => ({
    data: database.getConversations(ids),
  }));
  serve('db-upsert-conversation', 'Error upserting conversation', database.upsertConversation);
  serve('db-delete-conversation', 'Error deleting conversation', database.deleteConversation);

  serve('db-insert-group', 'Error inserting group', database.insertGroup);
  serve('db-get-groups', 'Error getting groups', () => ({ data: database.getGroups() }));
  serve('db-get-group', 'Error getting group', (id) => ({ data: database.getGroup(id) }));
  serve('db-update-group', 'Error updating group', database.updateGroup);
  serve('db-delete-group', 'Error deleting group', database.deleteGroup);
  serve('db-add-group-member', 'Error adding group member', database.addGroupMember);
  serve('db-get-group-members', 'Error getting group members', (groupId) => ({
    data: database.getGroupMembers(groupId),
  }));
  serve('db-remove-group-member', 'Error removing group member', database.removeGroupMember);

  serve('db-delete-shared-files', 'Error deleting shared files', database.deleteSharedFiles);

  serve('db-run', 'Error running SQL', (sql, parameters) => {
    // Has to come before the database call: it throws on a refused statement, so that never
    // reaches the database.
    checkStatement(sql);
    return { data: database.run(sql, parameters) };
  });
  serve('db-get', 'Error getting SQL', (sql, parameters) => {
    checkStatement(sql);
    return { data: database.get(sql, parameters) };
  });
  serve('db-all', 'Error getting all SQL', (sql, parameters) => {
    checkStatement(sql);
    return { data: database.all(sql, parameters) };
  });
}

type DatabaseChannel = Extract<RequestChannel, `db-${string}` | 'borrar-los-ficheros-de-la-cuenta'>;

/** Gives what the channel answers beside its success; nothing where that is all. */
type Work<Channel extends DatabaseChannel> =
  Extract<ReturnType<Requests[Channel]>, { success: true }> extends infer Success
    ? Exclude<keyof Success, 'success'> extends never
      ? (...args: Parameters<Requests[Channel]>) => void
      : (...args: Parameters<Requests[Channel]>) => Omit<Success, 'success'>
    : never;

/** Its message alone is the answer, without the kind of error; it has been logged where it must. */
class Refusal extends Error {}

/**
 * Types don't hold for what arrives from a page, hence the check at run time; the empty string is
 * refused too.
 */
function checkUserId(userId: unknown): void {
  if (typeof userId !== 'string' || userId === '') throw new Refusal('userId requerido');
}

function checkStatement(sql: unknown): void {
  if (isAllowedStatement(sql)) return;
  // The log gets at most 60 characters of the statement, the page only the fixed code.
  console.error('SQL no permitido:', String(sql).slice(0, 60));
  throw new Refusal('SQL_NO_PERMITIDO');
}

/**
 * The order matters: a `Refusal` answers with its bare message, such as `userId requerido`,
 * whereas `String(error)` further down would put `Error: ` in front.
 */
function failed(label: string, error: unknown): BridgeFailure {
  if (error instanceof Refusal) return { success: false, error: error.message };
  if (error instanceof KeyStoreShut) {
    console.warn(`${label}:`, error.message);
    return { success: false, error: error.isMissing ? KEY_STORE_MISSING : KEY_STORE_LOCKED };
  }
  const text = String(isForWantOfSpace(error) ? 'database or disk is full' : error);
  // Expected before anyone has signed in, so it is logged as information, yet the page still gets
  // a failure.
  if (text.includes('Database not initialized')) {
    console.log(`⏳ [DB] ${label}: la base aún no está abierta (todavía no hay sesión)`);
  } else {
    console.error(`${label}:`, error);
  }
  return { success: false, error: text };
}

/** SQLite keeps a further file beside an open database. Where that doesn't fit, it speaks of no full disk. */
function isForWantOfSpace(error: unknown): boolean {
  return (error as { code?: unknown }).code === 'SQLITE_IOERR_SHMSIZE';
}
