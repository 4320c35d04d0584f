import { type Meeting, shownName, type User } from '../data';
import type { Rooms } from '../rooms';
import { roomOf } from './roomNames';

/** A person of the sample world who talks whenever somebody comes to listen. */
interface Host {
  user: User;
  film?: Buffer;
}

/** The sample people who hold meetings. */
export function createHosts(rooms: Rooms) {
  let find = (_meeting: Meeting): Host[] => [];
  const idsOf = (meeting: Meeting) => find(meeting).map(({ user }) => user.id);
  return {
    /** Tells in which meetings they are talking. */
    set(next: typeof find): void {
      find = next;
    },

    idsOf,

    /** Has them talk, now that somebody is there. */
    bring(meeting: Meeting): void {
      const room = roomOf(meeting);
      for (const { user, film } of find(meeting)) {
        if (rooms.people(room).includes(user.id)) continue;
        const language = user.preferred_language ?? 'en';
        rooms.joinSpeaker(room, { identity: user.id, name: shownName(user), language, film });
      }
    },

    /** Among themselves they have nothing to say. */
    leaveAlone(meeting: Meeting, remaining: string[]): void {
      const hosts = idsOf(meeting);
      if (!remaining.every((identity) => hosts.includes(identity))) return;
      for (const identity of remaining) rooms.remove(roomOf(meeting), identity);
    },
  };
}
