import { useEffect } from 'react';
import { desktopApi, hasDesktop } from '../../core/desktop';

/** The display doesn't sleep while the screen shows and `active` is true. */
export function useKeepScreenAwake(active: boolean): void {
  useEffect(() => {
    keepAwake(active);
    if (active) return () => keepAwake(false);
  }, [active]);
}

function keepAwake(on: boolean): void {
  // The call goes on, whatever the display does.
  if (hasDesktop()) desktopApi.pantallaDespierta(on).catch(() => {});
}
