import type { Data } from '../data';
import { ok, type Router, refuse } from '../http';
import { sendFile } from '../messaging';
import type { MeetingChat } from './chat';
import { MEETING_FILE_PATH } from './filePath';
import type { Visitors } from './visitors';

const DEFAULT_PAGE_SIZE = 50;
const MAX_PAGE_SIZE = 100;
const NOT_FOUND = refuse(404, 'NOT_FOUND');

interface Needs {
  data: Data;
  chat: MeetingChat;
  visitors: Visitors;
}

/** What the chat of a meeting reads. */
export function addMeetingChatRequests(router: Router, { data, chat, visitors }: Needs): void {
  const { files, meetingChats } = data;
  const { maySee } = chat;

  /** A file of a chat that the visitor may see. */
  function findFile(id: string, identity: string) {
    const place = meetingChats.file(id);
    const file = place && maySee(place.meeting_id, identity) && files.read(id);
    return file ? { place, file } : null;
  }

  router.open(
    'GET',
    '/api/messaging/meetings/:id/messages',
    visitors.admit(({ visitor, params, query }) => {
      const meetingId = params.id ?? '';
      if (!maySee(meetingId, visitor.identity)) return NOT_FOUND;
      const number = (name: string, otherwise: number) =>
        Math.max(0, Math.trunc(Number(query.get(name) ?? otherwise)) || 0);
      const limit = Math.min(number('limit', DEFAULT_PAGE_SIZE), MAX_PAGE_SIZE);
      const page = {
        meeting: meetingId,
        user: visitor.identity,
        limit,
        offset: number('offset', 0),
      };
      return ok({ messages: chat.history(page) });
    }),
  );

  router.open(
    'GET',
    '/api/messages/:id/read-by',
    visitors.admit(({ visitor, params }) => {
      const message = meetingChats.byId(params.id ?? '');
      if (!message || !maySee(message.meeting_id, visitor.identity)) return NOT_FOUND;
      return ok({ read_by: meetingChats.readBy(message.id) });
    }),
  );

  router.open(
    'GET',
    '/api/messaging/files/:id/info',
    visitors.admit(({ visitor, params }) => {
      const id = params.id ?? '';
      const found = findFile(id, visitor.identity);
      if (!found) return NOT_FOUND;
      const { place, file } = found;
      return ok({
        file: {
          id,
          file_name: file.name,
          file_size: file.content.length,
          mime_type: file.type,
          uploaded_at: file.created_at,
          expires_at: null,
          is_expired: false,
          file_exists: true,
          ...place,
        },
      });
    }),
  );

  router.open(
    'GET',
    `${MEETING_FILE_PATH}:id`,
    visitors.admit(({ visitor, params }) => {
      const found = findFile(params.id ?? '', visitor.identity);
      return found ? sendFile(found.file) : NOT_FOUND;
    }),
  );
}
