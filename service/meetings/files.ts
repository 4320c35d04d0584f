import type { Data } from '../data';
import { type Answer, ok, refuse } from '../http';
import type { MeetingChat } from './chat';
import { MEETING_FILE_PATH } from './filePath';
import { mayAttach, mayChat } from './rights';

export type MeetingFiles = ReturnType<typeof createMeetingFiles>;

export function createMeetingFiles({ files, meetingChats, together }: Data, chat: MeetingChat) {
  return {
    /** Keeps a file for everybody in the meeting. */
    async receive(identity: string, meetingId: string, file: File): Promise<Answer> {
      const place = chat.enter(meetingId, identity);
      if (typeof place === 'string') return refuse(403, place, { success: false });
      const { meeting, person } = place;
      if (!mayAttach(meeting, person)) {
        const closed = mayChat(meeting, person) ? 'files_closed' : 'chat_closed';
        return refuse(403, closed, { success: false });
      }
      const type = file.type || 'application/octet-stream';
      const content = new Uint8Array(await file.arrayBuffer());
      const fileId = together(() => {
        const id = files.add({ name: file.name, type, content }, []);
        meetingChats.addFile(id, meetingId, identity);
        return id;
      });
      return ok({
        file_id: fileId,
        file_url: MEETING_FILE_PATH + fileId,
        thumbnail_url: null,
        expires_at: null,
        metadata: { filename: file.name, file_size: file.size, mime_type: type },
      });
    },
  };
}
