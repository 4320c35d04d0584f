import {
  Captions,
  Languages,
  Mic,
  MicOff,
  MonitorUp,
  PhoneOff,
  Users,
  Video,
  VideoOff,
} from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Spinner } from '../../../core/ui';
import { BackgroundEffectPicker } from '../../camera';
import type { MediaKind } from '../../session';
import { RoomControl, RoomControlGroup, RoomControls } from '../RoomControl';
import { RoomChatControl } from './RoomChatControl';
import type { PanelTab } from './roomPanelState';
import type { RoomState } from './useRoomState';

/** Everything that one can do in a room, below its pictures. */
export function RoomControlBar({ state }: { state: RoomState }) {
  const { screenShare, tileCaptionsOn, panel } = state;
  const { t } = useTranslation();
  const sharesOrWill = screenShare.sharing || screenShare.starting;

  const device = (kind: MediaKind, label: string, on: ReactNode, off: ReactNode) => (
    <RoomControl
      label={label}
      isPressed={state.isOn[kind]}
      isOff={!state.isOn[kind]}
      onClick={() => state.switchMedia(kind)}
    >
      {state.isOn[kind] ? on : off}
    </RoomControl>
  );
  const panelSwitch = (tab: PanelTab, label: string, icon: ReactNode) => (
    <RoomControl label={label} isPressed={panel.shown === tab} onClick={() => panel.toggle(tab)}>
      {icon}
    </RoomControl>
  );

  return (
    <RoomControls>
      <RoomControl isEnd label={t('call.hangUp')} onClick={state.hangUp}>
        <PhoneOff size={20} />
      </RoomControl>
      <RoomControlGroup>
        {device(
          'microphone',
          t('meetings.prejoin.microphone'),
          <Mic size={20} />,
          <MicOff size={20} />,
        )}
        {device(
          'camera',
          t('meetings.prejoin.camera'),
          <Video size={20} />,
          <VideoOff size={20} />,
        )}
        <BackgroundEffectPicker state={state.background} size="small" />
      </RoomControlGroup>
      <RoomControlGroup>
        {screenShare.available && (
          <RoomControl
            label={t(sharesOrWill ? 'call.screenShare.stop' : 'call.screenShare.start')}
            isLit={sharesOrWill}
            onClick={screenShare.toggle}
          >
            {screenShare.starting ? <Spinner size={20} label="" /> : <MonitorUp size={20} />}
          </RoomControl>
        )}
        {state.hasCaptions && (
          <RoomControl
            label={t(tileCaptionsOn ? 'call.subtitles.hide' : 'call.subtitles.show')}
            isLit={tileCaptionsOn}
            onClick={state.toggleTileCaptions}
          >
            <Captions size={20} />
          </RoomControl>
        )}
      </RoomControlGroup>
      <RoomControlGroup>
        {panelSwitch('translation', t('call.translationPanel.hint'), <Languages size={20} />)}
        {panel.available.people &&
          panelSwitch('people', t('call.people.hint'), <Users size={20} />)}
        {panel.available.chat && <RoomChatControl panel={panel} />}
      </RoomControlGroup>
    </RoomControls>
  );
}
