import { logger } from '../../core/log';
import { currentAccountId, sameAccount } from '../../core/session';
import { storage } from '../../core/storage';
import { learnServiceClock, serviceNow } from '../../core/times';
import { openDatabaseNumber } from '../../store';
import { noteRoomOnDisk, tellOfFullDisk } from '../fullDisk';
import { showPart } from '../neededFromAbove';
import { applyDeltaSync } from './applyDeltaSync';
import { applyFullSync } from './applyFullSync';
import {
  callSyncEndpoint,
  FULL_SYNC,
  SYNC_TOKEN_INVALID,
  type SyncOptions,
} from './callSyncEndpoint';
import { applySyncMeetingList } from './meetings';
import { bringsNews, listOf, type SyncMeeting, type SyncResponse } from './syncAnswer';
import { MEETINGS_LISTED_KEY, SYNCED_DATABASE_KEY, syncKeyNames } from './syncKeyNames';
import { createSyncRun, reportHomelessMessages, type SyncRun } from './syncRun';

const MAX_PAGES = 50;

export interface SyncState {
  lastSyncToken: string | null;
  /** When the token was stored, in milliseconds. */
  lastSyncTime: number | null;
  isSyncing: boolean;
  /** In percent. */
  syncProgress: number;
  /** Why the last run failed. */
  syncError: string | null;
  /** Whether the last answer held anything, so that what is shown may be outdated. */
  hasBroughtNews: boolean;
  /** The ids of messages of which the last run brought the words, unless it brought everything. */
  newTexts: readonly string[];
  /** The ids of those that the last run has deleted, with the same exception. */
  deletedMessages: readonly string[];
  /** The ids of chats with one person that the last run has changed; any may have when absent. */
  changedConversations?: readonly string[];
}

type ProgressListener = (percent: number, text: string) => void;

/**
 * Brings the account's database up to date with the service: the first time with everything, later
 * with what has changed. One run at a time; whether it was completed is its answer.
 */
export class SyncService {
  private static readonly instance = new SyncService();
  private state: SyncState = {
    lastSyncToken: null,
    lastSyncTime: null,
    isSyncing: false,
    syncProgress: 0,
    syncError: null,
    hasBroughtNews: false,
    newTexts: [],
    deletedMessages: [],
  };
  private duenoDelTestigo: string | null = null;
  private run: SyncRun | null = null;
  private progressCallback: ProgressListener | null = null;

  static getInstance(): SyncService {
    return SyncService.instance;
  }

  /** Reads how far the account has come with the database that is open. */
  async init(ownerId?: string | null): Promise<void> {
    const database = ownerId ? await openDatabaseNumber() : null;
    this.duenoDelTestigo = ownerId || null;
    if (ownerId && database !== null) this.forgetOtherDatabase(ownerId, database);
    const { testigo, cuando } = this.claves();
    this.state.lastSyncToken = storage.getItem(testigo);
    this.state.lastSyncTime = Number.parseInt(storage.getItem(cuando) ?? '', 10) || null;
    logger.messaging.log('[SyncService] Inicializado', !this.needsFullSync());
  }

  sync(resourceTypes = ['all'], options?: SyncOptions): Promise<boolean> {
    return this.needsFullSync()
      ? this.performFullSync(resourceTypes, options)
      : this.performIncrementalSync(resourceTypes);
  }

  needsFullSync(): boolean {
    return this.state.lastSyncToken === null;
  }

  getState(): SyncState {
    return { ...this.state };
  }

  setProgressCallback(callback: ProgressListener): void {
    this.progressCallback = callback;
  }

  /** The run of the one who leaves ends without a result. */
  olvidarLaSesion(): void {
    this.end(this.run);
  }

  performFullSync(resourceTypes = ['all'], options: SyncOptions = {}): Promise<boolean> {
    return this.start('FULL SYNC', (run) => this.fetchEverything(run, resourceTypes, options));
  }

  performIncrementalSync(resourceTypes = ['all']): Promise<boolean> {
    const token = this.state.lastSyncToken;
    if (token) {
      return this.start('INCREMENTAL SYNC', (run) => this.fetchChanges(run, token, resourceTypes));
    }
    logger.messaging.log('[SyncService] No hay sync token, haciendo full sync');
    return this.performFullSync(resourceTypes);
  }

  clearSyncToken(): void {
    for (const key of Object.values(this.claves())) storage.removeItem(key);
    this.state.lastSyncToken = null;
    this.state.lastSyncTime = null;
    logger.messaging.log('[SyncService] Sync token eliminado');
  }

  /** One that was begun anew, or came back, lacks what was synchronised into another. */
  private forgetOtherDatabase(ownerId: string, database: number): void {
    const key = SYNCED_DATABASE_KEY + ownerId;
    // Those of earlier versions have no number.
    if (Number(storage.getItem(key)) === database) return;
    this.clearSyncToken();
    storage.setItem(key, String(database));
  }

  private async start(name: string, work: (run: SyncRun) => Promise<void>): Promise<boolean> {
    const userId = currentAccountId();
    if (this.run?.isCurrent()) {
      logger.messaging.warn('[SyncService] Ya hay una sincronizacion en curso');
      return false;
    }
    // What would be stored then is nobody's, and its token another one's.
    if (!userId || !sameAccount(this.duenoDelTestigo ?? userId, userId)) {
      logger.messaging.warn('[SyncService] Sin cuenta para la que sincronizar');
      return false;
    }
    const run = createSyncRun(userId, (one) => this.run === one);
    this.run = run;
    Object.assign(this.state, {
      isSyncing: true,
      syncProgress: 0,
      syncError: null,
      hasBroughtNews: false,
      newTexts: [],
      deletedMessages: [],
      changedConversations: undefined,
    });
    try {
      await work(run);
      if (this.state.hasBroughtNews) noteRoomOnDisk();
      return true;
    } catch (error) {
      if (run.isCurrent()) {
        logger.messaging.error(`[SyncService] Error en ${name}:`, error);
        this.state.syncError = (error as Error).message;
        tellOfFullDisk(error);
      } else {
        logger.messaging.warn(
          '[SyncService] La cuenta ha cambiado a media sincronización: no se guarda más',
        );
      }
      return false;
    } finally {
      reportHomelessMessages(run);
      this.end(run);
    }
  }

  private end(run: SyncRun | null): void {
    if (this.run !== run) return;
    this.run = null;
    this.state.isSyncing = false;
  }

  private async fetchEverything(
    run: SyncRun,
    resourceTypes: string[],
    options: SyncOptions,
  ): Promise<void> {
    this.updateProgress(0, 'Iniciando sincronizacion...');
    const seenCursors = new Set<string>();
    let conversationsCursor = options.conversationsCursor ?? null;
    let isFirstPage = true;
    let syncToken: string | undefined;
    for (let pages = 1; ; pages += 1) {
      const answer = await this.ask(run, FULL_SYNC, resourceTypes, {
        ...options,
        conversationsCursor,
      });
      if (answer.full_sync) {
        await applyFullSync(answer, run, this.updateProgress, isFirstPage);
        if (answer.meetings) isFirstPage = false;
      }
      syncToken = answer.sync_token || syncToken;
      conversationsCursor = nextCursor(answer, seenCursors, pages);
      if (!conversationsCursor) break;
      await showPart();
      seenCursors.add(conversationsCursor);
      this.updateProgress(Math.min(90, pages * 10), `Sincronizando (pagina ${pages + 1})...`);
    }
    this.saveSyncToken(run, syncToken);
    this.updateProgress(100, 'Sincronizacion completada');
  }

  private async fetchChanges(run: SyncRun, token: string, resourceTypes: string[]): Promise<void> {
    let answer: SyncResponse;
    try {
      answer = await this.ask(run, token, resourceTypes, { messagesLimit: 50 });
    } catch (error) {
      if (!(error as Error).message.includes(SYNC_TOKEN_INVALID)) throw error;
      run.checkAccount();
      logger.messaging.log('[SyncService] Token invalido, haciendo full sync');
      this.clearSyncToken();
      return this.fetchEverything(run, resourceTypes, {});
    }
    if (answer.has_more) {
      logger.messaging.warn(
        '[SyncService] La respuesta no cabía entera: se pide el sync completo, que sí pagina',
      );
      return this.fetchEverything(run, resourceTypes, {});
    }
    if (answer.full_sync) await applyFullSync(answer, run, this.updateProgress);
    else {
      await applyDeltaSync(answer, run);
      const { newTexts, deletedMessages, changedConversations } = run;
      Object.assign(this.state, { newTexts, deletedMessages, changedConversations });
    }
    this.saveSyncToken(run, answer.sync_token);
    await this.backfillMeetings(run);
  }

  /** For who signs in again, or has no list of meeting chats yet. The next run tries again. */
  private async backfillMeetings(run: SyncRun): Promise<void> {
    // The list may hold some already, which have changed meanwhile.
    if (storage.getItem(MEETINGS_LISTED_KEY + run.userId)) return;
    try {
      const answer = await this.ask(run, FULL_SYNC, ['meetings']);
      if (answer.has_more) {
        logger.messaging.warn(
          '[SyncService] El backfill de reuniones no cabía en una respuesta: se deja para el sync completo',
        );
      } else if (answer.meetings) {
        applySyncMeetingList(listOf<SyncMeeting>(answer.meetings), run, false);
      }
    } catch (error) {
      logger.messaging.warn('[SyncService] No se pudo rellenar reuniones, se reintentará', error);
    }
  }

  private async ask(
    run: SyncRun,
    ...request: Parameters<typeof callSyncEndpoint>
  ): Promise<SyncResponse> {
    run.askedAt = Date.now();
    const answer = await callSyncEndpoint(...request);
    run.checkAccount();
    if (answer.server_time) learnServiceClock(answer.server_time, run.askedAt);
    run.answeredAt = answer.server_time ?? serviceNow();
    this.state.hasBroughtNews ||= bringsNews(answer);
    return answer;
  }

  /** Only after everything that came with the token is stored: it would never come again. */
  private saveSyncToken(run: SyncRun, token: string | undefined): void {
    run.checkAccount();
    if (!token) {
      logger.messaging.warn('[SyncService] sync_token vacio, no se guarda');
      return;
    }
    const { testigo, cuando } = this.claves();
    const time = Date.now();
    storage.setItem(testigo, token);
    storage.setItem(cuando, String(time));
    this.state.lastSyncToken = token;
    this.state.lastSyncTime = time;
    logger.messaging.log('[SyncService] Sync token guardado');
  }

  private readonly updateProgress: ProgressListener = (percent, text) => {
    this.state.syncProgress = percent;
    this.progressCallback?.(percent, text);
    logger.messaging.log(`[SyncService] Progreso: ${percent.toFixed(0)}% - ${text}`);
  };

  private claves() {
    return syncKeyNames(this.duenoDelTestigo);
  }
}

export const syncService = SyncService.getInstance();

/** Null after the last page. */
function nextCursor(answer: SyncResponse, seen: Set<string>, pages: number): string | null {
  const { full_sync, has_more, conversations_cursor: cursor } = answer;
  if (!full_sync || !has_more || !cursor) return null;
  if (seen.has(cursor)) {
    logger.messaging.warn('[SyncService] El cursor se repite: se corta la paginacion', pages);
    return null;
  }
  if (pages >= MAX_PAGES) {
    logger.messaging.warn('[SyncService] Demasiadas paginas de sync: se corta', pages);
    return null;
  }
  return cursor;
}
