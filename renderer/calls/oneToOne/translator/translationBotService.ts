import { TRANSLATION_BOT_TIMEOUT } from '../../../core/constants';
import { logger } from '../../../core/log';
import { addListeners, type CallEvents, callSocketService } from '../../../core/sockets';
import { isSameSession } from '../callStore';
import { EventCache } from './eventCache';

type ReadyEvent = CallEvents['translation_bot_ready'];

/**
 * Knows whether the translator of a call has come. It may come while the window of the call is still
 * opening, so each window listens from its first moment.
 */
export class TranslationBotService {
  private static readonly instance = new TranslationBotService();
  private readonly cache = new EventCache();
  private readonly stopListening = addListeners<CallEvents>(callSocketService, {
    translation_bot_ready: (event) =>
      this.cache.set(readyKey(event?.call_session_id), 'translation_bot_ready', event),
    translation_bot_error: (event) =>
      this.cache.set(errorKey(event?.call_session_id), 'translation_bot_error', event),
  });

  static getInstance(): TranslationBotService {
    return TranslationBotService.instance;
  }

  constructor() {
    logger.translation.log('🤖 [TranslationBotService] Initialized');
  }

  /** Rejects when the translator fails or does not come in time. */
  async waitForBot(callSessionId: string, timeout = TRANSLATION_BOT_TIMEOUT): Promise<ReadyEvent> {
    const ready = this.cache.get(readyKey(callSessionId));
    if (ready) return ready.data as ReadyEvent;
    if (this.cache.has(errorKey(callSessionId))) {
      throw new Error('Translation bot error (from cache)');
    }
    let stopWaiting = () => {};
    try {
      return await new Promise<ReadyEvent>((resolve, reject) => {
        const isOurs = (event: ReadyEvent) => isSameSession(event.call_session_id, callSessionId);
        const removeListeners = addListeners<CallEvents>(callSocketService, {
          translation_bot_ready: (event) => isOurs(event) && resolve(event),
          translation_bot_error: (event) =>
            isOurs(event) && reject(new Error('Translation bot error')),
        });
        const timer = setTimeout(() => reject(new Error('Translation bot timeout')), timeout);
        stopWaiting = () => {
          clearTimeout(timer);
          removeListeners();
        };
      });
    } finally {
      stopWaiting();
    }
  }

  clearCallCache(callSessionId: string): void {
    this.cache.delete(readyKey(callSessionId));
    this.cache.delete(errorKey(callSessionId));
  }

  clearAllCache(): void {
    this.cache.clear();
  }

  destroy(): void {
    this.stopListening();
    this.cache.destroy();
  }
}

export const translationBotService = TranslationBotService.getInstance();

function readyKey(callSessionId: string | undefined): string {
  return `translation_bot_ready_${callSessionId?.toLowerCase()}`;
}

function errorKey(callSessionId: string | undefined): string {
  return `translation_bot_error_${callSessionId?.toLowerCase()}`;
}
