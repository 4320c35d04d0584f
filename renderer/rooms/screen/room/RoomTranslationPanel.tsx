import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { ORIGINAL_VOICE_VOLUME_LIMITS, TRANSLATION_VOLUME_LIMITS } from '../../../core/volumes';
import { TranslationPanel, type TranslationPanelProps, transcriptFileName } from '../../captions';
import { useTranscript } from './RoomTranscript';
import { saveTextFile } from './saveTextFile';
import type { RoomState } from './useRoomState';

/** How the person is translated in this room, and what has been said in it. */
export function RoomTranslationPanel({ state }: { state: RoomState }) {
  const { t, i18n } = useTranslation();
  const { entries, toText } = useTranscript();
  const settings = useMemo(() => settingsOf(state), [state]);
  const download = () => {
    const { names, props } = state;
    const { myDisplayName, roomName } = props.session;
    const text = toText(i18n.language || 'es', names, myDisplayName, t('call.people.guest'));
    saveTextFile(transcriptFileName(roomName), text);
  };
  return <TranslationPanel {...settings} entries={entries} onDownload={download} />;
}

/** All but what is said. */
function settingsOf(state: RoomState): Omit<TranslationPanelProps, 'entries' | 'onDownload'> {
  const { props, names, guests, subtitles, panel, volumes, listening, declared } = state;
  const { session, meetingId, onTranslationEnabledChange } = props;
  const { myDisplayName, myIdentity } = session;
  return {
    subtitulos:
      meetingId && !state.isGuest
        ? {
            estado: subtitles.estado,
            onCambiar: subtitles.cambiar,
            laReunionTraduce: state.translationActive,
          }
        : undefined,
    myLanguage: listening.language,
    participantNames: names,
    myDisplayName,
    onClose: panel.close,
    undeclared: declared.undeclared,
    onAskLanguage: declared.askFor,
    guests: guests ? { ...guests, myIdentity } : undefined,
    settings: {
      translationVolume: volumes.translationPercent,
      onTranslationVolume: volumes.changeTranslation,
      translationMin: TRANSLATION_VOLUME_LIMITS.min,
      originalVoiceEnabled: volumes.originalVoice.enabled,
      onOriginalVoiceEnabled: volumes.switchOriginalVoice,
      originalVoiceVolume: volumes.originalVoice.volumePercent,
      onOriginalVoiceVolume: volumes.changeOriginalVoice,
      originalVoiceMax: ORIGINAL_VOICE_VOLUME_LIMITS.max,
      room: state.room,
      micActive: panel.isMeterActive,
      micMuted: !state.isOn.microphone,
      translationEnabled: state.translationActive,
      esLaMia: props.translationSwitchIsMine,
      onTranslationEnabled: onTranslationEnabledChange && state.switchTranslation,
      language: listening.wanted ?? props.spokenLanguage,
      onLanguage: state.changeLanguage,
      voiceGender: props.voiceGender,
      onVoiceGender: props.onVoiceGenderChange,
      allowedLanguages: props.allowedLanguages,
    },
  };
}
