import { Mic, MicOff, Video, VideoOff } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../Button';
import { classNames } from '../classNames';
import { translateOr } from '../translateOr';
import type { MediaPreviewState } from './useMediaPreview';
import './MediaPreview.css';

export interface MediaPreviewProps extends MediaPreviewState {
  className?: string;
  /** In place of the usual words when camera and microphone can't be used. */
  deniedMessage?: string;
}

/** What the others will see, with the switches of camera and microphone. */
export function MediaPreview(props: MediaPreviewProps) {
  const { videoRef, micEnabled, cameraEnabled, setMicEnabled, setCameraEnabled } = props;
  const hasPicture = cameraEnabled && !props.mediaDenied && props.missingDevice !== 'camera';
  const warning = warningOf(props);
  return (
    <div className={props.className}>
      <div className="media-preview stage">
        <video ref={videoRef} autoPlay muted playsInline hidden={!cameraEnabled} />
        {!hasPicture && <VideoOff size={28} />}
        <div className="media-preview-buttons">
          <MediaToggleButton
            on={micEnabled}
            onClick={() => setMicEnabled(!micEnabled)}
            label={translateOr('meetings.prejoin.microphone', 'Micrófono')}
            iconOn={<Mic size={20} />}
            iconOff={<MicOff size={20} />}
          />
          <MediaToggleButton
            on={cameraEnabled}
            onClick={() => setCameraEnabled(!cameraEnabled)}
            label={translateOr('meetings.prejoin.camera', 'Cámara')}
            iconOn={<Video size={20} />}
            iconOff={<VideoOff size={20} />}
          />
        </div>
      </div>
      {warning && (
        <p className="media-preview-warning" role="alert">
          {warning}
        </p>
      )}
    </div>
  );
}

function warningOf({ mediaDenied, missingDevice, deniedMessage }: MediaPreviewProps) {
  if (missingDevice === 'microphone') {
    return translateOr('meetings.room.micFailed', 'No se ha podido encender el micrófono.');
  }
  if (missingDevice === 'camera') {
    return translateOr('meetings.room.cameraFailed', 'No se ha podido encender la cámara.');
  }
  if (!mediaDenied) return null;
  return (
    deniedMessage ??
    translateOr(
      'meetings.prejoin.mediaDenied',
      'No hay acceso a la cámara o al micrófono. Puedes entrar igualmente, pero los demás no te verán ni te oirán.',
    )
  );
}

export interface MediaToggleButtonProps {
  on: boolean;
  onClick: () => void;
  label: string;
  iconOn: ReactNode;
  iconOff: ReactNode;
}

export function MediaToggleButton({ on, onClick, label, iconOn, iconOff }: MediaToggleButtonProps) {
  return (
    <Button
      variant={on ? 'ghost' : 'danger'}
      size="icon"
      className={classNames('media-toggle', on && 'media-toggle-on')}
      aria-pressed={on}
      data-device={on ? 'on' : 'off'}
      aria-label={label}
      title={label}
      onClick={onClick}
    >
      {on ? iconOn : iconOff}
    </Button>
  );
}
