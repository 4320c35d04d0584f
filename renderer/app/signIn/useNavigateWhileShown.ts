import { type NavigateOptions, useNavigate } from 'react-router';
import { useIsShown } from '../../core/ui';

/**
 * Leads nowhere once its screen has gone: a sign-in ends only when the person is online, and by then
 * they may long have opened something.
 */
export function useNavigateWhileShown(): (path: string, options?: NavigateOptions) => void {
  const navigate = useNavigate();
  const isShown = useIsShown();
  return (path, options) => {
    if (isShown()) navigate(path, options);
  };
}
