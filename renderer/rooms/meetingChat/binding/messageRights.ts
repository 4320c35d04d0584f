import type { ChatItem } from '../../../chat';
import { isOrganizerOrCopresenter, type MeetingRole } from '../../../core/meetings';

const MEETING_EDIT_WINDOW_MS = 15 * 60 * 1000;

interface MeetingWriter {
  id: string;
  rol?: MeetingRole;
  puedeEscribir: boolean;
}

/** One's own; those who lead the meeting take away anybody's. */
export function canDeleteMeetingMessage(authorId: string, me: MeetingWriter): boolean {
  if (!me.id || !authorId || !me.puedeEscribir) return false;
  return me.id === authorId || isOrganizerOrCopresenter(me.rol);
}

/** One's own texts, for a quarter of an hour. */
export function canEditMeetingMessage(
  { author, attachment, sentAt }: Pick<ChatItem, 'author' | 'attachment' | 'sentAt'>,
  me: MeetingWriter,
  now: number,
): boolean {
  const isOwnText = !attachment && me.id !== '' && me.id === author.id;
  return isOwnText && me.puedeEscribir && now - sentAt < MEETING_EDIT_WINDOW_MS;
}
