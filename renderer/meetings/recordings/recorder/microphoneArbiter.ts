import { logger } from '../../../core/log';

/** A recording of a meeting, or a call. */
export type MicrophoneHolder = 'acta' | 'llamada';

interface RunningRecording {
  estaPausada(): boolean;
  pausar(): void;
  reanudar(): void;
}

let holder: { quien: MicrophoneHolder; desde: number } | null = null;
let recording: RunningRecording | null = null;
/** Of those that have begun and are not over. */
const calls = new Set<unknown>();
/** Of calls there is one such window at a time. */
const CALL_WINDOW = 'call window';
let isPausedByCall = false;

/** Who has the microphone. A call may always take it: a recording waits until it is over. */
export const MicrophoneArbiter = {
  quienLoTiene: () => holder,

  sePuedeCoger(
    asker: MicrophoneHolder,
  ): { sePuede: true } | { sePuede: false; loTiene: MicrophoneHolder } {
    if (!holder || holder.quien === asker || asker === 'llamada') return { sePuede: true };
    return { sePuede: false, loTiene: holder.quien };
  },

  cogido(quien: MicrophoneHolder): void {
    holder = { quien, desde: Date.now() };
    logger.general.log('🎤 [Micrófono] Ahora lo tiene:', quien);
  },

  soltado(quien: MicrophoneHolder): void {
    if (holder?.quien !== quien) return;
    holder = null;
    logger.general.log('🎤 [Micrófono] Libre, lo suelta', quien);
    if (quien !== 'acta') return;
    recording = null;
    isPausedByCall = false;
    if (calls.size > 0) MicrophoneArbiter.cogido('llamada');
  },

  laGrabacionEnMarcha(running: RunningRecording | null): void {
    recording = running;
  },

  llegaUnaLlamada(call: unknown = CALL_WINDOW): void {
    calls.add(call);
    if (holder?.quien !== 'acta') MicrophoneArbiter.cogido('llamada');
    else if (recording && !recording.estaPausada()) {
      logger.general.log('🎤 [Micrófono] Una llamada pausa la grabación');
      isPausedByCall = true;
      recording.pausar();
    }
  },

  terminaLaLlamada(call: unknown = CALL_WINDOW): void {
    calls.delete(call);
    if (calls.size > 0) return;
    const goesOn = isPausedByCall && holder?.quien === 'acta';
    isPausedByCall = false;
    if (goesOn) {
      logger.general.log('🎤 [Micrófono] La grabación sigue tras la llamada');
      recording?.reanudar();
    }
    MicrophoneArbiter.soltado('llamada');
  },

  hayUnaLlamada: () => calls.size > 0,

  /** Else the person did it. */
  laPausoUnaLlamada: () => isPausedByCall,

  /** The person let the recording go on, or paused it, by themselves. */
  decideLaPersona(): void {
    isPausedByCall = false;
  },
};
