import { desktopApi, hasDesktop } from '../../core/desktop';
import { isWindowTaken, speakForWindow } from '../../core/sound';
import { askForPlace } from '../../core/windowPlace';
import type { MeetingWindowEntry } from './roomEntry';

/**
 * One meeting at a time: the one that runs comes forward, and one that is over gives way. Answers whether
 * the window stays as it is.
 */
export async function showRunningMeeting(): Promise<boolean> {
  if (!hasDesktop() || !(await desktopApi.meetingWindow.isOpen())) return false;
  const { meetingWindow } = desktopApi;
  await meetingWindow.focus();
  if (isWindowTaken('meeting')) return true;
  const isFree = await askForPlace('meeting', meetingWindow.onWindowClosed);
  // After a crash its page goes on with the meeting.
  if (!isFree || isWindowTaken('meeting')) return true;
  await meetingWindow.close();
  return false;
}

/** Where it answers false, the room takes the main window. */
export async function openMeetingWindow(entry: MeetingWindowEntry): Promise<boolean> {
  if (!hasDesktop()) return false;
  const { meetingWindow } = desktopApi;
  const { success } = await meetingWindow.open({ ...entry });
  if (success) speakForWindow('meeting', meetingWindow.onWindowClosed);
  return success;
}
