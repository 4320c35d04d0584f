import { type DataPacket, DisconnectReason, type ParticipantInfo } from '@livekit/protocol';
import type { Languages, Participant, ServerMessage } from './participant';
import type { PublishedTrack } from './publishedTrack';
import { newSid } from './sid';
import { createSpeakers } from './speakers';

interface RoomWatcher {
  /** Somebody came or left, or is described otherwise than before. */
  changed?(): void;
  /** Somebody sent a data packet to the others. */
  heard?(from: Participant, packet: DataPacket): void;
  /** Comes a few times each second, as long as somebody's client is in the room. */
  tick?(): void;
}

interface RoomEvents {
  joined(identity: string): void;
  left(identity: string): void;
}

const TICK_MS = 400;

export type Room = ReturnType<typeof createRoom>;

export function createRoom(name: string, events: RoomEvents) {
  const sid = newSid('RM');
  const participants = new Map<string, Participant>();
  /** By identity, those who were here: whose line was broken meanwhile has not heard that they left. */
  const departed = new Map<string, ParticipantInfo>();
  const watchers = new Set<RoomWatcher>();
  const speakers = createSpeakers();
  let ticker: NodeJS.Timeout | undefined;

  function tell(message: ServerMessage): void {
    for (const { client } of participants.values()) client?.tell(message);
  }

  function announce(participant: ParticipantInfo): void {
    tell({ case: 'update', value: { participants: [participant] } });
  }

  function changed(): void {
    const hasClients = [...participants.values()].some(({ client }) => client);
    if (hasClients) ticker ??= setInterval(tick, TICK_MS);
    else {
      clearInterval(ticker);
      ticker = undefined;
    }
    for (const watcher of [...watchers]) watcher.changed?.();
  }

  function tick(): void {
    const news = speakers.listen(participants.values());
    if (news.length > 0) tell({ case: 'speakersChanged', value: { speakers: news } });
    for (const { client } of [...participants.values()]) client?.tick();
    for (const watcher of [...watchers]) watcher.tick?.();
  }

  function leave(participant: Participant, reason: DisconnectReason): boolean {
    if (participants.get(participant.identity) !== participant) return false;
    participants.delete(participant.identity);
    participant.client?.close(reason);
    for (const track of participant.tracks.values()) track.receivers.clear();
    const farewell = participant.describeLeft(reason);
    departed.set(participant.identity, farewell);
    announce(farewell);
    return true;
  }

  return {
    name,
    participants,
    /** What people chose since they got their passes, with which they may come in once more. */
    chosenLanguages: new Map<string, Languages>(),
    describe: () => ({ sid, name, numParticipants: participants.size }),
    /** Everybody who is here or was, for a client that may have missed some of it. */
    describeAll: () => [
      ...[...participants.values()].map((participant) => participant.describe()),
      ...departed.values(),
    ],
    people: () => [...participants.values()].filter(({ isPerson }) => isPerson),

    /** Whoever was here under the same identity has to go. */
    add(participant: Participant): void {
      const former = participants.get(participant.identity);
      if (former) leave(former, DisconnectReason.DUPLICATE_IDENTITY);
      participant.client?.begin();
      participants.set(participant.identity, participant);
      departed.delete(participant.identity);
      announce(participant.describe());
      changed();
      if (participant.isPerson && !former) events.joined(participant.identity);
    },

    remove(participant: Participant, reason = DisconnectReason.CLIENT_INITIATED): void {
      if (!leave(participant, reason)) return;
      changed();
      if (participant.isPerson) events.left(participant.identity);
    },

    /** Tells everybody how the participant is now. */
    update(participant: Participant): void {
      if (participants.get(participant.identity) !== participant) return;
      announce(participant.describe());
      changed();
    },

    findTrack(trackSid: string): { owner: Participant; track: PublishedTrack } | undefined {
      for (const owner of participants.values()) {
        const track = owner.tracks.get(trackSid);
        if (track) return { owner, track };
      }
      return undefined;
    },

    /** The packet goes to the people whom it names, or to everybody else. */
    send(packet: DataPacket, from?: Participant): void {
      const to = packet.destinationIdentities;
      const bytes = Buffer.from(packet.toBinary());
      for (const participant of participants.values()) {
        const isMeant = to.length === 0 || to.includes(participant.identity);
        if (isMeant && participant !== from) participant.client?.deliver(bytes);
      }
      if (from) for (const watcher of [...watchers]) watcher.heard?.(from, packet);
    },

    watch(watcher: RoomWatcher): () => void {
      watchers.add(watcher);
      return () => watchers.delete(watcher);
    },
  };
}
