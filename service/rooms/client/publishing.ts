import { type AddTrackRequest, TrackType } from '@livekit/protocol';
import { createTrack, type MediaPacket, type Participant, type PublishedTrack } from '../room';
import type { Connection } from './connection';
import type { Section } from './sessionDescription';

/** Microphone, camera, screen and its sound are four; a few more may overlap while they change. */
const MAX_TRACKS = 12;
/** What a track is called is sent to everybody at each change. */
const MAX_REQUEST_BYTES = 1024;
/** Senders needn't make a whole picture more often, however many ask for one. */
const PICTURE_REQUEST_INTERVAL_MS = 300;

interface Publication {
  track: PublishedTrack;
  /** The client's own name for the track. */
  trackId: string;
  /** Where it sends, once an offer has told it, and its name there. */
  place?: Pick<Section, 'mid' | 'trackId'>;
  /** What its packets are marked with. */
  source?: number;
  pictureRequestedAtMs: number;
}

/** What one client sends: it announces a track first, then an offer says where it comes. */
export function createPublishing(
  participant: Participant,
  connection: () => Connection | undefined,
) {
  const publications = new Set<Publication>();

  function requestPicture(publication: Publication): void {
    const { track, source, pictureRequestedAtMs } = publication;
    const now = performance.now();
    if (track.kind === 'audio' || source === undefined) return;
    if (now - pictureRequestedAtMs < PICTURE_REQUEST_INTERVAL_MS) return;
    publication.pictureRequestedAtMs = now;
    connection()?.requestPicture(source);
  }

  function allowFullQuality(): void {
    const sources = [...publications].flatMap(({ source }) => source ?? []);
    if (sources.length > 0) connection()?.allowFullQuality(sources);
  }

  function remove(publication: Publication): void {
    publications.delete(publication);
    participant.tracks.delete(publication.track.info.sid);
  }

  function findPlace({ track, trackId }: Publication, sections: Section[]): Section | undefined {
    const sending = sections.filter(({ use }) => use === 'sends');
    const others = [...publications].filter((other) => other.trackId !== trackId);
    return (
      sending.find((section) => section.trackId === trackId) ??
      sending.find(
        (section) =>
          section.kind === track.kind &&
          others.every(
            ({ place, trackId }) => place?.mid !== section.mid && trackId !== section.trackId,
          ),
      )
    );
  }

  return {
    allowFullQuality,

    /** Nothing for what is neither sound nor picture, or when there is enough or too much of it. */
    add(request: AddTrackRequest): PublishedTrack | undefined {
      if (publications.size >= MAX_TRACKS) return undefined;
      if (request.toBinary().length > MAX_REQUEST_BYTES) return undefined;
      const { cid, type, name, source, muted, width, height, layers, stream } = request;
      if (type !== TrackType.AUDIO && type !== TrackType.VIDEO) return undefined;
      const track = createTrack(
        { type, name, source, muted, width, height, layers, stream, codecs: [{ cid }] },
        () => requestPicture(publication),
      );
      const publication: Publication = {
        track,
        trackId: cid,
        pictureRequestedAtMs: Number.NEGATIVE_INFINITY,
      };
      publications.add(publication);
      participant.tracks.set(track.info.sid, track);
      return track;
    },

    /** Takes from an offer what comes where; says whether something is no longer sent. */
    follow(sections: Section[]): boolean {
      const before = publications.size;
      for (const publication of [...publications]) {
        const { place, track } = publication;
        if (!place) continue;
        const section = sections.find(({ mid }) => mid === place.mid);
        const hasSuccessor =
          section?.trackId !== place.trackId &&
          [...publications].some((other) => !other.place && other.track.kind === track.kind);
        if (section?.use !== 'sends' || hasSuccessor) remove(publication);
      }
      for (const publication of publications)
        publication.place ??= findPlace(publication, sections);
      return publications.size < before;
    },

    receive(packet: MediaPacket, mid: string | undefined): void {
      let publication = [...publications].find(({ source }) => source === packet.source);
      if (!publication && mid !== undefined) {
        publication = [...publications].find(({ place }) => place?.mid === mid);
        if (!publication) return;
        publication.source = packet.source;
        allowFullQuality();
        if (publication.track.receivers.size > 0) requestPicture(publication);
      }
      publication?.track.send(packet);
    },
  };
}
