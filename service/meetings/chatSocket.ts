import { isAboutMeeting, listen, type ServiceSocket } from '../sockets';
import type { MeetingChat } from './chat';

/** What people and guests say over the messaging socket in the chat of a meeting. */
export function serveMeetingChat(socket: ServiceSocket, chat: MeetingChat): void {
  const { userId } = socket.data;
  const on = (event: string, handle: (payload: Record<string, unknown>) => void) =>
    listen(socket, event, (payload) => {
      if (isAboutMeeting(payload)) handle(payload);
    });

  on('send_message', (record) => {
    const error = chat.send(userId, record);
    if (error) socket.emit('message_error', { message_id: record.id, error });
  });
  on('delete_message', ({ message_id }) => chat.remove(userId, String(message_id)));
  on('message_read', ({ meeting_id, message_ids }) =>
    chat.markRead(userId, meeting_id, message_ids),
  );
  for (const event of ['meeting_typing', 'meeting_stop_typing']) {
    on(event, ({ meeting_id }) => chat.tellTyping(userId, meeting_id, event));
  }
}
