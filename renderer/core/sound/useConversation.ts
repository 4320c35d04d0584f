import { useEffect, useEffectEvent } from 'react';
import type { ConversationKind } from './conversations';
import { MicrophoneArbiter } from './microphoneArbiter';

/** Tells all who else hear the person, as long as the conversation of a screen runs. */
export function useConversation(
  kind: ConversationKind,
  isRunning: boolean,
  hangUp: () => unknown,
): void {
  const end = useEffectEvent(hangUp);
  useEffect(
    () => (isRunning ? MicrophoneArbiter.begin(kind, { hangUp: () => end() }) : undefined),
    [kind, isRunning],
  );
}
