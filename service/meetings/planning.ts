import type { Data, Meeting, MeetingSettings, User } from '../data';
import { DEFAULT_SETTINGS } from './settings';

const HELD_MS = 3_600_000;

export type Planning = ReturnType<typeof createPlanning>;

export function createPlanning({ meetings, together }: Data) {
  function add(
    organizer: User,
    settings: Partial<MeetingSettings> & Pick<MeetingSettings, 'title' | 'starts_at' | 'ends_at'>,
    passcodeHash: string | null = null,
  ): Meeting {
    return together(() => {
      const meeting = meetings.add({
        ...DEFAULT_SETTINGS,
        ...settings,
        organizer_id: organizer.id,
        passcode_hash: passcodeHash,
      });
      const { id, preferred_language: language } = organizer;
      meetings.putPerson(meeting.id, id, {
        user_id: id,
        role: 'organizador',
        response: 'accepted',
        spoken_language: language,
        listen_language: language,
      });
      return meeting;
    });
  }

  return {
    add,

    /** A meeting of the sample people that has begun already. */
    hold(organizer: User, others: User[], title: string): Meeting {
      const now = Date.now();
      const times = { starts_at: now - HELD_MS, ends_at: now + HELD_MS };
      const meeting = add(organizer, { title, ...times });
      for (const { id, preferred_language: language } of others) {
        meetings.putPerson(meeting.id, id, { user_id: id, spoken_language: language });
      }
      return meetings.update(meeting.id, { status: 'live' });
    },
  };
}
