import { type ReactNode, useEffect, useState } from 'react';
import { Navigate, useNavigate } from 'react-router';
import { logger } from '../../core/log';
import { AuthStore } from '../../core/session';
import { listen } from '../listen';
import { fetchProfileNeeds } from '../reset';
import { SplashScreen } from '../SplashScreen';
import { STARTUP_DONE_EVENT, startupDone } from '../startupDone';
import { StartupSkeleton } from './StartupSkeleton';

const PROFILE_REFRESH_INTERVAL_MS = 60_000;

/** Lets in who is signed in, as soon as there is something to see. */
export function ProtectedRoute({ children }: { children: ReactNode }) {
  const hasHydrated = AuthStore((state) => state._hasHydrated);
  const isLoading = AuthStore((state) => state.isLoading);
  const isAuthenticated = AuthStore((state) => state.isAuthenticated);
  const hasStarted = useStartupSeen();
  useSessionValidation(hasHydrated);
  useProfileRefresh(isAuthenticated);
  useProfileNeeds(hasHydrated && isAuthenticated);

  if (!hasHydrated || isLoading) return <SplashScreen />;
  if (!isAuthenticated) return <Navigate to="/login" replace />;
  return hasStarted ? children : <StartupSkeleton />;
}

/** Stays true: a later start-up does not take a screen away. */
function useStartupSeen(): boolean {
  const [isSeen, setIsSeen] = useState(startupDone);
  useEffect(() => {
    if (isSeen) return;
    const see = () => setIsSeen(true);
    // It may have ended between the first drawing and now.
    if (startupDone) see();
    return listen(window, STARTUP_DONE_EVENT, see);
  }, [isSeen]);
  return isSeen;
}

function useSessionValidation(hasHydrated: boolean): void {
  useEffect(() => {
    if (!hasHydrated) return;
    AuthStore.getState()
      .validateSession()
      .catch((error) => logger.auth.warn('[App] No se pudo validar la sesión:', error));
  }, [hasHydrated]);
}

/** The person may have changed their profile on another device. */
function useProfileRefresh(isAuthenticated: boolean): void {
  useEffect(() => {
    if (!isAuthenticated) return;
    let refreshedAtMs: number | undefined;
    return listen(window, 'focus', () => {
      const nowMs = Date.now();
      if (!isRefreshDue(refreshedAtMs, nowMs)) return;
      refreshedAtMs = nowMs;
      void AuthStore.getState().refreshOwnProfile();
    });
  }, [isAuthenticated]);
}

function isRefreshDue(lastMs: number | undefined, nowMs: number): boolean {
  return lastMs === undefined || nowMs - lastMs >= PROFILE_REFRESH_INTERVAL_MS;
}

/** Who left the sign-up before its last step takes it up again. */
function useProfileNeeds(isSignedIn: boolean): void {
  const navigate = useNavigate();
  const [hasAsked, setHasAsked] = useState(false);
  useEffect(() => {
    if (!isSignedIn || hasAsked) return;
    setHasAsked(true);
    fetchProfileNeeds().then((steps) => {
      if (!steps.includes('poner_nombre')) return;
      logger.auth.info('[Arranque] Falta el nombre de usuario: a la pantalla de bienvenida');
      navigate('/bienvenida');
    });
  }, [isSignedIn, hasAsked, navigate]);
}
