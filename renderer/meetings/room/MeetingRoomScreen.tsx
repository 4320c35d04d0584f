import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate, useParams } from 'react-router';
import { logger } from '../../core/log';
import {
  followRole,
  isAllowedByControl,
  isOpenControl,
  joinCodeOfRoom,
  namesByIdentity,
} from '../../core/meetings';
import { wish } from '../../core/net';
import { showErrorNotice } from '../../core/notices';
import { AuthStore, useProfileLanguageOr } from '../../core/session';
import { Button, type VoiceGender } from '../../core/ui';
import {
  type RoomLeaving,
  RoomView,
  useDeclareSpokenLanguage,
  useMeetingRoomEvents,
  useOnSocketConnect,
} from '../../rooms';
import { MeetingsService } from '../../store';
import { MeetingsStore } from '../store';
import { isMeetingModerator } from './isMeetingModerator';
import { MeetingNotices } from './MeetingNotices';
import type { MeetingRoomEntry, MeetingWindowEntry } from './roomEntry';
import { useLobby } from './useLobby';
import './MeetingRoomScreen.css';

interface MeetingRoomScreenProps {
  /** What the meeting's own window was opened with. The main window hands it over on the way here. */
  fromWindow?: MeetingWindowEntry;
  /** In place of the way back to the meeting. */
  onLeave?(): void;
}

/** A meeting that one takes part in. */
export function MeetingRoomScreen({ fromWindow, onLeave }: MeetingRoomScreenProps) {
  const { meetingId } = useParams();
  const { state } = useLocation();
  const entry = fromWindow ?? (state as MeetingRoomEntry | null);
  if (!entry?.session) return <NoSession />;
  return (
    <MeetingRoom entry={entry} meetingId={fromWindow?.meetingId ?? meetingId} onLeave={onLeave} />
  );
}

interface MeetingRoomProps extends Pick<MeetingRoomScreenProps, 'onLeave'> {
  entry: MeetingRoomEntry;
  meetingId: string | undefined;
}

function MeetingRoom({ entry, meetingId, onLeave }: MeetingRoomProps) {
  const { t } = useTranslation();
  const { session } = entry;
  const navigate = useNavigate();
  const user = AuthStore((state) => state.user);
  const meeting = MeetingsStore(({ meetings }) => meetings.find(({ id }) => id === meetingId));
  const profileLanguage = useProfileLanguageOr('es');
  const [spokenLanguage, setSpokenLanguage] = useState(entry.spokenLanguage || profileLanguage);
  const [voice, setVoice] = useState(
    entry.voiceGender ?? (user?.voiceGender as VoiceGender | undefined),
  );
  const [role, setRole] = useState(session.myRole);
  const [reconnections, setReconnections] = useState(0);

  const isTranslating = meeting?.translationEnabled ?? session.translationEnabled;
  const { translationControl } = meeting ?? {};
  const mayTranslate = followRole(
    session.canToggleTranslation ?? (session.isModerator || isOpenControl(translationControl)),
    [session.myRole, role],
    (rol) => isAllowedByControl(translationControl, { rol, esInvitado: false }),
  );
  const isModerator = isMeetingModerator({
    isModerator: session.isModerator,
    organizerUserId: meeting?.organizerUserId,
    myUserId: user?.id,
  });

  const told = useMeetingRoomEvents(meetingId);
  const lobby = useLobby(meetingId, isModerator && meeting?.lobbyEnabled !== false);
  const declaration = useDeclareSpokenLanguage({
    meetingId,
    language: spokenLanguage,
    voice,
    isTranslating,
    reconnections,
    declare: (...spoken) => MeetingsService.getInstance().declareLanguage(...spoken),
  });
  // What changed while nobody could tell.
  useOnSocketConnect(meetingId, MeetingsStore.getState().fetchMeeting);

  const switchTranslation = async (translationEnabled: boolean) => {
    if (!meetingId) return;
    const changed = await wish(`translation of meeting ${meetingId}`, () =>
      MeetingsStore.getState().updateMeeting(meetingId, { translationEnabled }),
    );
    if (changed !== null) return;
    logger.call.warn('[MeetingRoom] No se pudo cambiar la traducción de la reunión');
    showErrorNotice(t('meetings.errors.updateFailed'));
    // The room would go on to switch the subtitles on.
    throw new Error('UPDATE_FAILED');
  };
  const leave = (how?: RoomLeaving) => {
    // Who came in from somewhere else is still in the meeting there.
    if (meetingId && !how?.replaced) tellThatLeft(meetingId);
    if (onLeave) onLeave();
    else navigate(`/meetings/${encodeURIComponent(meetingId ?? '')}`, { replace: true });
  };

  return (
    <div className="meeting-room">
      <RoomView
        session={session}
        title={meeting?.title || session.roomName}
        listenLanguage={entry.listenLanguage || profileLanguage}
        spokenLanguage={spokenLanguage}
        onSpokenLanguageChange={setSpokenLanguage}
        onListenLanguageChange={(language) => requestListenLanguage(session.roomName, language)}
        translationEnabled={isTranslating}
        onTranslationEnabledChange={mayTranslate ? switchTranslation : undefined}
        translationSwitchIsMine={!mayTranslate}
        voiceGender={voice}
        onVoiceGenderChange={setVoice}
        meetingId={meetingId}
        participantNames={
          new Map([...namesByIdentity(session.participants), ...told.participantNames])
        }
        knownLanguages={new Map([...lobby.knownLanguages, ...told.declaredLanguages])}
        overlay={<MeetingNotices told={told} declaration={declaration} lobby={lobby} />}
        initialMicEnabled={entry.micEnabled}
        initialCameraEnabled={entry.cameraEnabled}
        onRoleChange={setRole}
        onReconnected={() => setReconnections((count) => count + 1)}
        onLeave={leave}
      />
    </div>
  );
}

function NoSession() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <div className="meeting-room-missing">
      <p>{t('meetings.room.noSession')}</p>
      <Button variant="outline" onClick={() => navigate('/meetings')}>
        {t('common.back')}
      </Button>
    </div>
  );
}

async function requestListenLanguage(
  roomName: string,
  language: string,
): Promise<boolean | undefined> {
  const joinCode = joinCodeOfRoom(roomName);
  if (!joinCode) return true;
  const answer = await wish('listen language', (options) =>
    MeetingsService.getInstance().setListenLanguage(joinCode, language, options),
  );
  if (!answer || answer.unanswered) return undefined;
  const { success, error } = answer;
  if (!success) {
    logger.call.warn('[MeetingRoom] El servidor no aceptó el idioma de escucha:', error);
  }
  return success;
}

/** Nobody waits for it: the window may close at once. */
function tellThatLeft(meetingId: string): void {
  MeetingsService.getInstance()
    .leaveMeeting(meetingId)
    .catch((error) => logger.call.warn('[MeetingRoom] Error al salir:', error));
}
