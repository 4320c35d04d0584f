import {
  Captions,
  Languages,
  Mic,
  MicOff,
  PhoneOff,
  PictureInPicture2,
  SwitchCamera,
  UserRound,
  Video,
  VideoOff,
} from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { RoomControl, RoomControlGroup, RoomControls } from '../../../rooms';

export interface GroupCallControlsProps {
  micEnabled: boolean;
  cameraEnabled: boolean;
  onEndCall(): void;
  onToggleMicrophone(): void;
  onToggleCamera(): void;
  onSwitchCamera(): void;
  /** The button that chooses what stands behind the person. */
  backgroundEffect?: ReactNode;
  /** Of a translated call only. */
  translation?: {
    isPanelOpen: boolean;
    setIsPanelOpen(open: boolean): void;
    hasSubtitles: boolean;
    setHasSubtitles(shown: boolean): void;
  };
  showsMyVideo: boolean;
  onShowMyVideo(shown: boolean): void;
  isMyVideoSmall: boolean;
  onMyVideoSmall(small: boolean): void;
}

export function GroupCallControls(props: GroupCallControlsProps) {
  const { micEnabled, cameraEnabled, translation, showsMyVideo, isMyVideoSmall } = props;
  const { t } = useTranslation();
  return (
    <RoomControls>
      <RoomControl label={t('call.endCall')} isEnd onClick={props.onEndCall}>
        <PhoneOff size={20} />
      </RoomControl>
      <RoomControlGroup>
        <RoomControl
          label={t(micEnabled ? 'call.mute' : 'call.unmute')}
          isOff={!micEnabled}
          onClick={props.onToggleMicrophone}
        >
          {micEnabled ? <Mic size={20} /> : <MicOff size={20} />}
        </RoomControl>
        <RoomControl
          label={t(cameraEnabled ? 'call.videoOff' : 'call.videoOn')}
          isOff={!cameraEnabled}
          onClick={props.onToggleCamera}
        >
          {cameraEnabled ? <Video size={20} /> : <VideoOff size={20} />}
        </RoomControl>
        {props.backgroundEffect}
        <RoomControl
          label={t('call.switchCamera')}
          disabled={!cameraEnabled}
          onClick={props.onSwitchCamera}
        >
          <SwitchCamera size={20} />
        </RoomControl>
      </RoomControlGroup>
      {translation && <TranslationControls {...translation} />}
      <RoomControlGroup>
        <RoomControl
          label={t('call.myVideo')}
          isPressed={showsMyVideo}
          onClick={() => props.onShowMyVideo(!showsMyVideo)}
        >
          <UserRound size={20} />
        </RoomControl>
        {showsMyVideo && (
          <RoomControl
            label={t('call.smallWindow')}
            isPressed={isMyVideoSmall}
            onClick={() => props.onMyVideoSmall(!isMyVideoSmall)}
          >
            <PictureInPicture2 size={20} />
          </RoomControl>
        )}
      </RoomControlGroup>
    </RoomControls>
  );
}

function TranslationControls(props: NonNullable<GroupCallControlsProps['translation']>) {
  const { isPanelOpen, setIsPanelOpen, hasSubtitles, setHasSubtitles } = props;
  const { t } = useTranslation();
  return (
    <RoomControlGroup>
      <RoomControl
        label={t('call.translationPanel.toggle')}
        isPressed={isPanelOpen}
        onClick={() => setIsPanelOpen(!isPanelOpen)}
      >
        <Languages size={20} />
      </RoomControl>
      <RoomControl
        label={t(hasSubtitles ? 'call.subtitles.hide' : 'call.subtitles.show')}
        isLit={hasSubtitles}
        onClick={() => setHasSubtitles(!hasSubtitles)}
      >
        <Captions size={20} />
      </RoomControl>
    </RoomControlGroup>
  );
}
