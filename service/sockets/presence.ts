/** What one window says of its person. */
interface Announcement {
  isOnline: boolean;
  /** Whether the window is in front; windows that can't tell leave it out. */
  active?: boolean;
}

interface Presence {
  isOnline: boolean;
  active: boolean;
}

const ABSENT: Presence = { isOnline: false, active: false };

export type PresenceBook = ReturnType<typeof createPresenceBook>;

/** Who is there. A person may have several windows connected, each with an announcement of its own. */
export function createPresenceBook(onChange: (userId: string, presence: Presence) => void) {
  const windows = new Map<string, Map<string, Announcement>>();

  function change(userId: string, apply: () => void): void {
    const before = of(userId);
    apply();
    const after = of(userId);
    if (before.isOnline !== after.isOnline || before.active !== after.active) {
      onChange(userId, after);
    }
  }

  function of(userId: string): Presence {
    const announcements = windows.get(userId);
    return announcements ? combine([...announcements.values()]) : ABSENT;
  }

  return {
    of,

    announce(userId: string, socketId: string, announcement: Announcement): void {
      change(userId, () => {
        const announcements = windows.get(userId) ?? new Map();
        windows.set(userId, announcements.set(socketId, announcement));
      });
    },

    leave(userId: string, socketId: string): void {
      change(userId, () => {
        const announcements = windows.get(userId);
        announcements?.delete(socketId);
        if (announcements?.size === 0) windows.delete(userId);
      });
    },
  };
}

/** A window in front makes its person active; when no window tells, being there is enough. */
function combine(announcements: Announcement[]): Presence {
  const online = announcements.filter(({ isOnline }) => isOnline);
  if (online.length === 0) return ABSENT;
  const tells = online.filter(({ active }) => active !== undefined);
  return { isOnline: true, active: tells.length === 0 || tells.some(({ active }) => active) };
}
