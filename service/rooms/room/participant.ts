import {
  type DisconnectReason,
  ParticipantInfo,
  ParticipantInfo_State,
  type SignalResponse,
} from '@livekit/protocol';
import type { WebSocket } from 'ws';
import type { PublishedTrack } from './publishedTrack';
import { newSid } from './sid';

export type ServerMessage = NonNullable<
  NonNullable<ConstructorParameters<typeof SignalResponse>[0]>['message']
>;

/** The way to the program with which a person is in the room. */
export interface Client {
  /** Tells what the room is like; must come before anything else. */
  begin(): void;
  /** The client has lost its socket, but not its connection, and comes with a new one. */
  resume(socket: WebSocket): void;
  tell(message: ServerMessage): void;
  /** Hands over a data packet. */
  deliver(packet: Buffer): void;
  /** Looks after what goes with time; the room calls it while it has clients. */
  tick(): void;
  close(reason: DisconnectReason): void;
}

/** Codes; translators have none. */
export interface Languages {
  spokenLanguage?: string;
  listenLanguage?: string;
}

interface ParticipantDetails extends Languages {
  identity: string;
  name: string;
  /** Translators are in the room as well, but are no people. */
  isPerson: boolean;
}

export type Participant = ReturnType<typeof createParticipant>;

export function createParticipant(details: ParticipantDetails) {
  const sid = newSid('PA');
  const joinedAtMs = Date.now();
  let version = 0;
  return {
    metadata: '',
    attributes: {} as Record<string, string>,
    spokenLanguage: '',
    listenLanguage: '',
    ...details,
    sid,
    tracks: new Map<string, PublishedTrack>(),
    /** The service's own participants have none. */
    client: undefined as Client | undefined,

    /** As the clients get to know them; of several, they believe the one made last. */
    describe(): ParticipantInfo {
      version += 1;
      return new ParticipantInfo({
        sid,
        identity: this.identity,
        name: this.name,
        metadata: this.metadata,
        attributes: this.attributes,
        state: ParticipantInfo_State.ACTIVE,
        joinedAt: BigInt(Math.floor(joinedAtMs / 1000)),
        joinedAtMs: BigInt(joinedAtMs),
        version,
        tracks: [...this.tracks.values()].map((track) => track.info),
        isPublisher: this.tracks.size > 0,
        permission: {
          canPublish: true,
          canSubscribe: true,
          canPublishData: true,
          canUpdateMetadata: true,
        },
      });
    },

    describeLeft(disconnectReason: DisconnectReason): ParticipantInfo {
      const info = this.describe();
      info.state = ParticipantInfo_State.DISCONNECTED;
      info.tracks = [];
      info.disconnectReason = disconnectReason;
      return info;
    },
  };
}
