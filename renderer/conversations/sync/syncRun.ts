import { logger } from '../../core/log';
import { currentAccountId, sameAccount } from '../../core/session';
import { senderPreferredLanguage } from '../languages';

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
  /** Asked for once of each sender. Rejects when the contacts can't be had. */
  languageOf(senderId: string): Promise<string | undefined>;
  /** How old the latest answer is, by the service's clock. */
  answeredAt: number;
  /** Messages that belong to no conversation here. */
  homeless: number;
}

export function createSyncRun(userId: string, isLatest: (run: SyncRun) => boolean): SyncRun {
  const languages = new Map<string, Promise<string | undefined>>();
  const run: SyncRun = {
    userId,
    isCurrent: () => isLatest(run) && sameAccount(currentAccountId(), userId),
    checkAccount() {
      if (!run.isCurrent()) throw new Error('ACCOUNT_CHANGED');
    },
    languageOf(senderId) {
      const language = languages.get(senderId) ?? senderPreferredLanguage(senderId);
      languages.set(senderId, language);
      return language;
    },
    answeredAt: Date.now(),
    homeless: 0,
  };
  return run;
}

export function reportHomelessMessages({ homeless }: SyncRun): void {
  if (homeless === 0) return;
  logger.messaging.warn(
    `[SyncService] ${homeless} mensajes sin conversación (el chat de las reuniones viaja sin dueño; se leen de su propia ruta)`,
  );
}
