import {
  clearFirstLoadFailed,
  languageDetection,
  markFirstLoadFailed,
  setPreferredLanguageGetter,
  showPart,
  syncService,
  useMessagesStore,
} from '../../conversations';
import { logger } from '../../core/log';
import { AuthStore, currentAccountId, sameAccount } from '../../core/session';
import { callSocketService, messagingSocketService } from '../../core/sockets';
import { MeetingsStore, RecordingUploader } from '../../meetings';
import { ContactsStore, GroupsStore } from '../../people';
import { tellOfNumbers } from '../../phone';
import { repairReadState, repairSelfChat } from '../reset';
import { clearStartupDone, markStartupDone } from '../startupDone';
import { LocalDataStore, openLocalData } from './localData';
import { listChangedGroups, showNews } from './showNews';

/** As much as a list and its chats show at first. */
export const FIRST_SYNC = [['all'], { messagesLimit: 50 }] as const satisfies Parameters<
  typeof syncService.sync
>;

interface StartupRun {
  accountId: string | null;
  /** Never rejects. */
  end: Promise<void>;
}

let startupRun: StartupRun | undefined;

/**
 * Brings the main window to life for the account, once; who comes later shares that run. Answers how
 * to take the listeners of the stores away again.
 */
export function startMainWindow(accountId: string | null): () => void {
  const listeners = createStoreListeners();
  if (startupRun && sameAccount(startupRun.accountId, accountId)) {
    logger.general.info('[App] Inicialización ya en progreso, reutilizando promesa...');
    startupRun.end.then(listeners.add).catch((error) => {
      logger.general.error('[App] La inicialización compartida falló; sin oyentes:', error);
    });
  } else {
    const run: StartupRun = { accountId, end: Promise.resolve() };
    startupRun = run;
    // The person may sign out in the middle, and even come back before the run would have ended.
    const isCurrent = () => startupRun === run && sameAccount(currentAccountId(), accountId);
    run.end = start(accountId, listeners.add, isCurrent);
  }
  return listeners.remove;
}

/** The next signed-in account gets a start of its own. */
export function forgetStartup(): void {
  startupRun = undefined;
  LocalDataStore.setState({ phase: 'open' });
  clearStartupDone();
}

async function start(
  accountId: string | null,
  addStoreListeners: () => void,
  isCurrent: () => boolean,
): Promise<void> {
  /** What follows the wait is for this account only. */
  async function still<Value>(work: Promise<Value>): Promise<Value> {
    const value = await work;
    if (!isCurrent()) throw new Error('ACCOUNT_CHANGED');
    return value;
  }

  /** What this computer holds is there to read, whatever the service still has to tell. */
  async function showStored(loadList: () => Promise<void>): Promise<void> {
    await still(GroupsStore.getState().loadGroups());
    await still(loadList());
    if (useMessagesStore.getState().conversations.length > 0) markStartupDone();
  }

  try {
    setPreferredLanguageGetter(() => AuthStore.getState().user?.preferredLanguage);
    // While there is nothing yet to press.
    void languageDetection.prepare();
    const isOpen = !accountId || openLocalData(accountId, { isCurrent, onShut: markStartupDone });
    if (!(await isOpen)) return;
    addStoreListeners();
    RecordingUploader.cerrarLoQueQuedoAbierto().catch((error) => {
      logger.general.warn('[App] No se sabe si quedó una grabación abierta:', error);
    });
    // Both take back how far the account has synchronised, before that is read.
    repairReadState(accountId);
    await still(repairSelfChat(accountId));
    await still(syncService.init(accountId));
    await showStored(() => useMessagesStore.getState().loadConversations());
    showPart.handIn(() => showStored(showNews).catch(() => {}));

    await still(callSocketService.connect());
    const kind = syncService.needsFullSync() ? 'completa' : 'incremental';
    logger.general.info(`[App] Sincronización ${kind}`);
    const isSynced = await still(syncService.sync(...FIRST_SYNC));
    if (!isSynced) {
      logger.general.warn('[App] Sincronizacion fallo, continuando con datos locales');
    }
    if (isListOutdated()) await still(showNews());
    if (isSynced) clearFirstLoadFailed();
    else markFirstLoadFailed();
    markStartupDone();

    await still(listChangedGroups(() => GroupsStore.getState().init()));
    const isConnected = messagingSocketService.isConnected();
    logger.general.info('[App] Mensajería:', isConnected, messagingSocketService.getSocketId());
    logger.general.info('[App] Inicializacion completa');
  } catch (error) {
    if (isCurrent()) logger.general.error('[App] Error en inicializacion:', error);
  } finally {
    if (isCurrent()) markStartupDone();
  }
}

/** Building a long list anew costs a frame or two, which nobody should see for nothing. */
export function isListOutdated(): boolean {
  const { laPrimeraCargaFallo, error } = useMessagesStore.getState();
  return syncService.getState().hasBroughtNews || laPrimeraCargaFallo || error !== null;
}

/** Those who ask for them may be gone before they can be added. */
function createStoreListeners() {
  let hasEnded = false;
  let removers: (() => void)[] = [];
  return {
    add() {
      if (hasEnded) return;
      const stores = [useMessagesStore, GroupsStore, ContactsStore, MeetingsStore];
      removers = [
        ...stores.map((store) => store.getState().setupSocketListeners()),
        tellOfNumbers(),
      ];
    },
    remove() {
      hasEnded = true;
      for (const remove of removers) remove();
    },
  };
}
