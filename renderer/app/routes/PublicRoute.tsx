import type { ReactNode } from 'react';
import { Navigate } from 'react-router';
import { AuthStore } from '../../core/session';
import { SplashScreen } from '../SplashScreen';

/** Lets in who is not signed in. */
export function PublicRoute({ children }: { children: ReactNode }) {
  const hasHydrated = AuthStore((state) => state._hasHydrated);
  const isAuthenticated = AuthStore((state) => state.isAuthenticated);
  if (!hasHydrated) return <SplashScreen />;
  if (isAuthenticated) return <Navigate to="/" replace />;
  return children;
}
