import { useEffect, useState } from 'react';
import { useLastingEffect } from '../../core/ui';
import { AiCall, type AiCallState, NO_AI_CALL } from './aiCall';

export interface AiCallControls extends AiCallState {
  llamar(language: string | null | undefined): Promise<void>;
  colgar(): Promise<void>;
}

/** One voice call with the assistant at a time. It ends with its screen. */
export function useAiCall(): AiCallControls {
  const [state, setState] = useState(NO_AI_CALL);
  const [call] = useState(() => new AiCall(setState));
  useEffect(() => {
    addEventListener('pagehide', call.leave);
    return () => removeEventListener('pagehide', call.leave);
  }, [call]);
  useLastingEffect(() => call.leave);
  return { ...state, llamar: call.llamar, colgar: call.colgar };
}
