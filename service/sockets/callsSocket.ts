import type { Users } from '../data';
import type { PresenceBook } from './presence';
import { listen, type ServiceSocket, type Sockets } from './sockets';

interface Needs {
  users: Users;
  presence: PresenceBook;
  /** Who of the people that this one knows is there. */
  onlineFor(userId: string): { id: string; active: boolean }[];
  /** The last window of a device is gone, for a moment or for good. */
  onDeviceGone(sessionId: string): void;
  /** Shows the other person of a call who is talking. */
  tellSpeaking(callId: string, userId: string, isSpeaking: boolean): void;
}

export function serveCallsSocket({ calls, events }: Sockets, needs: Needs): void {
  const { users, presence, onlineFor, onDeviceGone, tellSpeaking } = needs;
  calls.on('connection', (socket: ServiceSocket) => {
    const { userId, sessionId } = socket.data;
    socket.on('disconnect', () => {
      presence.leave(userId, socket.id);
      if (!events.isConnected(sessionId)) onDeviceGone(sessionId);
    });

    listen(socket, 'user_status_update', (update) => {
      if (typeof update.isOnline !== 'boolean') return;
      const active = typeof update.active === 'boolean' ? update.active : undefined;
      presence.announce(userId, socket.id, { isOnline: update.isOnline, active });
    });

    listen(socket, 'user_speaking', ({ call_session_id: callId, is_speaking: isSpeaking }) => {
      if (typeof callId === 'string') tellSpeaking(callId, userId, isSpeaking === true);
    });

    listen(socket, 'get_online_users', () => {
      const list = onlineFor(userId).map(({ id, active }) => ({
        id,
        user_id: id,
        username: users.byId(id)?.username ?? '',
        active,
      }));
      socket.emit('online_users_list', { users: list });
    });
  });
}
