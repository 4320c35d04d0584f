import { DataPacket, DataPacket_Kind } from '@livekit/protocol';
import type { Participant } from './room';

interface Content {
  topic: string;
  payload: object;
  /** Without one it comes from the service itself. */
  from?: Participant;
  /** Identities; without any it is for everybody. */
  to?: string[];
}

/** A message as the pages read it: an object as JSON text, under a topic. */
export function dataPacket({ topic, payload, from, to = [] }: Content): DataPacket {
  const sender = from && { participantSid: from.sid, participantIdentity: from.identity };
  return new DataPacket({
    kind: DataPacket_Kind.RELIABLE,
    destinationIdentities: to,
    ...sender,
    value: {
      case: 'user',
      value: { ...sender, topic, payload: Buffer.from(JSON.stringify(payload)) },
    },
  });
}
