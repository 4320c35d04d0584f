import { Phone } from 'lucide-react';
import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import { getLanguageByCode } from '../../../core/constants';
import { logger } from '../../../core/log';
import { formatPhoneNumber } from '../../../core/phoneNumbers';
import { useConversation } from '../../../core/sound';
import { useCallDuration, useGivingWay, useLiveKitTracks } from '../../../rooms';
import {
  CallAvatar,
  CallControls,
  CallHeader,
  CallStatus,
  ConnectionQualityBadge,
  SpeakingIndicator,
  SubtitleOverlay,
  shownName,
  VolumeControls,
} from '../../widgets';
import { type CallData, type CallPhase, callStore, otherPersonOf } from '../callStore';
import { useContactAvatar } from '../useContactAvatar';
import { useEndWithPage } from '../useEndWithPage';
import { useShownCall } from '../useShownCall';
import { useVolumeSettings } from '../useVolumeSettings';
import { useAudioCall } from './useAudioCall';
import './CallScreen.css';

const OVER: CallPhase[] = ['ending', 'ended', 'error'];

/** What the set-up of the call has chosen. */
export interface CallRouteState {
  /** True when absent. */
  initialMicEnabled?: boolean;
  inputDeviceId?: string;
  outputDeviceId?: string;
  /** What this person speaks. */
  sourceLanguage?: string;
}

/** An audio call with one other person, or with a telephone. */
export function CallScreen() {
  const call = useShownCall();
  return call.callSessionId ? <AudioCall call={call} /> : <NoActiveCall />;
}

function AudioCall({ call }: { call: CallData }) {
  const { t } = useTranslation();
  const route: CallRouteState = useLocation().state ?? {};
  const { phoneLine } = call;
  const isTranslated = call.translationEnabled || phoneLine !== null;
  const audioCall = useAudioCall(call, { ...route, isTranslated });
  const { media, translator, connectedTime, viewState } = audioCall;
  const volumes = useVolumeSettings('CallScreen');
  const { silenciado, originalVoiceSettings, translationVolumeSettings } = volumes;
  useLiveKitTracks({
    room: media.room,
    translationEnabled: isTranslated,
    myLanguage: phoneLine?.myLanguage ?? route.sourceLanguage ?? 'es',
    ...volumes.heard,
    outputDeviceId: route.outputDeviceId,
  });
  const duration = useCallDuration({
    startTime: connectedTime,
    isActive: viewState === 'connected',
  });
  useConversation('call', !OVER.includes(viewState), () => {
    // The store has the next call by then, which the person has just accepted.
    if (callStore.getState().callState !== 'connecting') void audioCall.hangUp();
  });
  useGivingWay('call', {
    isTalking: viewState === 'connecting' || viewState === 'connected',
    hangUp: audioCall.hangUp,
  });
  useEndWithPage();

  const isIncoming = call.callDirection === 'incoming';
  const otherName = phoneLine
    ? formatPhoneNumber(phoneLine.callerPhone) || t('incomingCall.hiddenNumber')
    : shownName(isIncoming ? call.callerUsername : call.calleeUsername);
  const contactAvatar = useContactAvatar(otherPersonOf(call), otherName);
  const avatarUrl = call.remoteAvatarUrl ?? contactAvatar;
  const [own, theirs] = isIncoming
    ? [call.calleeLanguage, call.callerLanguage]
    : [call.callerLanguage, call.calleeLanguage];
  // A translation that stops leaves no words about itself behind.
  const waitingForBot = isTranslated && translator.waitingForBot;
  const translationStatus = isTranslated && translator.translationStatus;
  const isTheirVoiceHeard =
    call.isRemoteSpeaking &&
    audioCall.isOtherVoiceInRoom &&
    viewState === 'connected' &&
    call.connectionQuality !== 'reconnecting';

  return (
    <main className="call-screen stage">
      <div className="call-screen-top">
        <ConnectionQualityBadge
          quality={call.connectionQuality}
          isReconnecting={audioCall.isOtherReconnecting}
        />
      </div>
      <div className="call-screen-person">
        <div className="call-screen-face">
          <CallAvatar
            avatarUrl={avatarUrl}
            username={otherName}
            isRinging={viewState === 'ringing'}
            icon={phoneLine && <Phone size={56} />}
          />
          <SpeakingIndicator isVisible={isTheirVoiceHeard} username={otherName} />
        </div>
        <CallHeader
          username={otherName}
          nombreVisible={isIncoming ? null : call.calleeName}
          sourceLanguage={getLanguageByCode(theirs ?? '')}
          targetLanguage={getLanguageByCode(own ?? '')}
          translationEnabled={isTranslated}
        />
        <CallStatus
          callState={viewState}
          duration={duration}
          isConnecting={media.isConnecting}
          waitingForBot={waitingForBot}
          statusText={statusText()}
        />
      </div>
      <SubtitleOverlay
        subtitle={call.currentSubtitle}
        isVisible={call.currentSubtitle !== null}
        username={otherName}
      />
      <SubtitleOverlay
        subtitle={call.mySubtitle}
        isVisible={call.mySubtitle !== null}
        username={t('chat.you')}
        position="bottom"
      />
      {isTranslated && (
        <VolumeControls
          originalVoiceEnabled={originalVoiceSettings.enabled}
          originalVoiceVolume={originalVoiceSettings.volumePercent}
          onOriginalVoiceVolumeChange={volumes.handleOriginalVoiceVolumeChange}
          translationVolume={translationVolumeSettings.volumePercent}
          onTranslationVolumeChange={volumes.handleTranslationVolumeChange}
        />
      )}
      <div className="call-screen-controls">
        <CallControls
          microphoneEnabled={media.isMicrophoneEnabled}
          onToggleMicrophone={media.toggleMicrophone}
          speakerEnabled={!silenciado}
          onToggleSpeaker={volumes.alternarSilencio}
          onEndCall={audioCall.hangUp}
          canEndCall={!OVER.includes(viewState)}
        />
      </div>
    </main>
  );

  function statusText(): string {
    if (viewState === 'error') return t('common.error');
    if (viewState === 'ending' || viewState === 'ended') return t('call.callEnded');
    return translationStatus || t(STATUS_KEYS[viewState] ?? 'call.connecting');
  }
}

const STATUS_KEYS: Partial<Record<CallPhase, 'call.ringing' | 'call.inCall'>> = {
  ringing: 'call.ringing',
  connected: 'call.inCall',
};

function NoActiveCall() {
  const { t } = useTranslation();
  const report = useEffectEvent(() => {
    const { callState, liveKitToken } = callStore.getState();
    logger.call.error('❌ [CallScreen] No hay callSessionId. Estado actual del store:', {
      callState,
      liveKitToken: liveKitToken ? 'presente' : 'null',
    });
  });
  useEffect(() => report(), []);
  return <main className="call-screen stage">{t('call.noActiveCall')}</main>;
}
