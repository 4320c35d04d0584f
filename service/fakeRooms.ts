import type { RoomOptions, Rooms } from './rooms';

type OpenRoom = RoomOptions & { people: Set<string> };

/** Rooms without sound, which people enter and leave as a test wants it. A pass names its person. */
export function createFakeRooms() {
  const open = new Map<string, OpenRoom>();
  const packets: object[] = [];

  function leave(name: string, identity: string): void {
    const room = open.get(name);
    if (!room?.people.delete(identity)) return;
    room.onLeft?.(identity, [...room.people]);
    if (room.people.size === 0) room.onEmpty?.();
  }

  const rooms: Rooms = {
    addressFor: (host) => `wss://${host}`,
    open(room) {
      if (!open.has(room.name)) open.set(room.name, { ...room, people: new Set() });
    },
    pass: ({ room, identity, spokenLanguage }) => `${room}:${identity}:${spokenLanguage}`,
    people: (name) => [...(open.get(name)?.people ?? [])],
    joinSpeaker(name, { identity }) {
      open.get(name)?.people.add(identity);
      return { leave: () => open.get(name)?.people.delete(identity) };
    },
    joinAssistant() {},
    setTranslated() {},
    setLanguages() {},
    send: (_room, _topic, payload) => packets.push(payload),
    remove: leave,
    close: (name) => open.delete(name),
  };
  return {
    rooms,
    /** What the service said in the rooms. */
    packets,
    isOpen: (name: string) => open.has(name),
    people: rooms.people,

    say: (name: string, words: Parameters<NonNullable<RoomOptions['onWords']>>[0]) =>
      open.get(name)?.onWords?.(words),

    /** Fails where the room is closed, as a real one refuses the pass. */
    enter(name: string, ...identities: string[]): void {
      const room = open.get(name);
      if (!room) throw new Error(`${name} is closed`);
      for (const identity of identities) {
        room.people.add(identity);
        room.onJoined?.(identity);
      }
    },

    leave,
  };
}
