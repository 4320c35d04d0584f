import type { Contacts, Groups, Messages, Users } from '../data';
import type { Conversations } from '../messaging';
import { listen, type ServiceSocket, type Sockets } from './sockets';

interface Needs {
  users: Users;
  contacts: Contacts;
  groups: Groups;
  messages: Messages;
  conversations: Conversations;
  /** Calls of groups that this person can still answer. */
  groupCallsRingingFor(userId: string): object[];
  /** Hears what is said in the chats of meetings, and tells of one that begins. */
  serveMeetings(socket: ServiceSocket): void;
}

/** Whether an event is about the chat of a meeting. */
export function isAboutMeeting(payload: Record<string, unknown>): boolean {
  return payload.conversation_type === 'meeting' || Boolean(payload.meeting_id);
}

export function serveMessagingSocket({ messaging, events }: Sockets, needs: Needs): void {
  const { users, contacts, groups, messages, conversations, serveMeetings } = needs;
  const { groupCallsRingingFor } = needs;

  messaging.on('connection', (socket: ServiceSocket) => {
    const { userId, sessionId, isGuest } = socket.data;
    serveMeetings(socket);
    // Guests have a meeting here, and nothing else.
    if (isGuest) return;

    const on = (event: string, handle: Parameters<typeof listen>[2]) =>
      listen(socket, event, (payload) => {
        if (!isAboutMeeting(payload)) handle(payload);
      });

    on('send_message', (record) => {
      const sender = users.byId(userId);
      if (!sender) return;
      const result = conversations.send(sender, record);
      if (!result.ok) {
        const event = result.isGroup ? 'group_message_error' : 'message_error';
        socket.emit(event, { message_id: record.id, error: result.error });
        return;
      }
      const { message, isNew } = result;
      const event = message.group_id ? 'group_message_sent' : 'message_sent';
      // A repeat may name another time than the first, which counts for everybody.
      socket.emit(event, { message_id: message.id, sent_at: message.sent_at });
      if (isNew) conversations.relay(message, sessionId);
    });
    on('message_delivered', ({ message_id }) => {
      conversations.markDelivered(userId, String(message_id));
    });
    on('message_read', ({ message_id }) => conversations.markRead(userId, String(message_id)));
    on('delete_message', ({ message_id }) => {
      if (typeof message_id === 'string') conversations.remove(userId, message_id, sessionId);
    });

    const username = () => users.byId(userId)?.username ?? '';
    for (const [event, notice] of [
      ['typing', 'user_typing'],
      ['stop_typing', 'user_stop_typing'],
    ] as const) {
      on(event, ({ target_id }) => {
        if (typeof target_id !== 'string' || contacts.isBlocked(target_id, userId)) return;
        events.messaging([target_id], notice, { user_id: userId, username: username() });
      });
    }
    on('group_typing', ({ group_id }) => {
      if (typeof group_id !== 'string' || !groups.member(group_id, userId)) return;
      const others = groups.members(group_id).filter(({ user_id }) => user_id !== userId);
      const receivers = contacts.reached(
        userId,
        others.map(({ user_id }) => user_id),
      );
      const payload = { group_id, user_id: userId, username: username() };
      events.messaging(receivers, 'member_typing', payload);
    });

    on('app_state_change', ({ state }) => {
      const isKnown = state === 'foreground' || state === 'background';
      if (isKnown) socket.emit('app_state_confirmed', { state });
      else socket.emit('app_state_error', { error: 'unknown_state' });
    });

    // Also after a resumed connection: the receipts for what it brought may have been lost.
    socket.emit('pending_messages', {
      messages: messages.undelivered(userId).map(conversations.toWire),
    });
    socket.emit('last_read_sync', {
      reader_id: null,
      last_reads: conversations.lastReads(userId),
    });
    for (const call of groupCallsRingingFor(userId)) socket.emit('group_call_started', call);
  });
}
