import type { RemoteParticipant, RemoteTrackPublication, Room, VideoQuality } from 'livekit-client';
import { logger } from '../../core/log';
import { isTranslatorBot } from '../conventions';
import { createDeferredTimers } from '../session/deferredTimers';
import { listenToRoom } from '../session/mediaRoom';
import { startAudioAtGesture } from './startAudioAtGesture';
import type { SubscriptionDecision } from './subscriptionRule';
import type { VoicePlayer } from './voicePlayer';

/** Who listens, and how: what differs between a call and a meeting. */
export interface Listener {
  /** Before each look at the whole room. Answers after how many milliseconds to look again. */
  lookAround(): number | undefined;
  decide(publication: RemoteTrackPublication, participant: RemoteParticipant): SubscriptionDecision;
  /** Null for the best that comes. */
  videoQuality?(): VideoQuality | null;
}

const REAPPLY_DEBOUNCE_MS = 150;
const SUBSCRIBE_RETRY_MS = 2000;

/**
 * Receives exactly what the listener decides of one joined room, and plays it, through all that changes
 * there, until `cleanup`. The room itself stays with its owner.
 */
export class SubscriptionKeeper {
  private readonly timers = createDeferredTimers();
  private readonly nextLook = createDeferredTimers();
  private readonly endings: (() => void)[];
  private isPassPending = false;
  private isOver = false;

  constructor(
    private readonly room: Room,
    private readonly listener: Listener,
    private readonly player: VoicePlayer,
  ) {
    const reapply = () => this.reapply();
    this.endings = [
      listenToRoom(room, {
        trackSubscriptionFailed: (trackSid, participant) => this.retry(trackSid, participant),
        trackPublished: reapply,
        participantConnected: reapply,
        participantDisconnected: reapply,
        trackUnpublished: reapply,
        trackSubscribed: (track, publication, participant) => {
          if (track.kind !== 'audio') return;
          const { subscribe, channel = 'full' } = listener.decide(publication, participant);
          if (subscribe) player.play(publication.trackSid, track, channel, participant.identity);
          else this.subscribe(publication, participant, false);
        },
        trackUnsubscribed: (_track, { trackSid }) => player.stop(trackSid),
        reconnected: () => {
          logger.call.log('🔄 [TrackSubscription] Reconectado, re-aplicando suscripciones');
          this.applyNow();
        },
      }),
      startAudioAtGesture(room),
    ];
    this.applyNow();
  }

  /** Soon: a participant often comes with several tracks at once. */
  reapply(): void {
    if (this.isOver || this.isPassPending) return;
    this.isPassPending = true;
    this.timers.aplazar(() => {
      this.isPassPending = false;
      this.applyNow();
    }, REAPPLY_DEBOUNCE_MS);
  }

  applyNow(): void {
    if (this.isOver) return;
    this.nextLook.cancelarTodo();
    const lookAgainInMs = this.listener.lookAround();
    for (const participant of this.room.remoteParticipants.values()) {
      const { identity, trackPublications } = participant;
      if (isTranslatorBot(identity) && trackPublications.size === 0) {
        logger.call.log(`⏳ [TrackSubscription] Bot ${identity} presente, aún sin pistas`);
      }
      for (const publication of trackPublications.values()) {
        this.apply(publication, participant);
      }
    }
    if (lookAgainInMs !== undefined) this.nextLook.aplazar(() => this.applyNow(), lookAgainInMs);
  }

  cleanup(): void {
    if (this.isOver) return;
    this.isOver = true;
    logger.call.log('🧹 [TrackSubscription] Limpiando');
    this.timers.cancelarTodo();
    this.nextLook.cancelarTodo();
    for (const end of this.endings) end();
    this.player.stopAll();
  }

  private apply(publication: RemoteTrackPublication, participant: RemoteParticipant): void {
    const { subscribe, channel, reason } = this.listener.decide(publication, participant);
    if (publication.isDesired !== subscribe) {
      const name = publication.trackName || publication.source;
      const mark = subscribe ? '✅' : '❌';
      logger.call.log(`${mark} [TrackSubscription] ${participant.identity}/${name}: ${reason}`);
      this.subscribe(publication, participant, subscribe);
    } else if (channel) {
      this.player.setChannel(publication.trackSid, channel);
    }
    const quality = this.listener.videoQuality?.() ?? null;
    // The client heeds a quality only for what it receives.
    if (subscribe && quality !== null && hasFace(publication)) {
      publication.setVideoQuality(quality);
    }
  }

  private subscribe(
    publication: RemoteTrackPublication,
    { identity }: RemoteParticipant,
    wanted: boolean,
  ): void {
    try {
      publication.setSubscribed(wanted);
      // The server forgets with a subscription how large a picture was wanted, and the client never
      // repeats itself: whoever comes back into a tile would arrive in full size.
      if (wanted && hasFace(publication)) publication.emitTrackUpdate();
    } catch (error) {
      logger.call.error(`❌ [TrackSubscription] Error suscribiendo a ${identity}:`, error);
    }
  }

  private retry(trackSid: string, participant: RemoteParticipant | undefined): void {
    if (!participant) return;
    const { identity } = participant;
    logger.livekit.error('[Sala] No se pudo suscribir a una pista', identity, trackSid);
    if (isTranslatorBot(identity)) {
      logger.livekit.warn(`[Sala] El traductor falló al suscribirse, se reintenta: ${identity}`);
    }
    this.reapply();
    this.timers.aplazar(() => {
      const publication = participant.trackPublications.get(trackSid);
      if (!publication || publication.isSubscribed) return;
      if (this.listener.decide(publication, participant).subscribe) {
        this.subscribe(publication, participant, true);
      }
    }, SUBSCRIBE_RETRY_MS);
  }
}

/** A shared screen is there to be read, however many faces stand beside it. */
function hasFace({ kind, source }: RemoteTrackPublication): boolean {
  return source !== 'screen_share' && (kind === 'video' || source === 'camera');
}
