import i18next from 'i18next';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { AuthStore } from '../../core/session';
import { type Contact, contactUserId } from '../../people';
import { sayThatCallsAreMissing } from '../fromConversation';
import { openCallWindow } from '../window/openCallWindow';
import { languagesDiffer } from './callLanguages';
import { callStore } from './callStore';

/** Calls somebody at once, in the languages of both profiles. */
export async function callContact(contact: Contact, kind: 'audio' | 'video'): Promise<void> {
  if (kind === 'video') {
    sayThatCallsAreMissing();
    return;
  }
  const ownLanguage = AuthStore.getState().user?.preferredLanguage;
  const remoteUserId = contactUserId(contact) ?? '';
  const languages = {
    sourceLanguage: ownLanguage || 'es',
    targetLanguage: contact.preferredLanguage ?? '',
  };
  const isRinging = await callStore.getState().initiateCall({
    calleeId: remoteUserId,
    calleeUsername: contact.username,
    ...languages,
    translationEnabled: languagesDiffer(ownLanguage, contact.preferredLanguage),
    callType: 'audio',
  });
  if (!isRinging) return;
  const call = callStore.getState();
  try {
    await openCallWindow({
      type: 'audio',
      callDirection: 'outgoing',
      callSessionId: call.callSessionId ?? '',
      roomName: call.roomName ?? '',
      liveKitToken: call.liveKitToken ?? '',
      liveKitRoomUrl: call.liveKitRoomUrl ?? '',
      remoteUserId,
      remoteUsername: contact.displayName || contact.username,
      remoteAvatarUrl: contact.avatarUrl,
      translationEnabled: call.translationEnabled,
      ...languages,
    });
  } catch (error) {
    logger.call.error('No se pudo abrir la ventana de llamada:', error);
    showErrorNotice(i18next.t('call.startFailed'));
  }
}
