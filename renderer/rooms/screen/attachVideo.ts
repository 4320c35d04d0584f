import type { Participant, Track } from 'livekit-client';
import { logger } from '../../core/log';

/** The values of the client's own list, which loads only with a room. */
export type VideoSource = 'camera' | 'screen_share';

interface VideoPlacing {
  source: VideoSource;
  isLocal: boolean;
  isMirrored: boolean;
}

/** Time for the track to be there when its event says so. */
const ATTACH_DELAY_MS = 100;

/**
 * Shows in the container what a participant films or shares, through all its changes. Answers how to
 * stop.
 */
export function showVideo(
  participant: Participant,
  container: HTMLElement,
  { source, isLocal, isMirrored }: VideoPlacing,
  onChange: (hasVideo: boolean) => void,
): () => void {
  let shown: { track: Track; element: HTMLMediaElement } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const detach = () => {
    clearTimeout(timer);
    if (shown) {
      shown.track.detach(shown.element);
      shown.element.remove();
    }
    shown = undefined;
    onChange(false);
  };

  const attach = () => {
    const publication = participant.getTrackPublication(source as Track.Source);
    const track = publication?.track;
    if (shown && track === shown.track && !publication?.isMuted) return;
    detach();
    if (!track || publication.isMuted) {
      const reason = publication?.isMuted ? ' (cámara apagada)' : '';
      logger.livekit.log(`[VideoView] Sin vídeo de ${participant.identity}${reason}`);
      return;
    }
    const element = document.createElement('video');
    element.autoplay = true;
    element.playsInline = true;
    element.muted = isLocal;
    element.className = `video-view-${source}`;
    if (isMirrored) element.style.transform = 'scaleX(-1)';
    track.attach(element);
    container.append(element);
    shown = { track, element };
    onChange(true);
  };

  const attachSoon = (publication: { source: string }) => {
    if (publication.source !== source) return;
    clearTimeout(timer);
    timer = setTimeout(attach, ATTACH_DELAY_MS);
  };
  const detachNow = (publication: { source: string }) => {
    if (publication.source === source) detach();
  };
  const attachSubscribed = (_track: unknown, publication: { source: string }) =>
    attachSoon(publication);
  const detachUnsubscribed = (_track: unknown, publication: { source: string }) =>
    detachNow(publication);

  participant
    .on('trackSubscribed', attachSubscribed)
    .on('localTrackPublished', attachSoon)
    .on('trackUnmuted', attachSoon)
    .on('trackUnsubscribed', detachUnsubscribed)
    .on('localTrackUnpublished', detachNow)
    .on('trackMuted', detachNow);
  attach();
  return () => {
    participant
      .off('trackSubscribed', attachSubscribed)
      .off('localTrackPublished', attachSoon)
      .off('trackUnmuted', attachSoon)
      .off('trackUnsubscribed', detachUnsubscribed)
      .off('localTrackUnpublished', detachNow)
      .off('trackMuted', detachNow);
    detach();
  };
}
