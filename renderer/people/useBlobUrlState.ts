import { useCallback, useEffect, useRef, useState } from 'react';

/**
 * The address of a picture that a view shows. One made from a blob takes memory until it is released:
 * that happens when another address replaces it, and when the view goes.
 */
export function useBlobUrlState(): [string | undefined, (address: string | undefined) => void] {
  const [address, setAddress] = useState<string>();
  const held = useRef<string>(undefined);
  const isGone = useRef(false);

  const hold = useCallback((next: string | undefined) => {
    if (isGone.current) return release(next);
    if (next === held.current) return;
    release(held.current);
    held.current = next;
    setAddress(next);
  }, []);

  useEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
      release(held.current);
    };
  }, []);

  return [address, hold];
}

function release(address: string | undefined): void {
  if (address?.startsWith('blob:')) URL.revokeObjectURL(address);
}
