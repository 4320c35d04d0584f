import { useEffect, useState } from 'react';
import { addListeners, type CallEvents, callSocketService } from '../sockets';

/**
 * Whether the picture at this address could not be loaded, and how to say so. Another address gets its
 * own try, and each a new one with the next connection: the service may only have been away.
 */
export function usePictureLoss(address: string | undefined): [isLost: boolean, lose: () => void] {
  const [lost, setLost] = useState<string>();
  if (lost !== undefined && lost !== address) setLost(undefined);
  const isLost = lost !== undefined;
  useEffect(() => {
    if (!isLost) return;
    return addListeners<CallEvents>(callSocketService, { connect: () => setLost(undefined) });
  }, [isLost]);
  return [isLost, () => setLost(address)];
}
