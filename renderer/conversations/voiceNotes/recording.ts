import { logFailure, logger } from '../../core/log';
import {
  chooseRecordingType,
  type Microphone,
  openMicrophone,
  startRecorder,
  stopRecorder,
  watchDevices,
} from '../../core/sound';
import { createObservedState } from './observedState';

/** In seconds. */
export const VOICE_NOTE_LIMITS = {
  /** What is shorter was a slip of the hand. */
  MIN_DURATION: 1,
  MAX_DURATION: 300,
};

export interface RecordingState {
  /** Not while it is paused. */
  isRecording: boolean;
  isPaused: boolean;
  /** In seconds since the start. */
  duration: number;
  /** Loudness from 0 to 100, once there is one. */
  currentMetering?: number;
}

const TICK_MS = 100;
const BITS_PER_SECOND = 128_000;
const IDLE: RecordingState = {
  isRecording: false,
  isPaused: false,
  duration: 0,
  currentMetering: undefined,
};

/** What is open while a recording runs. */
interface OpenRecording {
  microphone: Microphone;
  mediaRecorder: MediaRecorder;
  audioChunks: Blob[];
  recordingStartTime: number;
  stopWatching(): void;
}

/** Records from the microphone, one recording at a time, and keeps the last finished one. */
export function createRecording() {
  const recordingState = createObservedState(
    IDLE,
    '❌ [VoiceMessageService] Error in recording callback:',
  );
  let open: OpenRecording | undefined;
  let arranqueEnCurso: Promise<'recording'> | undefined;
  let recordingTimer: ReturnType<typeof setInterval> | undefined;
  let lastRecordedBlob: Blob | undefined;
  let lastRecordedMimeType = 'audio/webm';

  async function arrancarGrabacion(): Promise<'recording'> {
    cleanupRecording();
    logger.messaging.log('🎤 [VoiceMessageService] Solicitando acceso al micrófono...');
    const microphone = await openMicrophone();
    try {
      const mimeType = chooseRecordingType();
      logger.messaging.log(`🎤 [VoiceMessageService] Using mimeType: ${mimeType}`);
      open = {
        microphone,
        ...startRecorder(microphone.stream, { mimeType, audioBitsPerSecond: BITS_PER_SECOND }),
        recordingStartTime: performance.now(),
        // Unless it is asked for them, the engine doesn't notice that the microphone has gone.
        stopWatching: watchDevices(() => {}),
      };
      lastRecordedMimeType = mimeType;
    } catch (error) {
      microphone.close();
      throw error;
    }
    tick(true);
    recordingState.set({ ...IDLE, isRecording: true });
    logger.messaging.log('✅ [VoiceMessageService] Recording started');
    return 'recording';
  }

  function tick(withLevel: boolean): void {
    recordingTimer = setInterval(() => {
      if (!open) return;
      // It stops by itself when the microphone goes away.
      if (open.mediaRecorder.state === 'inactive') {
        clearInterval(recordingTimer);
        recordingState.set({ isRecording: false });
        return;
      }
      recordingState.set({
        isRecording: true,
        isPaused: false,
        duration: (performance.now() - open.recordingStartTime) / 1000,
        ...(withLevel && { currentMetering: open.microphone.level() }),
      });
    }, TICK_MS);
  }

  function cleanupRecording(): void {
    clearInterval(recordingTimer);
    if (!open) return;
    const { mediaRecorder, microphone, stopWatching } = open;
    open = undefined;
    stopWatching();
    if (mediaRecorder.state !== 'inactive') mediaRecorder.stop();
    microphone.close();
  }

  return {
    /** Callers at the same moment share one start. */
    startRecording(): Promise<'recording'> {
      if (arranqueEnCurso) {
        logger.messaging.log(
          '🎤 [VoiceMessageService] Ya se está arrancando una grabación, esperando',
        );
      }
      arranqueEnCurso ??= logFailure(
        '❌ [VoiceMessageService] Error starting recording:',
        arrancarGrabacion,
      ).finally(() => {
        arranqueEnCurso = undefined;
      });
      return arranqueEnCurso;
    },

    pauseRecording(): void {
      if (open?.mediaRecorder.state !== 'recording') return;
      open.mediaRecorder.pause();
      clearInterval(recordingTimer);
      recordingState.set({ isRecording: false, isPaused: true });
    },

    resumeRecording(): void {
      if (open?.mediaRecorder.state !== 'paused') return;
      open.mediaRecorder.resume();
      tick(false);
      recordingState.set({ isRecording: true, isPaused: false });
    },

    /** Answers an address of the recording, for `revokeBlobUrl`. */
    stopRecording: () =>
      logFailure('❌ [VoiceMessageService] Error stopping recording:', async () => {
        if (!open) throw new Error('No recording in progress');
        const own = open;
        const { mediaRecorder, audioChunks } = own;
        await stopRecorder(mediaRecorder);
        lastRecordedBlob = new Blob(audioChunks, { type: lastRecordedMimeType });
        const address = URL.createObjectURL(lastRecordedBlob);
        logger.messaging.log(
          `✅ [VoiceMessageService] Recording stopped: ${address}`,
          lastRecordedBlob.size,
        );
        // Another chat may have begun the next one meanwhile.
        if (open === own) {
          cleanupRecording();
          recordingState.set(IDLE);
        }
        return address;
      }),

    /** Also one that is only about to start: nobody would close its microphone. */
    async cancelRecording(): Promise<void> {
      await arranqueEnCurso?.catch(() => {});
      cleanupRecording();
      lastRecordedBlob = undefined;
      recordingState.set(IDLE);
      logger.messaging.log('🗑️  [VoiceMessageService] Recording cancelled');
    },

    cleanupRecording,
    subscribeToRecording: recordingState.subscribe,
    getRecordingState: recordingState.get,
    isRecording: () => recordingState.get().isRecording,

    getLastRecordedBlob: () => lastRecordedBlob,
    clearLastRecordedBlob(): void {
      lastRecordedBlob = undefined;
    },
    getLastRecordedMimeType: () => lastRecordedMimeType,
    getFileExtension: () => extensionOf(lastRecordedMimeType),
  };
}

function extensionOf(mimeType: string): string {
  if (/mp4|m4a/.test(mimeType)) return '.m4a';
  if (mimeType.includes('aac')) return '.aac';
  return mimeType.includes('ogg') ? '.ogg' : '.webm';
}
