import i18next from 'i18next';
import { AUDIO_CONFIG } from '../../../core/constants';
import { logger } from '../../../core/log';
import {
  chooseRecordingType,
  type Microphone,
  openMicrophone,
  startRecorder,
  stopRecorder,
} from '../../../core/sound';

/** Enough to tell voices apart. */
const SAMPLE_RATE = 16_000;

/** Records one voice at a time. Every way out closes the microphone. */
export function createFingerprintRecording() {
  let open: ({ microphone: Microphone } & ReturnType<typeof startRecorder>) | undefined;
  /** The newest start: an older one that still waits for its microphone isn't wanted any more. */
  let newest = {};

  function cancelRecording(): void {
    newest = {};
    if (!open) return;
    const { mediaRecorder, microphone } = open;
    open = undefined;
    if (mediaRecorder.state !== 'inactive') mediaRecorder.stop();
    microphone.close();
  }

  return {
    /** From the system's own choice of microphone unless another one is named. */
    async startRecording(deviceId?: string): Promise<void> {
      cancelRecording();
      const start = newest;
      let microphone: Microphone | undefined;
      try {
        microphone = await openMicrophone(
          deviceId
            ? { deviceId: { exact: deviceId } }
            : { ...AUDIO_CONFIG, sampleRate: SAMPLE_RATE },
        );
        if (start !== newest) throw new DOMException('Cancelled', 'AbortError');
        const mimeType = chooseRecordingType();
        open = { microphone, ...startRecorder(microphone.stream, { mimeType }) };
      } catch (error) {
        microphone?.close();
        logger.audio.error('[VoiceFingerprintService] Error starting recording:', error);
        throw error;
      }
    },

    /** Rejects where the microphone has gone: what was said until then is too little to know a voice by. */
    async stopRecording(): Promise<Blob> {
      if (!open) throw new Error('No recording in progress');
      const { mediaRecorder, audioChunks } = open;
      try {
        if (mediaRecorder.state === 'inactive') throw new Error(i18next.t('call.deviceError'));
        await stopRecorder(mediaRecorder);
        return new Blob(audioChunks, { type: chooseRecordingType() });
      } finally {
        cancelRecording();
      }
    },

    cancelRecording,
    isRecording: () => open?.mediaRecorder.state === 'recording',
  };
}
