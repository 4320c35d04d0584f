import { logger } from '../../../core/log';
import { parseMeetingFileInfo } from './readMessages';
import type { MeetingChatAttachment, MeetingFileInfo } from './records';
import { askMeetingChat, readJson } from './request';

const FILE_INFO_TIMEOUT_MS = 8000;

/** The next person gets new ones: what was still being asked for this one ends in the old. */
let known = new Map<string, MeetingFileInfo>();
let asked = new Map<string, Promise<MeetingFileInfo | undefined>>();

export function cachedMeetingFileInfo(fileId: string): MeetingFileInfo | undefined {
  return known.get(fileId);
}

/** Never rejects. What could not be read is asked for again the next time. */
export async function getMeetingFileInfo(fileId: string): Promise<MeetingFileInfo | undefined> {
  const [infos, requests] = [known, asked];
  const info = infos.get(fileId);
  if (info) return info;
  const running = requests.get(fileId);
  if (running) return running;
  const request = fetchInfo(fileId)
    .then((found) => {
      if (found) infos.set(fileId, found);
      return found;
    })
    .finally(() => requests.delete(fileId));
  requests.set(fileId, request);
  return request;
}

/** Whoever has just sent a file need not ask what it is. */
export function seedMeetingFileInfo(attachment: MeetingChatAttachment): void {
  const { fileId, name, size, mimeType, expiresAt } = attachment;
  if (!fileId || !name) return;
  known.set(fileId, { id: fileId, name, size, mimeType, expiresAt, expired: false });
}

export function clearMeetingFileInfoCache(): void {
  known = new Map();
  asked = new Map();
}

async function fetchInfo(fileId: string): Promise<MeetingFileInfo | undefined> {
  try {
    const answer = await askMeetingChat(`/messaging/files/${encodeURIComponent(fileId)}/info`, {
      timeoutMs: FILE_INFO_TIMEOUT_MS,
    });
    return parseMeetingFileInfo(await readJson(answer));
  } catch (error) {
    logger.messaging.warn('[ChatReunión] No se pudo preguntar por el archivo:', error);
    return undefined;
  }
}
