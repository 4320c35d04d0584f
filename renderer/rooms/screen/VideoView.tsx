import type { Participant } from 'livekit-client';
import { memo, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { breakable, classNames, initialsOf } from '../../core/ui';
import { showVideo, type VideoSource } from './attachVideo';
import './VideoView.css';

interface VideoViewProps {
  participant: Participant;
  participantName?: string;
  /** The person's own picture. */
  isLocal?: boolean;
  /** A local camera is always mirrored, as people know themselves. */
  mirror?: boolean;
  /** What the participant is in this room. */
  badge?: string;
  /** What the participant has just said. */
  subtitle?: string;
  source?: VideoSource;
  className?: string;
}

/** One person's picture, or the person's initials while there is none. */
export const VideoView = memo(function VideoView(props: VideoViewProps) {
  const { participant, participantName, isLocal = false, mirror = false, subtitle } = props;
  const { source = 'camera' } = props;
  const { t } = useTranslation();
  const picture = useRef<HTMLDivElement>(null);
  const [hasVideo, setHasVideo] = useState(false);
  const isMirrored = (isLocal || mirror) && source !== 'screen_share';

  useEffect(() => {
    if (!picture.current) return;
    const placing = { source, isLocal, isMirrored };
    return showVideo(participant, picture.current, placing, setHasVideo);
  }, [participant, source, isLocal, isMirrored]);

  const name = isLocal ? t('chat.you') : participantName;
  return (
    <figure className={classNames('video-view', props.className)}>
      <div ref={picture} className="video-view-picture" hidden={!hasVideo} />
      {!hasVideo && (
        <span className="video-view-initials" aria-hidden>
          {initialsOf(participantName)}
        </span>
      )}
      {subtitle && (
        <p className="video-view-subtitle" dir="auto">
          {breakable(subtitle)}
        </p>
      )}
      {props.badge && <span className="video-view-badge">{props.badge}</span>}
      {name && (
        <figcaption className="video-view-name" dir="auto">
          {name}
        </figcaption>
      )}
    </figure>
  );
});
