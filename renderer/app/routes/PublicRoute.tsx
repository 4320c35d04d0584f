import type { ReactNode } from 'react';
import { Navigate } from 'react-router';
import { AuthStore } from '../../core/session';
import { SplashScreen } from '../SplashScreen';

/** Lets in who is not signed in. */
export function PublicRoute({ children }: { children: ReactNode }) {
  const hasHydrated = AuthStore((state) => state._hasHydrated);
  const isAuthenticated = AuthStore((state) => state.isAuthenticated);
  const isLoading = AuthStore((state) => state.isLoading);
  // Who is just signing out comes here, too, and would be led back in.
  if (!hasHydrated || (isAuthenticated && isLoading)) return <SplashScreen />;
  if (isAuthenticated) return <Navigate to="/" replace />;
  return children;
}
