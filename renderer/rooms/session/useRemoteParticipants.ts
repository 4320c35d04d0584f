import type { RemoteParticipant, Room, RoomEventCallbacks } from 'livekit-client';
import { useEffect, useState } from 'react';
import { logger } from '../../core/log';
import { hasTranslatorBot, isServiceParticipant } from '../conventions';
import { listenToRoom } from './mediaRoom';

/** The people may have changed after each of them. */
const ROOM_PARTICIPANT_EVENTS = [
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
    let isWatched = true;
    const read = () => {
      const present = [...room.remoteParticipants.values()];
      const line = describe(present);
      if (line !== logged) logger.livekit.log(line);
      logged = line;
      const next = present.filter(({ identity }) => !isServiceParticipant(identity));
      // The same list object while nobody comes or goes: the screens below draw no more than they must.
      setPeople((before) => (isSameList(before, next) ? before : next));
    };
    const follow = async () => {
      // To reconnect, the client first takes everybody away, and says only then what it does. Who is
      // really gone is known once it is back.
      await Promise.resolve();
      if (isWatched && room.state !== 'reconnecting') read();
    };
    read();
    const listeners = ROOM_PARTICIPANT_EVENTS.map((event) => [event, follow]);
    const stopListening = listenToRoom(room, {
      ...Object.fromEntries(listeners),
      reconnected: follow,
    });
    return () => {
      isWatched = false;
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
