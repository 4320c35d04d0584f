import { MicOff } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { asRecord, finiteNumber, safeJsonParse } from '../../core/net';
import { AuthStore } from '../../core/session';
import { Button, type ButtonProps, Spinner } from '../../core/ui';
import { AudioProcessingModal } from './AudioProcessingModal';
import { useTranslatedAudio, useVoiceAudioSource } from './audioSource';
import { DisplayOptionsModal } from './DisplayOptionsModal';
import { useSinglePlayer } from './useSinglePlayer';
import { useVoiceTranslation } from './useVoiceTranslation';
import { VoicePlayerBar } from './VoicePlayerBar';
import { VoiceTranscriptionBox } from './VoiceTranscriptionBox';
import './VoiceMessageBubble.css';

export interface VoiceMessageBubbleProps {
  message: MessageRow;
  onUpdateMessage: (id: string, changes: Partial<MessageRow>) => unknown;
}

/** What a voice note shows inside its message's bubble. */
export function VoiceMessageBubble(props: VoiceMessageBubbleProps) {
  const { message } = props;
  const { t } = useTranslation();
  const userId = AuthStore((state) => state.user?.id);
  const [dialog, setDialog] = useState<'processing' | 'options' | null>(null);
  const source = useVoiceAudioSource(message);
  const translator = useVoiceTranslation({ ...props, url: source.url });
  const { translation, displayOptions, isProcessing } = translator;
  const translatedUrl = useTranslatedAudio(translation.translated_audio_path);
  const player = useSinglePlayer(source.url);
  const translatedPlayer = useSinglePlayer(translatedUrl);

  const isLocal = message.is_local === 1;
  const isTranslated = translation.audio_translation_status === 'completed';
  const { transcription_text, translated_text, translated_to } = translation;

  return (
    <div className="voice-message">
      <VoicePlayerBar
        isPlaying={player.isPlaying}
        progress={player.progress}
        duration={player.duration || recordedSeconds(message)}
        isLoading={source.isLoading}
        disabled={!source.url}
        isLocal={isLocal}
        onTogglePlay={player.toggle}
      />
      {source.missing && (
        <p className="voice-message-missing">
          <MicOff size={14} />
          {source.missing === 'gone'
            ? t('chat.voiceMessage.notAvailable')
            : t('documentMessage.errorDownloading')}
        </p>
      )}
      {!isLocal && !isTranslated && !isProcessing && !source.missing && (
        <Action onClick={() => setDialog('processing')}>
          {t('chat.voiceMessage.processAudio')}
        </Action>
      )}
      {isProcessing && (
        <p className="voice-message-progress">
          <Spinner size={12} label="" />
          {t('chat.voiceMessage.processing')}
        </p>
      )}
      {translator.error && (
        <p className="voice-message-error" role="alert">
          {translator.error}
          <Action onClick={() => setDialog('processing')}>{t('common.retry')}</Action>
        </p>
      )}
      {translatedUrl && displayOptions.showTranslatedAudio && (
        <VoicePlayerBar
          isPlaying={translatedPlayer.isPlaying}
          progress={translatedPlayer.progress}
          duration={translatedPlayer.duration}
          isLocal={isLocal}
          isTranslated
          onTogglePlay={translatedPlayer.toggle}
        />
      )}
      {isTranslated && transcription_text && displayOptions.showOriginalTranscription && (
        <VoiceTranscriptionBox
          type="original"
          text={transcription_text}
          language={translation.transcription_language}
          label={t('chat.voiceMessage.transcription')}
        />
      )}
      {translated_text && translated_to && displayOptions.showTranslatedTranscription && (
        <VoiceTranscriptionBox
          type="translated"
          text={translated_text}
          language={translated_to}
          label={t('chat.voiceMessage.translatedText')}
        />
      )}
      {!isLocal && isTranslated && transcription_text && translated_text && !isProcessing && (
        <Action onClick={() => setDialog('options')}>{t('audioProcessing.displayOptions')}</Action>
      )}

      <AudioProcessingModal
        key={userId}
        visible={dialog === 'processing'}
        onClose={() => setDialog(null)}
        onProcess={(sourceLanguage, targetLanguage, gender, options) =>
          translator.process({ sourceLanguage, targetLanguage, gender, displayOptions: options })
        }
      />
      <DisplayOptionsModal
        visible={dialog === 'options'}
        onClose={() => setDialog(null)}
        displayOptions={displayOptions}
        onChangeDisplayOptions={translator.changeDisplayOptions}
      />
    </div>
  );
}

function Action(props: ButtonProps) {
  return <Button variant="link" size="sm" className="voice-message-action" {...props} />;
}

/** As its recorder measured it; 0 when it did not say. */
function recordedSeconds({ metadata }: MessageRow): number {
  const { duration } = asRecord(safeJsonParse(metadata ?? ''));
  return finiteNumber(duration) ?? 0;
}
