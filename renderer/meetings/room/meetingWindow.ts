import { desktopApi, hasDesktop } from '../../core/desktop';
import type { MeetingWindowEntry } from './roomEntry';

/** One meeting at a time: the one that runs comes forward. Answers whether there is one. */
export async function showRunningMeeting(): Promise<boolean> {
  if (!hasDesktop() || !(await desktopApi.meetingWindow.isOpen())) return false;
  await desktopApi.meetingWindow.focus();
  return true;
}

/** Where it answers false, the room takes the main window. */
export async function openMeetingWindow(entry: MeetingWindowEntry): Promise<boolean> {
  return hasDesktop() && (await desktopApi.meetingWindow.open({ ...entry })).success;
}
