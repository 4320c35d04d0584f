/*
 * Takes in files for chats and meetings, and hands chat files back to those who may read them. An
 * upload that names a meeting goes on to `meetingFiles`; any other is stored together with the ids
 * of its sender and its target, and a download asks `mayRead` before it reads the content.
 */
import type { Files, Groups, StoredFile, Users } from '../data';
import { type Answer, bytes, ok, type Router, refuse } from '../http';
import type { MeetingFiles, Visitors } from '../meetings';

const MESSAGE_TYPES = ['image', 'video', 'audio', 'document'];
const DOWNLOAD_PATH = '/api/files/download/';

interface Needs {
  files: Files;
  groups: Groups;
  users: Users;
  visitors: Visitors;
  meetingFiles: MeetingFiles;
}

/** Where a page finds a chat file. Without the origin, so that it holds wherever the service runs. */
export function fileAddress(fileId: string): string {
  return DOWNLOAD_PATH + fileId;
}

/** A page that somebody sent must never run as one of this origin's. */
export function sendFile({ content, type, name }: Omit<StoredFile, 'created_at'>): Answer {
  // The starred form carries UTF-8 in percent signs: `año 1.txt` becomes `a%C3%B1o%201.txt`. As an
  // attachment the file is saved, not shown.
  const disposition = `attachment; filename*=UTF-8''${encodeURIComponent(name)}`;
  return bytes(content, type, { 'Content-Disposition': disposition });
}

export function addFileCalls(router: Router, needs: Needs): void {
  const { files, groups, users, visitors, meetingFiles } = needs;

  const receive = visitors.admit(async ({ visitor, readForm }) => {
    const form = await readForm();
    const file = form.get('file');
    // A missing field gives null and a plain text field a string; both are refused here.
    if (!(file instanceof File)) return refuse(400, 'NO_FILE');
    if (!MESSAGE_TYPES.includes(String(form.get('message_type')))) {
      return refuse(400, 'INVALID_MESSAGE_TYPE');
    }
    const meetingId = form.get('meeting_id');
    // Must come before the account is asked for, because guests of a meeting have no `user`.
    if (meetingId) return meetingFiles.receive(visitor.identity, String(meetingId), file);
    const { user } = visitor;
    if (!user) return refuse(403, 'FORBIDDEN');
    const groupId = form.get('group_id');
    const target = String(groupId || form.get('receiver_id'));
    const isAllowed = groupId ? groups.member(target, user.id) : users.byId(target);
    if (!isAllowed) return refuse(403, 'FORBIDDEN');

    const type = file.type || 'application/octet-stream';
    const content = new Uint8Array(await file.arrayBuffer());
    // For a group the second id is the group's own, not those of its members.
    const fileId = files.add({ name: file.name, type, content }, [user.id, target]);
    return ok({
      file_id: fileId,
      file_url: fileAddress(fileId),
      thumbnail_url: null,
      metadata: { filename: file.name, file_size: file.size, mime_type: type },
      expires_at: null,
    });
  });
  router.open('POST', '/api/files/upload', receive);

  router.signedIn('GET', `${DOWNLOAD_PATH}:id`, ({ user, params }) => {
    const fileId = params.id ?? '';
    // A file that one may not read gets the same answer as one that doesn't exist.
    const file = files.mayRead(fileId, user.id) ? files.read(fileId) : undefined;
    return file ? sendFile(file) : refuse(404, 'NOT_FOUND');
  });
}
