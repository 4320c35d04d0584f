import { expect, onTestFinished, vi } from 'vitest';
import { MicrophoneArbiter } from '../../core/sound';
import { offerPlace } from '../../core/windowPlace';
import { openGroupCallWindow } from '../group/openGroupCallWindow';
import type { fakeCallWindow } from './fakeCallWindow';

/**
 * The page in the window of calls, of which other windows know what it tells them. `mayGo` answers for it.
 * Answers how to end its call. The page itself stays until the end of the test.
 */
export async function fakeCallPage(mayGo: () => Promise<boolean>) {
  const name = `conversation/call/${Math.random()}`;
  const conversations = new BroadcastChannel('conversations');
  const tell = async (isOver: boolean) => {
    conversations.postMessage({ name, ...(isOver && { isOver }) });
    await vi.waitFor(() => expect(MicrophoneArbiter.hasElsewhere('call')).toBe(!isOver));
  };
  const stopOffering = offerPlace('call', mayGo);
  onTestFinished(async () => {
    stopOffering();
    await tell(true);
    conversations.close();
  });
  await tell(false);
  return () => tell(true);
}

/** The call of a group is over, and its window still shows what was said. */
export async function fakeLastCall(
  { open }: ReturnType<typeof fakeCallWindow>,
  mayGo: () => Promise<boolean>,
) {
  await openGroupCallWindow({
    groupId: 'last',
    groupName: 'Viaje',
    callSessionId: 'last',
    translationEnabled: true,
    initialMicEnabled: true,
    initialCameraEnabled: true,
    callDirection: 'incoming',
  });
  const endCall = await fakeCallPage(mayGo);
  await endCall();
  open.mockClear();
  open.mockResolvedValueOnce({ success: true, alreadyOpen: true });
}
