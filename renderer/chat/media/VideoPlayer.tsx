import { Pause, Play, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../core/log';
import { formatClock } from '../../core/times';
import { classNames, FullScreenLayer, IconButton } from '../../core/ui';
import './VideoPlayer.css';

const CONTROLS_SHOWN_MS = 3000;

export interface VideoPlayerProps {
  visible: boolean;
  /** A playable address. */
  videoUri: string;
  onClose(): void;
  /** The engine knows no way to show it. */
  onUnplayable(): void;
}

/** Plays a video in the whole window, from its start each time. */
export function VideoPlayer({ visible, ...rest }: VideoPlayerProps) {
  return visible && <OpenPlayer {...rest} />;
}

function OpenPlayer({ videoUri, onClose, onUnplayable }: Omit<VideoPlayerProps, 'visible'>) {
  const { t } = useTranslation();
  const video = useRef<HTMLVideoElement>(null);
  const [isPlaying, setIsPlaying] = useState(true);
  const [areControlsShown, setAreControlsShown] = useState(true);
  /** In seconds, like the next, which is 0 while it isn't known. */
  const [position, setPosition] = useState(0);
  const [duration, setDuration] = useState(0);

  useEffect(() => {
    if (!isPlaying || !areControlsShown) return;
    const timer = setTimeout(() => setAreControlsShown(false), CONTROLS_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [isPlaying, areControlsShown]);

  const seek = (seconds: number) => {
    if (video.current) video.current.currentTime = seconds;
    setPosition(seconds);
  };
  const togglePlay = () => {
    if (isPlaying) video.current?.pause();
    else video.current?.play().catch((error) => logger.messaging.error('Video error:', error));
  };
  const pressKey = (event: KeyboardEvent) => {
    if (event.key !== ' ') return;
    event.preventDefault();
    togglePlay();
  };
  const pause = () => {
    setIsPlaying(false);
    setAreControlsShown(true);
  };
  const end = () => {
    logger.messaging.log('Video ended');
    pause();
    seek(0);
  };

  return (
    <FullScreenLayer
      label={t('chat.messageTypes.video')}
      className="video-player"
      onClose={onClose}
      onClick={({ target }) => {
        const isOnControl = target instanceof Element && target.closest('button, input');
        if (!isOnControl) setAreControlsShown(!areControlsShown);
      }}
      onKeyDown={pressKey}
    >
      {/* biome-ignore lint/a11y/useMediaCaption: people's own videos have none. */}
      <video
        ref={video}
        src={videoUri}
        autoPlay
        playsInline
        onPlay={() => setIsPlaying(true)}
        onPause={pause}
        onTimeUpdate={(event) => setPosition(event.currentTarget.currentTime)}
        onDurationChange={({ currentTarget }) =>
          setDuration(Number.isFinite(currentTarget.duration) ? currentTarget.duration : 0)
        }
        onLoadedData={({ currentTarget: { duration: seconds, videoWidth, videoHeight } }) => {
          logger.messaging.log('Video loaded:', { duration: seconds, videoWidth, videoHeight });
          // Where it only understands the sound, there is no error.
          if (videoWidth === 0) onUnplayable();
        }}
        onEnded={end}
        onError={(event) => {
          logger.messaging.error('Video error:', event.currentTarget.error);
          onUnplayable();
        }}
      />
      <div
        className={classNames(
          'video-player-controls',
          !areControlsShown && 'video-player-controls-hidden',
        )}
      >
        <div className="full-screen-bar">
          <IconButton label={t('common.close')} className="full-screen-button" onClick={onClose}>
            <X size={18} />
          </IconButton>
        </div>
        <IconButton
          size="icon-xl"
          label={t(isPlaying ? 'common.videoPause' : 'common.videoPlay')}
          className="full-screen-button"
          data-device={isPlaying ? 'on' : 'off'}
          data-plays
          onClick={togglePlay}
        >
          {isPlaying ? <Pause size={28} /> : <Play size={28} />}
        </IconButton>
        <div className="video-player-progress">
          <span>{`${formatClock(position)} / ${formatClock(duration)}`}</span>
          <input
            type="range"
            aria-label={t('chat.messageTypes.video')}
            aria-valuetext={formatClock(position)}
            max={duration || 1}
            step="any"
            value={position}
            disabled={duration === 0}
            style={{ '--played': `${duration && (position / duration) * 100}%` } as object}
            onChange={(event) => seek(event.target.valueAsNumber)}
          />
        </div>
      </div>
    </FullScreenLayer>
  );
}
