import { logger } from '../../core/log';
import { revokeBlobUrl } from '../files';
import { createPlayback, getAudioDuration } from './playback';
import { createRecording } from './recording';
import { formatTime } from './voiceDurations';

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
    formatTime,
  };
}
