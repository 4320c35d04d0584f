import { useEffect } from 'react';
import { Outlet, useLocation } from 'react-router';
import { skipRestOfDoubleClick } from '../../core/ui';

/** The second press of the double click that led to a screen was not for what lies there. */
export function ShownScreen() {
  const { pathname } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each path has a screen of its own.
  useEffect(() => skipRestOfDoubleClick(), [pathname]);
  return <Outlet />;
}
