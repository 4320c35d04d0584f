import { useMessagesStore } from '../conversations';
import { watchAccount } from '../store';
import { clearUnwritten, MeetingsStore } from './store';

/** For who was blocked: what they have planned shall push no other chat out of sight. */
export async function clearChatsPlannedBy(organizerId: string): Promise<void> {
  const isSameAccount = watchAccount();
  const meetings = await MeetingsStore.getState().fetchAllMeetings();
  if (!isSameAccount()) return;
  clearUnwritten(meetings.filter(({ organizerUserId }) => organizerUserId === organizerId));
  await useMessagesStore.getState().reloadGroupsAndMeetings();
}
