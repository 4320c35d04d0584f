import {
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { AuthStore } from '../../../core/session';
import {
  BackgroundEffectPicker,
  type CallSession,
  FloatingCaption,
  NoTranslationNotice,
  type SpokenWords,
  saveTextFile,
  speakerDisplayName,
  TranslationPanel,
  transcriptFileName,
  useFloatingEntry,
  useMeetingRoom,
  useRemoteParticipants,
  useRoomTranscript,
  useRoomVolumes,
  useSpeakerCaptions,
  useTilesForSpeakers,
  useUntranslatedNotice,
  useVideoEffects,
  VideoGrid,
  VideoView,
} from '../../../rooms';
import { REASON_COMES_WITHIN_MS, useWhenLeftAlone } from '../../oneToOne/useWhenLeftAlone';
import { VolumeControls } from '../../widgets';
import { GroupCallControls } from './GroupCallControls';
import type { GroupCallRouteState } from './GroupCallScreen';
import { useAdminBadges } from './useAdminBadges';
import { useGroupCallMedia } from './useGroupCallMedia';
import { useGroupNames } from './useGroupNames';

export interface GroupCallRoomProps {
  ref: Ref<SpokenWords>;
  session: CallSession;
  groupName: string;
  route: GroupCallRouteState;
  /** Shown until the person is in the room. */
  connecting: ReactNode;
  onHangUp(): Promise<void>;
  /** Nobody has pressed. */
  onOver(options?: { tellsService: boolean; text: string }): Promise<void>;
  onFailed(error: unknown): Promise<void>;
}

/** The people of the call, what they say, and the person's own controls. */
export function GroupCallRoom(props: GroupCallRoomProps) {
  const { session, groupName, route, connecting, onHangUp, onOver, onFailed } = props;
  const { t, i18n } = useTranslation();
  const user = AuthStore((state) => state.user);
  const myLanguage = user?.preferredLanguage || 'en';
  const isTranslated = session.translationEnabled;
  const [isPanelOpen, setIsPanelOpen] = useState(true);
  const [hasSubtitles, setHasSubtitles] = useState(true);
  const [showsMyVideo, setShowsMyVideo] = useState(true);
  const [isMyVideoSmall, setIsMyVideoSmall] = useState(false);
  const media = useGroupCallMedia(
    route.initialMicEnabled ?? true,
    route.initialCameraEnabled ?? true,
  );

  const { room, subscription, phase, isReconnecting, untranslated, lastSpoke, showTiles } =
    useMeetingRoom(session, {
      listenLanguage: myLanguage,
      translationActive: isTranslated,
      devices: media.devices,
      inputDeviceId: route.inputDeviceId,
      outputDeviceId: route.outputDeviceId,
      // Its own words are for who reads the log.
      onConnectionFailed: (cause) => void onFailed(new Error('', { cause })),
      onReconnected() {},
    });
  const followRoom = useEffectEvent(() => {
    // The same person has joined from another device: leaving would take the call away there.
    const text = t('meetings.room.replacedByAnotherDevice');
    if (phase === 'replaced') void onOver({ tellsService: false, text });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each phase is followed once.
  useEffect(() => followRoom(), [phase]);
  useWhenLeftAlone(phase === 'dropped', REASON_COMES_WITHIN_MS, () => void onOver());

  const people = useRemoteParticipants(room);
  const names = useGroupNames(session, people);
  const transcript = useRoomTranscript(room, {
    myLanguage,
    myUserId: user?.id ?? '',
    enabled: isTranslated,
  });
  const { entries, latest } = transcript;
  const captions = useSpeakerCaptions(entries, isTranslated && hasSubtitles);
  const floating = useFloatingEntry(latest, isTranslated && !isPanelOpen);
  const notice = useUntranslatedNotice(untranslated);
  const volumes = useRoomVolumes(subscription, { savesAtOnce: true });
  useTilesForSpeakers(room, people.length);
  const badges = useAdminBadges(route.groupId);
  const background = useVideoEffects(room);

  const myName = user?.displayName || user?.username || t('chat.you');
  const save = () => {
    const text = transcript.toText(i18n.language || 'es', names, myName, t('common.unknownUser'));
    saveTextFile(transcriptFileName(groupName), text);
  };
  useImperativeHandle(props.ref, () => ({ isSaved: transcript.isSaved, save }));

  if (!room) return connecting;
  const me = room.localParticipant;
  return (
    <main className="group-call">
      <div className="group-call-room stage">
        <header className="group-call-header">
          <h1 dir="auto">{groupName}</h1>
          <p>{t('groups.call.participants', { count: people.length + 1 })}</p>
          {isReconnecting && (
            <p className="call-tone-warning" role="status">
              {t('meetings.room.reconnecting')}
            </p>
          )}
        </header>
        <div className="group-call-stage">
          <VideoGrid
            localParticipant={showsMyVideo && !isMyVideoSmall ? me : null}
            remoteParticipants={people}
            participantNames={names}
            badges={badges}
            subtitles={captions}
            ultimaVezQueHablo={lastSpoke}
            onVisibles={showTiles}
          />
          {showsMyVideo && isMyVideoSmall && (
            <VideoView
              participant={me}
              participantName={myName}
              isLocal
              className="group-call-self"
            />
          )}
          <NoTranslationNotice
            nombres={notice.identities.map((id) => names.get(id) ?? t('common.unknownUser'))}
            onDismiss={notice.dismiss}
          />
          <FloatingCaption
            // Below stand the names, and what each person says.
            position="top"
            entry={floating}
            name={floating ? speakerDisplayName(floating, names, myName) : undefined}
          />
          {isTranslated && (
            <VolumeControls
              originalVoiceEnabled={volumes.originalVoice.enabled}
              originalVoiceVolume={volumes.originalVoice.volumePercent}
              onOriginalVoiceVolumeChange={volumes.changeOriginalVoice}
              translationVolume={volumes.translationPercent}
              onTranslationVolumeChange={volumes.changeTranslation}
            />
          )}
        </div>
        <GroupCallControls
          micEnabled={media.isOn.microphone}
          cameraEnabled={media.isOn.camera}
          onEndCall={() => void onHangUp()}
          onToggleMicrophone={() => media.devices.press('microphone')}
          onToggleCamera={() => media.devices.press('camera')}
          onSwitchCamera={() => void media.switchCamera(room)}
          backgroundEffect={
            <BackgroundEffectPicker state={background} size="small" className="room-control" />
          }
          translation={
            isTranslated
              ? { isPanelOpen, setIsPanelOpen, hasSubtitles, setHasSubtitles }
              : undefined
          }
          showsMyVideo={showsMyVideo}
          onShowMyVideo={setShowsMyVideo}
          isMyVideoSmall={isMyVideoSmall}
          onMyVideoSmall={setIsMyVideoSmall}
        />
      </div>
      {isTranslated && isPanelOpen && (
        <TranslationPanel
          entries={entries}
          myLanguage={myLanguage}
          participantNames={names}
          myDisplayName={myName}
          onClose={() => setIsPanelOpen(false)}
          onDownload={save}
        />
      )}
    </main>
  );
}
