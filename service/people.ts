import type { Contacts, User, Users } from './data';
import type { Pictures } from './pictures';
import type { Events, PresenceBook } from './sockets';

interface Needs {
  users: Users;
  contacts: Contacts;
  pictures: Pictures;
  presence: PresenceBook;
  events: Events;
}

export type People = ReturnType<typeof createPeople>;

/** What people learn of each other. */
export function createPeople({ users, contacts, pictures, presence, events }: Needs) {
  return {
    /** A person as others see them. */
    profile(user: User, viewerId: string) {
      return {
        id: user.id,
        username: user.username ?? '',
        display_name: user.display_name,
        profile_picture_url: pictures.addressOf(user.picture_id),
        preferred_language: user.preferred_language,
        is_online: presence.of(user.id).isOnline,
        lastSeen: user.last_seen_at && new Date(user.last_seen_at).toISOString(),
        isContact: contacts.has(viewerId, user.id),
      };
    },

    /** Tells everybody who knows this person, and their own other windows. */
    announceProfile(userId: string): void {
      const user = users.byId(userId);
      if (!user) return;
      events.messaging([userId, ...contacts.acquaintances(userId)], 'user_profile_updated', {
        user_id: user.id,
        username: user.username ?? '',
        display_name: user.display_name,
        profile_picture_url: pictures.addressOf(user.picture_id),
        preferred_language: user.preferred_language,
      });
    },
  };
}
