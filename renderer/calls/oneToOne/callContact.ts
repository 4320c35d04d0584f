import i18next from 'i18next';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { AuthStore } from '../../core/session';
import { type Contact, contactUserId } from '../../people';
import { wayIntoRoom } from '../window/callRecords';
import { openCallWindow } from '../window/openCallWindow';
import { languagesDiffer, showLanguageNotice } from './callLanguages';
import { callStore, NO_CALL } from './callStore';

/** Calls somebody at once, in the languages of both profiles. */
export async function callContact(contact: Contact, kind: 'audio' | 'video'): Promise<void> {
  const ownLanguage = AuthStore.getState().user?.preferredLanguage;
  const remoteUserId = contactUserId(contact) ?? '';
  const languages = {
    sourceLanguage: ownLanguage || 'es',
    targetLanguage: contact.preferredLanguage ?? '',
  };
  const translationEnabled = languagesDiffer(ownLanguage, contact.preferredLanguage);
  // The window of a video call places it by itself.
  const isPlaced =
    kind === 'video' ||
    (await callStore.getState().initiateCall({
      calleeId: remoteUserId,
      calleeUsername: contact.username,
      ...languages,
      translationEnabled,
      callType: 'audio',
    }));
  if (!isPlaced) return;
  const call = kind === 'video' ? { ...NO_CALL, translationEnabled } : callStore.getState();
  showLanguageNotice(call.languageNotice, {
    caller: call.callerLanguage,
    callee: call.calleeLanguage,
  });
  try {
    await openCallWindow({
      type: kind,
      callDirection: 'outgoing',
      ...wayIntoRoom(call),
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
