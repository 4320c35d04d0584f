import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { parseMeetingRef } from '../../../core/meetings';
import { type LobbySocket, LobbySocketSession } from './LobbySocketSession';

interface GuestMeetingHandlers {
  onAdmitted(payload: unknown): void;
  onDenied(payload: unknown): void;
  onUpdated(): void;
  onEnded(): void;
}

/** What the service tells a guest of their meeting, as long as they have a pass. */
export function useGuestMeetingEvents(
  socketToken: string | undefined,
  meetingId: string,
  handlers: GuestMeetingHandlers,
) {
  const socket = useRef<LobbySocket>(undefined);
  const [connection, setConnection] = useState({ isConnected: false, hasConnected: false });
  const admitted = useEffectEvent(handlers.onAdmitted);
  const denied = useEffectEvent(handlers.onDenied);
  const updated = useEffectEvent(handlers.onUpdated);
  const ended = useEffectEvent(handlers.onEnded);

  useEffect(() => {
    if (!socketToken) return;
    const isMine = (payload: unknown) => parseMeetingRef(payload)?.meetingId === meetingId;
    const session = LobbySocketSession(socketToken, {
      onAdmitted: (payload) => admitted(payload),
      onDenied: (payload) => denied(payload),
      onMeetingUpdated: (payload) => isMine(payload) && updated(),
      onMeetingEnded: (payload) => isMine(payload) && ended(),
      onConnectionChange: (isConnected) =>
        setConnection(({ hasConnected }) => ({
          isConnected,
          hasConnected: hasConnected || isConnected,
        })),
    });
    socket.current = session;
    return () => session.close();
  }, [socketToken, meetingId]);

  return { ...connection, retrySocket: () => socket.current?.retryNow() };
}
