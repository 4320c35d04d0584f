import { withinTime } from '../../core/helpers';
import { logger } from '../../core/log';
import { currentAccountId, sameAccount } from '../../core/session';
import { untilContactsKnown } from '../../people';

/** A service that is slow to name the contacts must not keep the messages from being stored. */
const CONTACTS_WAIT_MS = 2000;

/** One synchronisation, from its first request to its end. */
export interface SyncRun {
  /** Whose data it brings. */
  readonly userId: string;
  /** Until the person leaves, or another run takes its place. */
  isCurrent(): boolean;
  /**
   * Throws once the run is no longer current. Asked before everything that is written: the open
   * database may be that of the next account by then, and two accounts can share conversations.
   */
  checkAccount(): void;
  /** They tell in which language people write. Waits a moment for them, and never rejects. */
  untilContactsKnown(): Promise<unknown>;
  /** When the latest question was asked, by this computer's clock. */
  askedAt: number;
  /** How old the latest answer is, by the service's clock. */
  answeredAt: number;
  /** Messages that belong to no conversation here. */
  homeless: number;
  /** The ids of messages whose words are new here. */
  readonly newTexts: string[];
  /** The ids of messages that were taken back. */
  readonly deletedMessages: string[];
  /** The ids of chats with one person in which something is new. */
  readonly changedConversations: string[];
}

export function createSyncRun(userId: string, isLatest: (run: SyncRun) => boolean): SyncRun {
  let contacts: Promise<unknown> | undefined;
  const run: SyncRun = {
    userId,
    isCurrent: () => isLatest(run) && sameAccount(currentAccountId(), userId),
    checkAccount() {
      if (!run.isCurrent()) throw new Error('ACCOUNT_CHANGED');
    },
    untilContactsKnown() {
      contacts ??= withinTime(untilContactsKnown(), CONTACTS_WAIT_MS).catch(() => {});
      return contacts;
    },
    askedAt: Date.now(),
    answeredAt: Date.now(),
    homeless: 0,
    newTexts: [],
    deletedMessages: [],
    changedConversations: [],
  };
  return run;
}

export function reportHomelessMessages({ homeless }: SyncRun): void {
  if (homeless === 0) return;
  logger.messaging.warn(
    `[SyncService] ${homeless} mensajes sin conversación (el chat de las reuniones viaja sin dueño; se leen de su propia ruta)`,
  );
}
