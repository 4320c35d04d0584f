import { useEffect } from 'react';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { isWindowActive } from '../../core/helpers';
import { logger } from '../../core/log';
import { showNotification } from '../../core/notices';
import { AuthStore } from '../../core/session';
import { callSocketService } from '../../core/sockets';
import { resetSessionData } from '../reset';
import { forgetStartup, startMainWindow } from './startup';

/** Starts the window for each account that signs in, and clears up behind it. */
export function useMainWindowStartup(): void {
  const isAuthenticated = AuthStore((state) => state.isAuthenticated);
  const hasHydrated = AuthStore((state) => state._hasHydrated);
  const error = AuthStore((state) => state.error);
  const accountId = AuthStore((state) => state.user?.id || null);

  useEffect(() => {
    if (isAuthenticated) return () => callSocketService.setUserOffline();
  }, [isAuthenticated]);

  useEffect(() => {
    if (isAuthenticated) return startMainWindow(accountId);
  }, [isAuthenticated, accountId]);

  useEffect(() => {
    // Before the session is restored nobody has left, and the settings are those of who comes back.
    if (!hasHydrated || isAuthenticated) return;
    forgetStartup();
    resetSessionData();
    closeParticipantWindows();
  }, [hasHydrated, isAuthenticated]);

  // In the tray nobody would learn that no message comes any more. Notices of before are gone by now.
  useEffect(() => {
    if (isAuthenticated || !error || isWindowActive()) return;
    void showNotification({ title: 'Tavio', body: error });
  }, [isAuthenticated, error]);
}

/** They are never seen, and would stay in their room. */
function closeParticipantWindows(): void {
  if (!hasDesktop()) return;
  desktopApi.localTranslationWindow.closeAllParticipantWindows().catch((error) => {
    logger.auth.warn('[Sesión] No se pudieron cerrar las ventanas de participantes:', error);
  });
}
