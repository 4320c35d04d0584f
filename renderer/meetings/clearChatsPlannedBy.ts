import { readMeetingConversations, useMessagesStore } from '../conversations';
import type { MeetingRecord } from '../core/meetings';
import { currentAccountId } from '../core/session';
import { ContactsStore } from '../people';
import { watchAccount } from '../store';
import { clearUnwritten, MeetingsStore } from './store';

/** For who was blocked: what they have planned shall push no other chat out of sight. */
export function clearChatsPlannedBy(organizerId: string): Promise<void> {
  return clear(({ organizerUserId }) => organizerUserId === organizerId);
}

/** By account and meeting, the chats of which it is known who has planned them. */
const known = new Set<string>();

/** The same for what those have planned who were blocked before, while the person was away. */
export async function clearNewChatsOfBlocked(): Promise<void> {
  const myId = currentAccountId();
  const hasUnknown = readMeetingConversations(myId).some(
    ({ id, lastMessageTime, deletedUpTo }) =>
      lastMessageTime === null && deletedUpTo == null && !known.has(`${myId} ${id}`),
  );
  if (!hasUnknown) return;
  const isSameAccount = watchAccount();
  const { bloqueados, recargarBloqueados, estaBloqueado } = ContactsStore.getState();
  if (!bloqueados) await recargarBloqueados().catch(() => {});
  if (!isSameAccount() || !ContactsStore.getState().bloqueados?.size) return;
  await clear(({ organizerUserId }) => estaBloqueado(organizerUserId));
}

async function clear(isMeant: (meeting: MeetingRecord) => boolean): Promise<void> {
  const isSameAccount = watchAccount();
  const meetings = await MeetingsStore.getState().fetchAllMeetings();
  if (!isSameAccount()) return;
  for (const { id } of meetings) known.add(`${currentAccountId()} ${id}`);
  clearUnwritten(meetings.filter(isMeant));
  await useMessagesStore.getState().reloadGroupsAndMeetings();
}
