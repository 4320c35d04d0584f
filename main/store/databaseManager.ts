import { join } from 'node:path';
import {
  type AccountPair,
  canOpenPair,
  copyOutOfDamagedPairs,
  finishMoves,
  isPairThere,
  pairIn,
  putPairAside,
  takePairBack,
} from './accountPair';
import { deleteConversation, getConversations, upsertConversation } from './conversations';
import { isDamage, isEncrypted, openEncryptedDatabase, UnreadableDatabase } from './encryptedFile';
import {
  addGroupMember,
  deleteGroup,
  getGroup,
  getGroupMembers,
  getGroups,
  insertGroup,
  removeGroupMember,
  updateGroup,
} from './groups';
import {
  cleanAccountId,
  databaseKeyFor,
  KeyLost,
  type KeyStore,
  KeyStoreShut,
  sealKey,
} from './keyFile';
import {
  deleteMessage,
  getMessage,
  getMessages,
  insertMessage,
  olvidarLosFicherosQueFaltan,
  reconciliarDescargasAMedias,
  updateMessage,
} from './messages';
import { deleteFilesWithIds } from './orphanFiles';
import { all, get, run } from './rawStatements';
import { reconciliarGrabacionesAMedias, recuperarGrabacionesSinFila } from './recordings';
import { createVersionTable, migrate } from './schemaVersion';
import { type Connection, createStore, type DataFileTest, type Store } from './store';

export interface DatabaseNeeds {
  userData: string;
  keyStore: KeyStore;
  /** Which files of deleted messages may be removed. */
  esDeLosDatos: DataFileTest;
}

/**
 * The encrypted databases, one file for each account, of which at most one is open. A file of its
 * own means that no query can ever reach another account's rows. The old `messages.db`, which every
 * account shared, is never touched.
 */
export class DatabaseManager {
  private open: { account: string; store: Store } | undefined;

  constructor(private readonly needs: DatabaseNeeds) {}

  /**
   * Makes this account's database the open one. After a failure none is. A first one needs a key, which
   * may lie open while the key store is locked only when the person has been asked for its password.
   */
  abrirPara(account: string, { mayLieOpen = false } = {}): void {
    if (this.open?.account === account) return;
    if (this.open) {
      console.log(`📦 [DatabaseManager] Cambiando de base: ${this.open.account} -> ${account}`);
      this.close();
    }
    this.open = { account, store: this.init(account, mayLieOpen) };
  }

  close(): void {
    if (!this.open) return;
    this.open.store.connection.close();
    this.open = undefined;
    console.log('🔒 [DatabaseManager] Base de datos cerrada');
  }

  isReady(): boolean {
    return this.open !== undefined;
  }

  /** The key store has opened. */
  sealKey(): void {
    const { userData, keyStore } = this.needs;
    if (this.open) sealKey(pairIn(userData, this.open.account).key, keyStore);
  }

  rutaDe(account: string): string {
    return pairIn(this.needs.userData, account).database;
  }

  readonly insertMessage = this.whileOpen(insertMessage);
  readonly getMessages = this.whileOpen(getMessages);
  readonly getMessage = this.whileOpen(getMessage);
  readonly updateMessage = this.whileOpen(updateMessage);
  readonly deleteMessage = this.whileOpen(deleteMessage);

  readonly getConversations = this.whileOpen(getConversations);
  readonly upsertConversation = this.whileOpen(upsertConversation);
  readonly deleteConversation = this.whileOpen(deleteConversation);

  readonly insertGroup = this.whileOpen(insertGroup);
  readonly getGroups = this.whileOpen(getGroups);
  readonly getGroup = this.whileOpen(getGroup);
  readonly updateGroup = this.whileOpen(updateGroup);
  readonly deleteGroup = this.whileOpen(deleteGroup);
  readonly addGroupMember = this.whileOpen(addGroupMember);
  readonly getGroupMembers = this.whileOpen(getGroupMembers);
  readonly removeGroupMember = this.whileOpen(removeGroupMember);

  /** Their names begin with their ids. */
  readonly deleteSharedFiles = this.whileOpen((store, fileIds: readonly string[]) =>
    deleteFilesWithIds(store, this.folderOf('media_files'), fileIds),
  );

  /** Statements of the pages' own; `isAllowedStatement` stands before them. */
  readonly run = this.whileOpen(run);
  readonly get = this.whileOpen(get);
  readonly all = this.whileOpen(all);

  private folderOf(kind: string, account = this.open?.account ?? ''): string {
    return join(this.needs.userData, kind, cleanAccountId(account));
  }

  private whileOpen<Args extends unknown[], Result>(
    operation: (store: Store, ...args: Args) => Result,
  ): (...args: Args) => Result {
    return (...args) => {
      if (!this.open) throw new Error('Database not initialized');
      try {
        return operation(this.open.store, ...args);
      } catch (error) {
        if (!isDamage(error)) throw error;
        console.error('❌ [DatabaseManager] La base está dañada:', error);
        return operation(this.beginAnew(this.open.account), ...args);
      }
    };
  }

  /** With all that can still be read. Otherwise one damaged page could keep every chat shut for good. */
  private beginAnew(account: string): Store {
    this.close();
    putPairAside(this.needs.userData, account, { isDamaged: true });
    const store = this.init(account, true);
    this.open = { account, store };
    return store;
  }

  private init(account: string, mayLieOpen: boolean): Store {
    const { userData, keyStore, esDeLosDatos } = this.needs;
    const pair = pairIn(userData, account);
    console.log('📦 [DatabaseManager] Inicializando base de datos...');
    console.log('📦 [DatabaseManager] Ruta de BD:', pair.database);
    const open = () => this.openPair(pair, account, mayLieOpen);
    try {
      finishMoves(userData, account);
      if (!isPairThere(pair)) takePairBack(userData, account, keyStore);
      let connection: Connection;
      try {
        connection = open();
      } catch (error) {
        if (!isLost(error)) throw error;
        // What the key store holds would tell more.
        if (keyStore.isLocked()) throw new KeyStoreShut(String(error), false, { cause: error });
        console.error('❌ [DatabaseManager] La base no se abre:', error);
        if (isEncrypted(pair.database)) {
          // One that is only damaged further in opens, and fails as it is brought up to date.
          putPairAside(userData, account, { isDamaged: canOpenPair(pair, keyStore) });
          takePairBack(userData, account, keyStore);
        }
        connection = open();
      }
      console.log('✅ [DatabaseManager] Base de datos inicializada correctamente');
      return createStore(connection, esDeLosDatos);
    } catch (error) {
      console.error('❌ [DatabaseManager] Error inicializando base de datos:', error);
      throw error;
    }
  }

  private openPair(pair: AccountPair, account: string, mayLieOpen: boolean): Connection {
    const { userData, keyStore } = this.needs;
    const use = { isNeeded: isEncrypted(pair.database), mayLieOpen };
    const connection = openEncryptedDatabase(
      pair.database,
      databaseKeyFor(userData, account, keyStore, use),
    );
    try {
      connection.pragma('foreign_keys = ON');
      connection.pragma('journal_mode = WAL');
      // Large sorts would otherwise spill into temporary files, which are not encrypted.
      connection.pragma('temp_store = MEMORY');
      console.log('📦 [DatabaseManager] Conexión abierta');
      createVersionTable(connection);
      migrate(connection);
      copyOutOfDamagedPairs(userData, account, keyStore, connection);
      reconciliarDescargasAMedias(connection);
      olvidarLosFicherosQueFaltan(connection, {
        media: this.folderOf('media_files', account),
        translatedAudio: this.folderOf('translated_audio', account),
      });
      reconciliarGrabacionesAMedias(connection);
      recuperarGrabacionesSinFila(connection, this.folderOf('meeting_recordings', account));
      return connection;
    } catch (error) {
      connection.close();
      throw error;
    }
  }
}

/** No later attempt would open it as it is. */
function isLost(error: unknown): boolean {
  if (error instanceof KeyLost || error instanceof UnreadableDatabase) return true;
  return isDamage(error) || isDamage((error as Error).cause);
}
