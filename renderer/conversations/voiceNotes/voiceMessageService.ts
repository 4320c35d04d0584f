import { logger } from '../../core/log';
import { formatClock } from '../../core/times';
import { revokeBlobUrl } from '../files';
import { createPlayback, getAudioDuration } from './playback';
import { createRecording } from './recording';

let instance: ReturnType<typeof createVoiceMessageService> | undefined;

/** Records and plays voice notes, for the whole window. */
export const VoiceMessageService = {
  getInstance() {
    instance ??= createVoiceMessageService();
    return instance;
  },
};

function createVoiceMessageService() {
  logger.messaging.log('🎤 [VoiceMessageService] Initialized');
  return {
    ...createRecording(),
    ...createPlayback(),
    getAudioDuration,
    revokeBlobUrl,
    /** As "01:05". */
    formatTime: (seconds: number) => formatClock(seconds).padStart(5, '0'),
  };
}
