import type { Files, Groups, Users } from '../data';
import { bytes, ok, type Router, refuse } from '../http';

const MESSAGE_TYPES = ['image', 'video', 'audio', 'document'];
const DOWNLOAD_PATH = '/api/files/download/';

interface Needs {
  files: Files;
  groups: Groups;
  users: Users;
}

/** Where a page finds a chat file. Without the origin, so that it holds wherever the service runs. */
export function fileAddress(fileId: string): string {
  return DOWNLOAD_PATH + fileId;
}

export function addFileCalls(router: Router, { files, groups, users }: Needs): void {
  router.signedIn('POST', '/api/files/upload', async ({ user, readForm }) => {
    const form = await readForm();
    const file = form.get('file');
    if (!(file instanceof File)) return refuse(400, 'NO_FILE');
    if (!MESSAGE_TYPES.includes(String(form.get('message_type')))) {
      return refuse(400, 'INVALID_MESSAGE_TYPE');
    }
    const groupId = form.get('group_id');
    const target = String(groupId || form.get('receiver_id'));
    const isAllowed = groupId ? groups.member(target, user.id) : users.byId(target);
    if (!isAllowed) return refuse(403, 'FORBIDDEN');

    const type = file.type || 'application/octet-stream';
    const content = new Uint8Array(await file.arrayBuffer());
    const fileId = files.add({ name: file.name, type, content }, [user.id, target]);
    return ok({
      file_id: fileId,
      file_url: fileAddress(fileId),
      thumbnail_url: null,
      metadata: { filename: file.name, file_size: file.size, mime_type: type },
      expires_at: null,
    });
  });

  router.signedIn('GET', `${DOWNLOAD_PATH}:id`, ({ user, params }) => {
    const fileId = params.id ?? '';
    const file = files.mayRead(fileId, user.id) ? files.read(fileId) : undefined;
    if (!file) return refuse(404, 'NOT_FOUND');
    return bytes(file.content, file.type, {
      // A page that somebody sent must never run as one of this origin's.
      'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(file.name)}`,
    });
  });
}
