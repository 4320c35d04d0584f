import type { Data, User } from '../data';
import type { Events } from '../sockets';
import type { CallRooms } from './callRooms';
import type { Device } from './device';
import { createDirectCalls } from './directCalls';
import { createGroupCalls } from './groupCalls';
import { createOwnCalls } from './ownCalls';
import type { CallTimes } from './timers';

interface Needs extends CallTimes {
  data: Data;
  rooms: CallRooms;
  events: Events;
  assistantLimitMs: number;
  avatarOf(user: User): string | null;
  /** With another device than this one. */
  talksOnTelephone(device: Device): boolean;
}

export type Calls = ReturnType<typeof createCalls>;

/** Every kind of call, and what holds for them all. */
export function createCalls(needs: Needs) {
  const own = createOwnCalls(needs);
  const { endInPersonElsewhere } = own;
  const group = createGroupCalls({
    ...needs,
    isElsewhere: (userId) => direct.isHeldBy(userId) || own.isHeldBy(userId),
    endInPersonElsewhere,
  });
  const direct = createDirectCalls({
    ...needs,
    isElsewhere: (userId) => group.isHeldBy(userId) || own.isHeldBy(userId),
    talksElsewhere: (device) =>
      [group, own].some((kind) => kind.talksElsewhere(device)) || needs.talksOnTelephone(device),
    endInPersonElsewhere,
  });
  const kinds = [direct, group, own];
  return {
    direct,
    group,
    own,

    /**
     * Ends what this person still holds. A call that only rings for them stays, and so does one that
     * goes on at another of their devices.
     */
    endAllOf(device: Device): void {
      for (const kind of kinds) kind.endAllOf(device);
    },

    /** A signed-out device can't go on talking. */
    endOnDevice(sessionId: string): void {
      for (const kind of kinds) kind.endOnDevice(sessionId);
    },

    /** The last window of a device is gone, for a moment or for good. */
    missDevice(sessionId: string): void {
      direct.missDevice(sessionId);
      group.missDevice(sessionId);
    },

    close(): void {
      for (const kind of kinds) kind.close();
    },
  };
}
