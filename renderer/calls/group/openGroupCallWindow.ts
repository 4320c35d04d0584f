import type { CallWindowRecord } from '../../../bridge';
import { desktopApi } from '../../core/desktop';
import { logger } from '../../core/log';
import { isWindowTaken, MicrophoneArbiter } from '../../core/sound';
import { openOnceFree } from '../window/callWindowPlace';
import { withoutCall } from './groupCallState';
import { groupCallStore } from './groupCallStore';

export interface GroupCallToShow {
  groupId: string;
  groupName: string;
  callSessionId: string;
  translationEnabled: boolean;
  /** The window's own join is the one that counts for the translator. */
  voiceFingerprintId?: string;
  initialMicEnabled: boolean;
  initialCameraEnabled: boolean;
  callDirection: 'incoming' | 'outgoing';
  inputDeviceId?: string;
  outputDeviceId?: string;
}

/**
 * Hands the call over to its own window, which joins it again. There is one at most: while it is "busy"
 * with another call, it only comes forward.
 */
export async function openGroupCallWindow(
  call: GroupCallToShow,
): Promise<'opened' | 'busy' | 'failed'> {
  const record: CallWindowRecord = {
    type: 'group',
    roomName: call.groupId,
    liveKitToken: '',
    liveKitRoomUrl: '',
    sourceLanguage: '',
    targetLanguage: '',
    ...call,
  };
  try {
    const answer = await openOnceFree(record);
    if (!answer.success) throw new Error(answer.error);
    if (answer.alreadyOpen) return 'busy';
    forgetCallWithItsWindow(call.groupId);
    return 'opened';
  } catch (error) {
    logger.call.error('No se pudo abrir la ventana de la llamada grupal:', error);
    return 'failed';
  }
}

/** Also a call that this window is only about to join; but no other group's. */
export async function leaveOrForget(groupId: string): Promise<void> {
  const { callState, leaveGroupCall, ...call } = groupCallStore.getState();
  if (call.groupId !== groupId) return;
  if (callState === 'waiting' || callState === 'connected') await leaveGroupCall();
  else forgetGroupCall(groupId);
}

/** The call may go on without this person, who can then be called again. */
function forgetCallWithItsWindow(groupId: string): void {
  const forget = () => {
    for (const remove of removers) remove();
    forgetGroupCall(groupId);
  };
  const removers = [
    desktopApi.callWindow.onCallWindowClosed(forget),
    // It stays open for as long as what was said isn't saved.
    MicrophoneArbiter.watch(() => {
      if (!isWindowTaken('call')) forget();
    }),
  ];
}

/** Another group may be calling meanwhile: its invitation stays. */
export function forgetGroupCall(groupId: string): void {
  const state = groupCallStore.getState();
  if (state.groupId === groupId) groupCallStore.setState(withoutCall(state));
}
