import i18next from 'i18next';
import { useSyncExternalStore } from 'react';
import { logger } from '../../core/log';
import { getAuthToken } from '../../core/session';
import { type CreatedSession, localTranslationSession as session } from './localTranslationSession';

/** The window's one session, as a screen sees it. */
export function useLocalTranslation() {
  const state = useSyncExternalStore(session.onStateChange, session.getState);
  return { state, ...actions };
}

const actions = {
  async startSession(...people: Parameters<typeof session.startSession>): Promise<boolean> {
    return isSignedIn() && session.startSession(...people);
  },

  async createSessionOnly(
    ...people: Parameters<typeof session.createSessionOnly>
  ): Promise<CreatedSession> {
    if (isSignedIn()) return session.createSessionOnly(...people);
    return { success: false, error: i18next.t('files.uploadErrors.unauthorized') };
  },

  endSession: session.endSession,
  toggleMicrophone: session.toggleMicrophone,
  isMicrophoneEnabled: session.isMicrophoneEnabled,
};

function isSignedIn(): boolean {
  if (getAuthToken()) return true;
  logger.livekit.error('[useLocalTranslation] No hay token de autenticación');
  return false;
}
