import type { LocalParticipant, ParticipantEventCallbacks, TrackPublication } from 'livekit-client';
import { useEffect } from 'react';
import { errorName } from './localMedia';
import { useLatest } from './useLatest';

interface MicrophoneHandlers {
  onMicEnabledChange(enabled: boolean): void;
  /** With the name of the failure. */
  onMicUnavailable(failure: string): void;
  /** Whether the screen is switching the microphone: it sees then by itself what goes wrong. */
  isBusy(): boolean;
}

/** Keeps a screen's control in step with the microphone, whoever mutes it. */
export function useMicrophoneWatch(
  participant: LocalParticipant | null,
  handlers: MicrophoneHandlers,
): void {
  const latest = useLatest(handlers);
  useEffect(() => {
    if (!participant) return;
    const tell = (enabled: boolean) => (publication: TrackPublication) => {
      if (publication.source === 'microphone') latest.current.onMicEnabledChange(enabled);
    };
    const tellMuted = tell(false);
    const tellUnmuted = tell(true);
    const tellFailure: ParticipantEventCallbacks['mediaDevicesError'] = (error, kind) => {
      if (kind !== 'audioinput' || latest.current.isBusy()) return;
      latest.current.onMicEnabledChange(false);
      latest.current.onMicUnavailable(errorName(error));
    };
    participant.on('trackMuted', tellMuted);
    participant.on('trackUnmuted', tellUnmuted);
    participant.on('mediaDevicesError', tellFailure);
    return () => {
      participant.off('trackMuted', tellMuted);
      participant.off('trackUnmuted', tellUnmuted);
      participant.off('mediaDevicesError', tellFailure);
    };
  }, [participant, latest]);
}
