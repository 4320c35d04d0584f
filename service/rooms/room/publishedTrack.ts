import { TrackInfo, TrackSource, TrackType } from '@livekit/protocol';
import { newSid } from './sid';

/** A piece of sound or picture, however it came here. */
export interface MediaPacket {
  /** Tells apart what was numbered separately. */
  source: number;
  sequenceNumber: number;
  timestamp: number;
  /** The last one of a picture. */
  marker: boolean;
  payload: Buffer;
  /** How many decibels below the loudest; only sound has it. */
  decibelsDown?: number;
}

export type Receiver = (packet: MediaPacket) => void;

/** 127 in a packet stands for silence. */
export const SILENCE = 127;

/** As sound is packed here. Without packets, a receiver would take them for lost. */
const NOTHING_HEARD = Buffer.from([0xf8, 0xff, 0xfe]);

export type PublishedTrack = ReturnType<typeof createTrack>;

export function createTrack(
  details: ConstructorParameters<typeof TrackInfo>[0],
  /** Asks the sender for a whole picture, which a new receiver needs first. */
  requestPicture: () => void = () => {},
) {
  const isVideo = details?.type === TrackType.VIDEO;
  const mimeType = isVideo ? 'video/VP8' : 'audio/opus';
  const info = new TrackInfo({
    ...details,
    sid: newSid('TR'),
    mimeType,
    codecs: [{ mimeType, cid: details?.codecs?.[0]?.cid, layers: details?.layers }],
    disableRed: true,
  });
  let loudest = SILENCE;
  return {
    info,
    kind: isVideo ? ('video' as const) : ('audio' as const),
    isMicrophone: !isVideo && info.source === TrackSource.MICROPHONE,
    receivers: new Set<Receiver>(),
    requestPicture,

    send(packet: MediaPacket): void {
      loudest = Math.min(loudest, packet.decibelsDown ?? SILENCE);
      // Whoever is shown as muted isn't heard, whatever their client sends.
      const isSilent = info.muted && !isVideo;
      const heard = isSilent ? { ...packet, payload: NOTHING_HEARD } : packet;
      for (const receive of this.receivers) receive(heard);
    },

    /** The loudest moment since the last question, in decibels below the loudest possible. */
    takeLoudness(): number {
      const answer = info.muted ? SILENCE : loudest;
      loudest = SILENCE;
      return answer;
    },
  };
}
