import { desktopApi, hasDesktop } from '../../core/desktop';

const interruptions = new Set<() => void>();

/** For a call that begins: it would be recorded for somebody else. */
export function interruptVoiceNote(): void {
  for (const interrupt of interruptions) interrupt();
}

/** Tells when the one who speaks is no longer speaking into this note. */
export function onInterruption(interrupt: () => void): () => void {
  interruptions.add(interrupt);
  // Also comes when the close button only hides the window, but not when it is minimised.
  addEventListener('beforeunload', interrupt);
  const stopListening = hasDesktop() && desktopApi.system.onSystemSuspended(interrupt);
  return () => {
    interruptions.delete(interrupt);
    removeEventListener('beforeunload', interrupt);
    if (stopListening) stopListening();
  };
}
