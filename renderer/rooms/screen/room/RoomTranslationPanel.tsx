import { useTranslation } from 'react-i18next';
import { ORIGINAL_VOICE_VOLUME_LIMITS, TRANSLATION_VOLUME_LIMITS } from '../../../core/volumes';
import { TranslationPanel, transcriptFileName } from '../../captions';
import { useTranscript } from './RoomTranscript';
import { saveTextFile } from './saveTextFile';
import type { RoomState } from './useRoomState';

/** How the person is translated in this room, and what has been said in it. */
export function RoomTranslationPanel({ state }: { state: RoomState }) {
  const { props, room, names, guests, subtitles, panel, volumes, listening, declared } = state;
  const { session, meetingId, onTranslationEnabledChange } = props;
  const { myDisplayName, myIdentity, roomName } = session;
  const { t, i18n } = useTranslation();
  const { entries, toText } = useTranscript();

  const download = () => {
    const guest = t('call.people.guest');
    const text = toText(i18n.language || 'es', names, myDisplayName, guest);
    saveTextFile(transcriptFileName(roomName), text);
  };

  return (
    <TranslationPanel
      subtitulos={
        meetingId && !state.isGuest
          ? {
              estado: subtitles.estado,
              onCambiar: subtitles.cambiar,
              laReunionTraduce: state.translationActive,
            }
          : undefined
      }
      entries={entries}
      myLanguage={listening.language}
      participantNames={names}
      myDisplayName={myDisplayName}
      onClose={panel.close}
      onDownload={download}
      undeclared={declared.undeclared}
      onAskLanguage={declared.askFor}
      guests={guests ? { ...guests, myIdentity } : undefined}
      settings={{
        translationVolume: volumes.translationPercent,
        onTranslationVolume: volumes.changeTranslation,
        translationMin: TRANSLATION_VOLUME_LIMITS.min,
        originalVoiceEnabled: volumes.originalVoice.enabled,
        onOriginalVoiceEnabled: volumes.switchOriginalVoice,
        originalVoiceVolume: volumes.originalVoice.volumePercent,
        onOriginalVoiceVolume: volumes.changeOriginalVoice,
        originalVoiceMax: ORIGINAL_VOICE_VOLUME_LIMITS.max,
        room,
        micActive: panel.isMeterActive,
        micMuted: !state.isOn.microphone,
        onListenLanguage: listening.change,
        translationEnabled: state.translationActive,
        esLaMia: props.translationSwitchIsMine,
        onTranslationEnabled: onTranslationEnabledChange && state.switchTranslation,
        spokenLanguage: props.spokenLanguage,
        onSpokenLanguage: state.changeSpokenLanguage,
        voiceGender: props.voiceGender,
        onVoiceGender: props.onVoiceGenderChange,
        allowedLanguages: props.allowedLanguages,
      }}
    />
  );
}
