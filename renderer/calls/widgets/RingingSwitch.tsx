import { Mic, MicOff, Video, VideoOff } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { AnswerButton } from '../../core/ui';
import './RingingSwitch.css';

interface RingingSwitchProps {
  device: 'microphone' | 'camera';
  isOn: boolean;
  disabled?: boolean;
  onToggle(): void;
}

/** While it rings: whether the others will hear the person, or see them. */
export function RingingSwitch({ device, isOn, disabled, onToggle }: RingingSwitchProps) {
  const { t } = useTranslation();
  const isCamera = device === 'camera';
  const [On, Off] = isCamera ? [Video, VideoOff] : [Mic, MicOff];
  const label = isCamera
    ? t(isOn ? 'call.videoOff' : 'call.videoOn')
    : t(isOn ? 'call.mute' : 'call.unmute');
  return (
    <AnswerButton
      isSmall
      data-device={isOn ? 'on' : 'off'}
      label={label}
      className={isOn ? 'ringing-switch-on' : 'ringing-switch-off'}
      disabled={disabled}
      onClick={onToggle}
    >
      {isOn ? <On size={24} /> : <Off size={24} />}
    </AnswerButton>
  );
}
