import { useMemo } from 'react';
import { ORIGINAL_VOICE_VOLUME_LIMITS, TRANSLATION_VOLUME_LIMITS } from '../../../core/volumes';
import { TranslationPanel, type TranslationPanelProps } from '../../captions';
import { useTranscript } from './RoomTranscript';
import type { RoomState } from './useRoomState';
import { useSaveTranscript } from './useSaveTranscript';

/** How the person is translated in this room, and what has been said in it. */
export function RoomTranslationPanel({ state }: { state: RoomState }) {
  const { entries } = useTranscript();
  const settings = useMemo(() => settingsOf(state), [state]);
  const save = useSaveTranscript(state);
  return <TranslationPanel {...settings} entries={entries} onDownload={save} />;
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
