import * as account from '../account';
import { ConversationCallButtons, callStore, isBusyWithCall, onCallBegins } from '../calls';
import { ConversationCalls } from '../chat';
import { forgetMeetingChats, interruptVoiceNote, useMessagesStore } from '../conversations';
import {
  type CallHere,
  hasCallHere,
  isInOtherCall,
  onCallHereBegins,
  watchCallsHere,
} from '../core/callsHere';
import { desktopApi, hasDesktop } from '../core/desktop';
import { beforeSignOut, currentAccountId, forgetStoredTexts } from '../core/session';
import { presenceNow } from '../core/sockets';
import { hasRecordingsToLose, MeetingRecorder, MicrophoneArbiter } from '../meetings';
import * as people from '../people';
import { tellAnotherCallBegins } from '../rooms';
import { fetchMissingPeople } from '../store';

const ACCEPTED = 'accepted call';

/** Gives the features of the main window what they need of the ones above them. */
export function handInNeeds(): void {
  fetchMissingPeople.handIn((ids) => people.contactsService.getUsersInfoByIds(ids));
  people.onGroupsChanged.handIn(() => useMessagesStore.getState().loadConversations([]));
  // A call that could not begin stays on record until the next one, but occupies nobody.
  people.isInCall.handIn(
    () => hasCallHere() || !['idle', 'error'].includes(callStore.getState().callState),
  );
  people.onCallChanges.handIn((listener) => {
    const removers = [callStore.subscribe(listener), watchCallsHere(listener)];
    return () => {
      for (const remove of removers) remove();
    };
  });
  presenceNow.handIn(people.ownPresence);
  ConversationCalls.handIn(ConversationCallButtons);
  beforeSignOut.handIn(async () => void (await MeetingRecorder.parar()));
  account.hasRecordingsToLose.handIn(hasRecordingsToLose);
  forgetStoredTexts.handIn(() => forgetMeetingChats(currentAccountId()));
  onCallBegins.handIn(() => takeMicrophone());
  if (hasDesktop()) {
    desktopApi.callWindow.onCallWindowClosed(() => MicrophoneArbiter.terminaLaLlamada());
  }
  // An accepted call begins before its window is there: nothing listens again in between.
  callStore.subscribe(({ callState }, before) => {
    if (callState === before.callState || callState === 'connected') return;
    if (callState === 'connecting') takeMicrophone(ACCEPTED);
    else MicrophoneArbiter.terminaLaLlamada(ACCEPTED);
  });
  isInOtherCall.handIn(isBusyWithCall);
  onCallHereBegins.handIn((call) => {
    takeMicrophone(call);
    return () => MicrophoneArbiter.terminaLaLlamada(call);
  });
}

/** For a call: no recording, no voice note and no meeting hears it. */
function takeMicrophone(call?: CallHere | typeof ACCEPTED): void {
  interruptVoiceNote();
  MicrophoneArbiter.llegaUnaLlamada(call);
  tellAnotherCallBegins();
}
