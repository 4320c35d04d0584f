import i18next from 'i18next';
import type { StoreApi } from 'zustand';
import { isWindowActive } from '../../../core/helpers';
import { logger } from '../../../core/log';
import { readText } from '../../../core/net';
import { showErrorNotice, showNotice } from '../../../core/notices';
import { AuthStore } from '../../../core/session';
import { addListeners, type CallEvents, callSocketService } from '../../../core/sockets';
import { callService, isSwitchedOn, parsePhoneLine, type RingingCall } from '../../api';
import { onCallGoesOnElsewhere } from './callElsewhere';
import {
  type CallActions,
  type CallData,
  type CallState,
  type GetState,
  isSameSession,
  type SetState,
  watchCall,
} from './callState';
import { forgetLeftCalls, hasLeftCall } from './ending';
import { isCalling } from './placing';
import { callTypeOf, endedText, outlives } from './rules';
import { SUBTITLE_SHOWN_MS, toSubtitle } from './subtitles';

type ListeningActions = Pick<CallActions, 'setupSocketListeners' | 'catchUp' | 'askWhatRings'>;
type Listeners = Parameters<typeof addListeners<CallEvents>>[1];

const RESET_AFTER_END_MS = 1500;

/** What the service says of the call. */
export function createCallListeners(
  set: SetState,
  get: GetState,
  subscribe: StoreApi<CallState>['subscribe'],
): ListeningActions {
  const isOurs = (event: { call_session_id?: string }) =>
    isSameSession(event.call_session_id, get().callSessionId);

  /** Whose id hasn't come yet: this person has only one call, and the event lets them into its room. */
  const isOfPlacedCall = ({ callee_id, caller_token }: CallEvents['call_answered']) =>
    get().callState === 'initiating' && callee_id === get().calleeId && Boolean(caller_token);

  const end = () => {
    set({ callState: 'ended' });
    get().programarReinicio(RESET_AFTER_END_MS);
  };

  const ring = (call: RingingCall, kind = callTypeOf(call)) => {
    const { call_session_id, caller_id } = call;
    // Whoever calls has a say in these, and the screen shows them.
    const shown = (name: keyof RingingCall) => readText(call, name) ?? null;
    if (!call_session_id || !caller_id) {
      // Neither of its buttons would do anything.
      logger.call.warn('[callStore] Una llamada sin sesión o sin nadie que llame no suena');
      return;
    }
    if (hasLeftCall(call_session_id)) return;
    if (isBeginning(get())) return waitForTurn();
    if (isCalling(get(), caller_id) && !givesWayTo(call_session_id, caller_id)) return;
    get().setIncomingCall({
      callSessionId: call_session_id,
      callType: kind,
      roomName: call.room_name ?? null,
      callerId: caller_id,
      callerUsername: shown('caller_username'),
      callerLanguage: shown('caller_language'),
      calleeLanguage: shown('callee_language'),
      translationEnabled: isSwitchedOn(call.translation_enabled),
      calleeToken: call.callee_token,
      livekitUrl: call.livekit_url,
      phoneLine: parsePhoneLine(call),
    });
  };

  let stopWaiting = () => {};
  /** Whoever calls must not take the place of a call that is just being placed or accepted. */
  const waitForTurn = () => {
    stopWaiting();
    stopWaiting = subscribe((now) => {
      if (isBeginning(now)) return;
      stopWaiting();
      void askWhatRings();
    });
  };

  /** Two people have called each other at once, and one of the calls is enough. */
  const givesWayTo = (theirSession: string, otherUserId: string) => {
    const callSessionId = get().callSessionId ?? '';
    if (outlives(callSessionId, theirSession)) return false;
    void callService.endCall({ callSessionId, otherUserId });
    return true;
  };

  const takeAnswer = (event: CallEvents['call_answered']) => {
    const now = get();
    if (now.callDirection === 'incoming') {
      // Another device of this person was quicker. The one that answers hears it, too.
      if (now.callState === 'ringing') now.resetCall();
      return;
    }
    // A late answer brings no call back that was given up.
    if (!['initiating', 'ringing', 'connected'].includes(now.callState)) return;
    set({
      callState: 'connected',
      callSessionId: now.callSessionId ?? event.call_session_id ?? null,
      calleeId: event.callee_id ?? now.calleeId,
      calleeUsername: event.callee_username ?? now.calleeUsername,
      calleeLanguage: event.callee_language?.trim() || now.calleeLanguage,
      roomName: event.room_name ?? now.roomName,
      translationEnabled: event.translation_enabled ?? now.translationEnabled,
      liveKitToken: event.caller_token || now.liveKitToken,
      liveKitRoomUrl: event.livekit_url || now.liveKitRoomUrl,
      callConnectedTime: now.callConnectedTime ?? Date.now(),
    });
  };

  const takeEnd = ({ reason }: CallEvents['call_ended']) => {
    const text = endedText(reason);
    if (text) showErrorNotice(text);
    end();
  };

  const showSubtitle = (event: CallEvents['translation_text']) => {
    const subtitle = toSubtitle(event);
    if (!subtitle) return;
    const ownId = AuthStore.getState().user?.id;
    const isMine = Boolean(ownId) && subtitle.sourceUser === ownId;
    const field = isMine ? 'mySubtitle' : 'currentSubtitle';
    set({ [field]: subtitle });
    setTimeout(() => {
      if (get()[field] === subtitle) set({ [field]: null });
    }, SUBTITLE_SHOWN_MS);
  };

  /** Only for events of the call that this window has. */
  const ours =
    <Event extends { call_session_id?: string }>(listener: (event: Event) => void) =>
    (event: Event) => {
      if (isOurs(event)) listener(event);
    };

  const callInProgress: Listeners = {
    call_answered(event) {
      if (isOurs(event) || isOfPlacedCall(event)) takeAnswer(event);
    },
    call_rejected: ours(end),
    call_error({ message }) {
      logger.call.error('[callStore] El servidor no puede con la llamada:', message);
      if (['initiating', 'ringing', 'connecting'].includes(get().callState)) end();
    },
    call_ended: ours(takeEnd),
    video_call_ended: ours(takeEnd),
    translation_bot_ready: ours(() => set({ translationBotReady: true })),
    translation_bot_error: ours(({ error = '' }) => set({ translationError: error })),
    call_translation_stopped: ours(() => {
      if (!get().translationEnabled) return;
      set({ translationEnabled: false });
      showNotice(i18next.t('call.translationStopped.sinMotivo'));
    }),
    translation_text: ours(showSubtitle),
    remote_user_speaking: ours(({ is_speaking }) =>
      set({ isRemoteSpeaking: is_speaking === true }),
    ),
    // Nobody repeats what was said while the connection was gone.
    connect: () => get().catchUp(),
  };

  const newCalls: Listeners = {
    incoming_call: (call) => ring(call),
    incoming_call_direct: (call) => ring(call),
    incoming_video_call: (call) => ring({ ...call, kind: undefined }, 'video'),
    // Somebody else may have been calling all the while.
    call_answered: askWhatRings,
    call_rejected: askWhatRings,
    call_ended: askWhatRings,
    video_call_ended: askWhatRings,
    connect: askWhatRings,
  };

  const isRinging = (call: RingingCall) => get().callState === 'ringing' && isOurs(call);

  let questions = 0;
  async function askWhatRings(): Promise<void> {
    questions += 1;
    const question = questions;
    if (!isFree(get())) return;
    const call = await callService.getRingingCall();
    // What has ended since then must not begin to ring: its end has asked anew.
    if (!call || question !== questions || !isFree(get())) return;
    const kind = callTypeOf(call);
    ring(call, kind);
    // The window may lie in the tray, and no event has brought a notice.
    if (isRinging(call) && !isWindowActive()) {
      callSocketService.tellOfIncomingCall(call, kind);
    }
  }

  return {
    askWhatRings,

    setupSocketListeners({ rings } = { rings: true }) {
      const removers = [
        addListeners<CallEvents>(callSocketService, callInProgress),
        onCallGoesOnElsewhere((call_session_id) => {
          if (isOurs({ call_session_id })) get().resetCall();
        }),
      ];
      if (rings) {
        removers.push(addListeners<CallEvents>(callSocketService, newCalls));
        if (callSocketService.isConnected()) void askWhatRings();
      }
      return () => {
        // The next person to sign in is not the one who is called.
        questions += 1;
        stopWaiting();
        forgetLeftCalls();
        for (const remove of removers) remove();
      };
    },

    async catchUp() {
      const { callSessionId } = get();
      if (!callSessionId) return;
      const isSameCall = watchCall(get);
      const answer = await callService.getCallStatus(callSessionId);
      if (!answer.success || !isSameCall() || !isInProgress(get().callState)) return;
      const { status } = answer.data;
      logger.call.log('[callStore] La llamada está:', status);
      if (status === 'active') takeAnswer(answer.data);
      else if (status === 'rejected') end();
      else if (status === 'ended') takeEnd(answer.data);
    },
  };
}

/** Whether a call can ring in the place of what the window shows. Its own call may ring elsewhere. */
function isFree({ callState, callDirection }: CallData): boolean {
  const isCallingSomebody = callState === 'ringing' && callDirection === 'outgoing';
  return isCallingSomebody || ['idle', 'connected', 'ended', 'error'].includes(callState);
}

/** The service hasn't answered yet: neither to the call that is placed nor to the one that is accepted. */
function isBeginning({ callState }: CallData): boolean {
  return callState === 'initiating' || callState === 'connecting';
}

function isInProgress(callState: string): boolean {
  return callState === 'ringing' || callState === 'connected';
}
