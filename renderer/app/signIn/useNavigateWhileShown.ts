import { useEffect, useRef } from 'react';
import { type NavigateOptions, useNavigate } from 'react-router';

/**
 * Leads nowhere once its screen has gone: a sign-in ends only when the person is online, and by then
 * they may long have opened something.
 */
export function useNavigateWhileShown(): (path: string, options?: NavigateOptions) => void {
  const navigate = useNavigate();
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return (path, options) => {
    if (isShown.current) navigate(path, options);
  };
}
