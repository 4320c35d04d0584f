import type { RemoteParticipant, Room, RoomEventCallbacks } from 'livekit-client';
import { useEffect, useState } from 'react';
import { logger } from '../../core/log';
import { hasTranslatorBot, isServiceParticipant } from '../conventions';
import { listenToRoom } from './mediaRoom';

/** The people may have changed after each of them. */
export const ROOM_PARTICIPANT_EVENTS = [
  'participantConnected',
  'participantDisconnected',
  'trackPublished',
  'trackUnpublished',
  'trackSubscribed',
  'trackUnsubscribed',
] as const satisfies (keyof RoomEventCallbacks)[];

const NOBODY: RemoteParticipant[] = [];

/** The other people in a room, without the service's own participants, in the room's order. */
export function useRemoteParticipants(room: Room | null): RemoteParticipant[] {
  const [people, setPeople] = useState(NOBODY);

  useEffect(() => {
    if (!room) return;
    let logged = '';
    const read = () => {
      const present = [...room.remoteParticipants.values()];
      const line = describe(present);
      if (line !== logged) logger.livekit.log(line);
      logged = line;
      const next = present.filter(({ identity }) => !isServiceParticipant(identity));
      // The same list object while nobody comes or goes: the screens below draw no more than they must.
      setPeople((before) => (isSameList(before, next) ? before : next));
    };
    read();
    const listeners = ROOM_PARTICIPANT_EVENTS.map((event) => [event, read]);
    const stopListening = listenToRoom(room, Object.fromEntries(listeners));
    return () => {
      stopListening();
      setPeople(NOBODY);
    };
  }, [room]);

  return people;
}

function describe(present: RemoteParticipant[]): string {
  const names = present
    .map(({ identity, name }) => identity + (name ? ` ("${name}")` : ' (SIN NOMBRE)'))
    .sort();
  const hasTranslator = hasTranslatorBot(present.map(({ identity }) => identity));
  return `👥 [Sala] ${present.length} además de mí: ${names.join(', ') || '(nadie)'}${
    hasTranslator ? '' : ' — sin traductor'
  }`;
}

function isSameList(one: unknown[], other: unknown[]): boolean {
  return one.length === other.length && one.every((member, at) => member === other[at]);
}
