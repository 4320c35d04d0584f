import { join } from 'node:path';
import { deleteConversation, getConversations, upsertConversation } from './conversations';
import { openEncryptedDatabase } from './encryptedFile';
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
import { cleanAccountId, databaseKeyFor, type KeyStore } from './keyFile';
import {
  deleteMessage,
  getMessage,
  getMessages,
  insertMessage,
  reconciliarDescargasAMedias,
  updateMessage,
} from './messages';
import { all, get, run } from './rawStatements';
import { reconciliarGrabacionesAMedias } from './recordings';
import { createVersionTable, migrate } from './schemaVersion';
import { createStore, type DataFileTest, type Store } from './store';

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

  /** Makes this account's database the open one. After a failure none is. */
  abrirPara(account: string): void {
    if (this.open?.account === account) return;
    if (this.open) {
      console.log(`📦 [DatabaseManager] Cambiando de base: ${this.open.account} -> ${account}`);
      this.close();
    }
    this.open = { account, store: this.init(account) };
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

  rutaDe(account: string): string {
    return join(this.needs.userData, `messages-${cleanAccountId(account)}.db`);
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

  /** Statements of the pages' own; `isAllowedStatement` stands before them. */
  readonly run = this.whileOpen(run);
  readonly get = this.whileOpen(get);
  readonly all = this.whileOpen(all);

  private whileOpen<Args extends unknown[], Result>(
    operation: (store: Store, ...args: Args) => Result,
  ): (...args: Args) => Result {
    return (...args) => {
      if (!this.open) throw new Error('Database not initialized');
      return operation(this.open.store, ...args);
    };
  }

  private init(account: string): Store {
    const path = this.rutaDe(account);
    console.log('📦 [DatabaseManager] Inicializando base de datos...');
    console.log('📦 [DatabaseManager] Ruta de BD:', path);
    const { userData, keyStore, esDeLosDatos } = this.needs;
    try {
      const connection = openEncryptedDatabase(path, databaseKeyFor(userData, account, keyStore));
      try {
        connection.pragma('foreign_keys = ON');
        connection.pragma('journal_mode = WAL');
        // Large sorts would otherwise spill into temporary files, which are not encrypted.
        connection.pragma('temp_store = MEMORY');
        console.log('📦 [DatabaseManager] Conexión abierta');
        createVersionTable(connection);
        migrate(connection);
        reconciliarDescargasAMedias(connection);
        reconciliarGrabacionesAMedias(connection);
      } catch (error) {
        connection.close();
        throw error;
      }
      console.log('✅ [DatabaseManager] Base de datos inicializada correctamente');
      return createStore(connection, esDeLosDatos);
    } catch (error) {
      console.error('❌ [DatabaseManager] Error inicializando base de datos:', error);
      throw error;
    }
  }
}
