import type { ReactNode } from 'react';
import { Navigate } from 'react-router';
import { AuthStore } from '../../core/session';

/** The steps of a sign-up, as long as its session lasts. */
export function SignUpRoute({ children }: { children: ReactNode }) {
  const hasSession = AuthStore((state) => state.user !== null);
  return hasSession ? children : <Navigate to="/login" replace />;
}
