import { useState } from 'react';
import { type CallData, callStore } from './callStore';

/** The window's call. Once it has ended and the store has forgotten it, as it was last. */
export function useShownCall(): CallData {
  const call = callStore();
  const [last, setLast] = useState<CallData>(call);
  if (!call.callSessionId) return last;
  if (last !== call) setLast(call);
  return call;
}
