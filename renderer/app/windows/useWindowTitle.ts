import { useEffect } from 'react';

/** By it the desktop tells the windows apart. Names have no place there: others may see the screen. */
export function useWindowTitle(kind: string): void {
  useEffect(() => {
    document.title = `${kind} · Tavio`;
  }, [kind]);
}
