import { logger } from '../../core/log';
import { useMessagesStore } from './messagesStore';

/** With something to show, nobody has to know that the service did not answer. */
export function markFirstLoadFailed(): void {
  if (useMessagesStore.getState().conversations.length > 0) return;
  logger.general.warn('[App] Sin datos locales y sin sincronización: la lista lo dirá');
  useMessagesStore.setState({ laPrimeraCargaFallo: true });
}

export function clearFirstLoadFailed(): void {
  if (useMessagesStore.getState().laPrimeraCargaFallo) {
    useMessagesStore.setState({ laPrimeraCargaFallo: false });
  }
}
