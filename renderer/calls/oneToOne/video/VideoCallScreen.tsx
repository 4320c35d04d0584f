import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import { AuthStore } from '../../../core/session';
import { Button, classNames, Spinner } from '../../../core/ui';
import {
  BackgroundEffectPicker,
  isServiceParticipant,
  useCallDuration,
  useLiveKitTracks,
  useVideoEffects,
  VideoView,
} from '../../../rooms';
import {
  CallAvatar,
  CallControls,
  ConnectionQualityBadge,
  formatCallDuration,
  SubtitleOverlay,
  shownName,
  VolumeControls,
} from '../../widgets';
import { useContactAvatar } from '../useContactAvatar';
import { useVolumeSettings } from '../useVolumeSettings';
import { readVideoCall } from './routes';
import { useCallSubtitles } from './useCallSubtitles';
import { useVideoCall } from './useVideoCall';
import './VideoCallScreen.css';

/** An answered video call with one other person. */
export function VideoCallScreen() {
  const call = readVideoCall(useLocation().state);
  const { sourceLanguage = 'es', targetLanguage, otherUser } = call;
  const { t } = useTranslation();
  const videoCall = useVideoCall(call);
  const { media, translator, translationEnabled, connectedAt } = videoCall;
  const background = useVideoEffects(media.room);
  const volumes = useVolumeSettings('VideoCall');
  const { originalVoiceSettings, translationVolumeSettings } = volumes;
  useLiveKitTracks({
    room: media.room,
    translationEnabled,
    myLanguage: sourceLanguage,
    peerLanguage: targetLanguage,
    ...volumes.heard,
    outputDeviceId: call.outputDeviceId,
  });
  const subtitles = useCallSubtitles({
    room: media.room,
    translationEnabled,
    callSessionId: call.callSessionId,
    myLanguage: sourceLanguage,
    peerLanguage: targetLanguage,
    myId: AuthStore((state) => state.user?.id),
  });
  const duration = useCallDuration({ startTime: connectedAt, isActive: media.isConnected });
  const contactAvatar = useContactAvatar(otherUser.id ?? null, otherUser.username || null);

  const otherName = shownName(otherUser.username);
  const controls = (
    <CallControls
      microphoneEnabled={media.isMicrophoneEnabled}
      onToggleMicrophone={media.toggleMicrophone}
      showCamera
      cameraEnabled={media.isCameraEnabled}
      onToggleCamera={media.toggleCamera}
      backgroundEffect={<BackgroundEffectPicker state={background} />}
      speakerEnabled={!volumes.silenciado}
      onToggleSpeaker={volumes.alternarSilencio}
      onEndCall={videoCall.hangUp}
      canEndCall={!videoCall.isOver}
    />
  );
  if (videoCall.error) {
    return <NoCall text={videoCall.error} onBack={videoCall.goBack} isFailure />;
  }
  if (!videoCall.canJoin) return <NoCall text={t('call.noActiveCall')} onBack={videoCall.goBack} />;
  if (connectedAt === null) {
    return (
      <main className="video-call video-call-waiting stage">
        <Spinner size={48} label="" />
        <p role="status">{t('videoCall.connectingWith', { username: otherName })}</p>
        <CallControls
          showMicrophone={false}
          onEndCall={videoCall.hangUp}
          canEndCall={!videoCall.isOver}
        />
      </main>
    );
  }
  const otherPerson = media.remoteParticipants.find(
    ({ identity }) => !isServiceParticipant(identity),
  );
  return (
    <main className="video-call stage">
      {otherPerson ? (
        <VideoView participant={otherPerson} participantName={otherName} />
      ) : (
        <div className="video-call-waiting">
          <CallAvatar avatarUrl={otherUser.avatar ?? contactAvatar} username={otherName} />
        </div>
      )}
      <header className="video-call-top">
        <Pill className="video-call-person">
          <strong dir="auto">{otherName}</strong>
          {media.isConnected && <time>{formatCallDuration(duration)}</time>}
        </Pill>
        {translationEnabled && (
          <Pill className={translator.waitingForBot ? 'call-tone-warning' : 'call-tone-success'}>
            <span role="status">{translator.translationStatus || t('call.translationActive')}</span>
            {sourceLanguage && targetLanguage && (
              <span className="video-call-languages">
                {`${targetLanguage} → ${sourceLanguage}`.toUpperCase()}
              </span>
            )}
          </Pill>
        )}
        <ConnectionQualityBadge
          quality={videoCall.quality}
          isReconnecting={videoCall.isOtherReconnecting}
        />
      </header>
      {translationEnabled && (
        <>
          <SubtitleOverlay
            subtitle={subtitles.currentSubtitle}
            isVisible={subtitles.currentSubtitle !== null}
            username={otherName}
          />
          <SubtitleOverlay
            subtitle={subtitles.mySubtitle}
            isVisible={subtitles.mySubtitle !== null}
            username={t('chat.you')}
            position="bottom"
          />
          <VolumeControls
            originalVoiceEnabled={originalVoiceSettings.enabled}
            originalVoiceVolume={originalVoiceSettings.volumePercent}
            onOriginalVoiceVolumeChange={volumes.handleOriginalVoiceVolumeChange}
            translationVolume={translationVolumeSettings.volumePercent}
            onTranslationVolumeChange={volumes.handleTranslationVolumeChange}
          />
        </>
      )}
      {media.localParticipant && (
        <div className="video-call-preview">
          <VideoView participant={media.localParticipant} participantName={t('chat.you')} isLocal />
        </div>
      )}
      <div className="video-call-controls">{controls}</div>
    </main>
  );
}

function Pill({ className, children }: { className?: string; children: ReactNode }) {
  return <div className={classNames('video-call-pill', className)}>{children}</div>;
}

function NoCall(props: { text: string; onBack(): void; isFailure?: boolean }) {
  const { t } = useTranslation();
  return (
    <main className="video-call video-call-waiting stage">
      <p role={props.isFailure ? 'alert' : undefined}>{props.text}</p>
      <Button variant="outline" onClick={props.onBack}>
        {t('videoCall.goBack')}
      </Button>
    </main>
  );
}
