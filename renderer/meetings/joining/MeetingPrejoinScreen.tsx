import { useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate, useParams } from 'react-router';
import { useOfferedLanguages } from '../../core/configuration';
import type { MeetingRecord } from '../../core/meetings';
import { AuthStore, useProfileLanguage } from '../../core/session';
import { isWindowTaken, MicrophoneArbiter } from '../../core/sound';
import {
  Button,
  MediaPreview,
  useIsPageVisible,
  useMediaPreview,
  type VoiceGender,
  VoiceGenderPicker,
} from '../../core/ui';
import { formatTimeRange } from '../dates';
import { MeetingPage } from '../MeetingPage';
import { showRunningMeeting } from '../room';
import { WithMeeting } from '../WithMeeting';
import { MeetingLanguageSelect } from './MeetingLanguageSelect';
import { pickMeetingLanguage } from './pickMeetingLanguage';
import { useMeetingEntrance } from './useMeetingEntrance';
import type { MeetingEntry } from './useTrialJoin';
import './MeetingPrejoinScreen.css';

/** The last look in the mirror before a meeting. */
export function MeetingPrejoinScreen() {
  const { meetingId = '' } = useParams();
  const navigate = useNavigate();
  // The mirror would open a camera beside the one of the room.
  const [isInRoom] = useState(() => isWindowTaken('meeting'));
  useEffect(() => {
    if (!isInRoom) return;
    void showRunningMeeting();
    navigate('/meetings', { replace: true });
  }, [isInRoom, navigate]);
  if (isInRoom) return null;
  return (
    <WithMeeting id={meetingId} rereads>
      {(meeting) => <Preparation key={meeting.id} meeting={meeting} />}
    </WithMeeting>
  );
}

function Preparation({ meeting }: { meeting: MeetingRecord }) {
  const { t, i18n } = useTranslation();
  const navigate = useNavigate();
  const entry = (useLocation().state ?? {}) as Partial<MeetingEntry>;
  const preview = useMediaPreview(useIsPageVisible());
  const { enter, isJoining, error } = useMeetingEntrance(meeting, entry, preview);
  const { setMicEnabled } = preview;
  useEffect(() => {
    // What they say to one person isn't for a whole meeting.
    if (MicrophoneArbiter.isSilenced('meeting')) setMicEnabled(false);
    return MicrophoneArbiter.onSilenced('meeting', () => setMicEnabled(false));
  }, [setMicEnabled]);

  const [pickedLanguage, setPickedLanguage] = useState<string>();
  const profileLanguage = useProfileLanguage();
  const offered = useOfferedLanguages().map(({ code }) => code);
  const spokenLanguage =
    pickedLanguage ??
    pickMeetingLanguage({ profileLanguage, interfaceLanguage: i18n.language, offered });

  const [pickedVoice, setPickedVoice] = useState<VoiceGender>();
  const ownVoice = AuthStore((state) => state.user?.voiceGender) as VoiceGender | undefined;
  const voiceGender = pickedVoice ?? ownVoice;
  const lacksVoice = meeting.translationEnabled && !voiceGender;

  const enterId = useId();

  return (
    <MeetingPage
      title={meeting.title}
      describedBy={enterId}
      about={formatTimeRange(meeting.startsAt, meeting.endsAt, i18n.language)}
      onBack={() => navigate(-1)}
      className="meeting-prejoin"
    >
      <MediaPreview {...preview} />
      <div className="meeting-prejoin-choices">
        <MeetingLanguageSelect
          label={t('meetings.prejoin.spokenLanguage')}
          hint={t('meetings.prejoin.spokenHint')}
          value={spokenLanguage}
          onChange={setPickedLanguage}
        />
        <VoiceGenderPicker
          label={t('meetings.prejoin.voice')}
          hint={t('meetings.prejoin.voiceHint')}
          maleLabel={t('meetings.prejoin.voiceMale')}
          femaleLabel={t('meetings.prejoin.voiceFemale')}
          value={voiceGender}
          onChange={setPickedVoice}
        />
        {error && (
          <p className="meeting-prejoin-error" role="alert">
            {error}
          </p>
        )}
        {lacksVoice && <p>{t('meetings.prejoin.voiceRequired')}</p>}
        <Button
          id={enterId}
          variant="primary"
          size="lg"
          disabled={lacksVoice}
          isLoading={isJoining}
          onClick={() => enter({ spokenLanguage, voiceGender })}
        >
          {t('meetings.prejoin.join')}
        </Button>
      </div>
    </MeetingPage>
  );
}
