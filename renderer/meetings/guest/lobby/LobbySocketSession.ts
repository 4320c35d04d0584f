import { setSocketGuestToken } from '../../../core/session';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../../core/sockets';

export interface LobbyHandlers {
  onAdmitted(payload: unknown): void;
  onDenied(payload: unknown): void;
  onMeetingUpdated(payload: unknown): void;
  /** Also when it was called off. */
  onMeetingEnded(payload: unknown): void;
  onConnectionChange(connected: boolean): void;
}

export interface LobbySocket {
  close(): void;
  /** Doesn't wait for the next try. */
  retryNow(): void;
}

export const GUEST_SOCKET_RETRY_DELAYS_MS = [1000, 2000, 4000, 8000, 15_000];

/**
 * A guest's line to the service, from the lobby to the end of their stay. One that breaks comes back by
 * itself; one that never came about is tried here until it is closed.
 */
export function LobbySocketSession(guestJwt: string, handlers: LobbyHandlers): LobbySocket {
  const { onConnectionChange } = handlers;
  let isClosed = false;
  let failures = 0;
  let attempts = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  setSocketGuestToken(guestJwt);
  const stopListening = addListeners<MessagingEvents>(messagingSocketService, {
    meeting_guest_admitted: handlers.onAdmitted,
    meeting_guest_denied: handlers.onDenied,
    meeting_updated: handlers.onMeetingUpdated,
    meeting_ended: handlers.onMeetingEnded,
    meeting_cancelled: handlers.onMeetingEnded,
    connect() {
      failures = 0;
      clearTimeout(retry);
      onConnectionChange(true);
    },
    disconnect: () => onConnectionChange(false),
  });

  const open = async () => {
    clearTimeout(retry);
    attempts += 1;
    const attempt = attempts;
    try {
      await messagingSocketService.connect();
    } catch (failure) {
      if (isClosed || attempt !== attempts) return;
      console.warn('[Invitado] No se pudo abrir el socket:', failure);
      onConnectionChange(false);
      retry = setTimeout(openUnlessConnected, GUEST_SOCKET_RETRY_DELAYS_MS.at(failures) ?? 15_000);
      failures += 1;
    }
  };
  const openUnlessConnected = () => {
    if (!isClosed && !messagingSocketService.isConnected()) void open();
  };
  void open();

  return {
    close() {
      isClosed = true;
      clearTimeout(retry);
      stopListening();
      messagingSocketService.disconnect();
      setSocketGuestToken();
    },
    retryNow() {
      failures = 0;
      openUnlessConnected();
    },
  };
}
