import type { ConversationKind } from './conversations';
import { MicrophoneArbiter } from './microphoneArbiter';

const loading = new Set<ConversationKind>();

/**
 * Speaks for a window that was just opened, until its page tells of the conversation by itself: nothing
 * may begin or listen in between.
 */
export function speakForWindow(
  kind: ConversationKind,
  onClosed: (listener: () => void) => () => void,
): void {
  loading.add(kind);
  const end = MicrophoneArbiter.begin(kind);
  const isThere = () => {
    loading.delete(kind);
    stopWatching();
    stopListening();
    end();
  };
  const stopWatching = MicrophoneArbiter.watch(() => {
    if (MicrophoneArbiter.hasElsewhere(kind)) isThere();
  });
  const stopListening = onClosed(isThere);
}

/** Whether the window for these still has one. Else another one may take its place. */
export function isWindowTaken(kind: ConversationKind): boolean {
  return loading.has(kind) || MicrophoneArbiter.hasElsewhere(kind);
}
