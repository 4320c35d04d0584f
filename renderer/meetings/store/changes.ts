import { logger } from '../../core/log';
import {
  MeetingErrorCodes,
  type MeetingRecord,
  type MeetingRsvp,
  type MeetingsResult,
} from '../../core/meetings';
import { MeetingsService, watchAccount } from '../../store';
import { insertMeetingByStart, mergeMeeting, withoutMeeting } from './meetingList';
import type { GetMeetings, MeetingsState, SetMeetings } from './meetingsState';
import { isAllowedStart } from './scheduleWindow';

type Changes = Pick<
  MeetingsState,
  'rescheduleMeeting' | 'cancelMeeting' | 'setRsvp' | 'regeneratePasscode'
>;

/** What stood before each change that was refused: another one may have been made on top of it. */
const beforeRefused = new WeakMap<MeetingRecord, MeetingRecord>();
/** By meeting, as its latest change of time made it, until the service has answered that one. */
const lastMoved = new Map<string, MeetingRecord>();
/** By meeting, what the person replied last. */
const lastReplies = new Map<string, MeetingRsvp>();

export function createChanges(set: SetMeetings, get: GetMeetings): Changes {
  return {
    async rescheduleMeeting(id, startsAt, endsAt) {
      const before = get().getMeetingById(id);
      if (!before) return false;
      if (startsAt === before.startsAt && endsAt === before.endsAt) return true;
      if (!isAllowedStart(startsAt, before.startsAt)) {
        set({ error: MeetingErrorCodes.NOT_UPDATED });
        return false;
      }
      const isSameAccount = watchAccount();
      const changed = { ...before, startsAt, endsAt };
      insert(changed);
      lastMoved.set(id, changed);
      const { success, data, error } = await attempt(
        () => MeetingsService.getInstance().updateMeeting(id, { startsAt, endsAt }),
        { fallback: 'UPDATE_FAILED', complaint: '[MeetingsStore] Error cambiando la hora:' },
      );
      const isLast = lastMoved.get(id) === changed;
      if (isLast) lastMoved.delete(id);
      if (!isSameAccount()) return true;
      const now = get().getMeetingById(id);
      if (success) {
        if (now === changed) {
          if (data) insert(mergeMeeting(before, data));
        } else if (isLast) {
          // What came meanwhile may be older than this answer, or newer.
          await get().fetchMeeting(id);
        }
        return true;
      }
      beforeRefused.set(changed, before);
      if (error === MeetingErrorCodes.NOT_FOUND) remove(id);
      else if (now?.startsAt === startsAt && now.endsAt === endsAt) {
        // Only the times: meanwhile it may have been cancelled.
        const stands = withoutRefused(before);
        change(id, { startsAt: stands.startsAt, endsAt: stands.endsAt });
      }
      set({ error });
      return false;
    },

    async setRsvp(id, rsvp) {
      const isSameAccount = watchAccount();
      const before = get().getMeetingById(id);
      const changed = before && { ...before, myRsvp: rsvp };
      if (changed) insert(changed);
      lastReplies.set(id, rsvp);
      const { success, error } = await attempt(
        () => MeetingsService.getInstance().setRsvp(id, rsvp),
        { fallback: 'RSVP_FAILED', complaint: '[MeetingsStore] Error guardando la respuesta:' },
      );
      // The next person may be invited to the same meeting.
      if (!isSameAccount()) return success;
      if (success) {
        // Meanwhile the meeting may have been read as it was before.
        if (lastReplies.get(id) === rsvp) change(id, { myRsvp: rsvp });
        return true;
      }
      if (changed) {
        beforeRefused.set(changed, before);
        const isShown = get().getMeetingById(id)?.myRsvp === rsvp;
        if (isShown) change(id, { myRsvp: withoutRefused(before).myRsvp });
      }
      set({ error });
      return false;
    },

    async cancelMeeting(id) {
      const { success, error } = await attempt(
        () => MeetingsService.getInstance().cancelMeeting(id),
        { fallback: 'CANCEL_FAILED', complaint: '[MeetingsStore] Error cancelando reunión:' },
      );
      if (success) change(id, { status: 'cancelled' });
      else if (error === MeetingErrorCodes.NOT_FOUND) remove(id);
      else {
        set({ error });
        return false;
      }
      return true;
    },

    async regeneratePasscode(id) {
      const isSameAccount = watchAccount();
      const { data: passcode, error } = await attempt(
        () => MeetingsService.getInstance().regeneratePasscode(id),
        {
          fallback: 'REGENERATE_FAILED',
          complaint: '[MeetingsStore] Error cambiando la contraseña:',
        },
      );
      if (!isSameAccount()) return true;
      if (passcode) change(id, { passcode });
      else set({ error });
      return Boolean(passcode);
    },
  };

  function change(id: string, fields: Partial<MeetingRecord>): void {
    const meeting = get().getMeetingById(id);
    if (meeting) insert({ ...meeting, ...fields });
  }

  function insert(meeting: MeetingRecord): void {
    set({ meetings: insertMeetingByStart(get().meetings, meeting) });
  }

  function remove(id: string): void {
    set({ meetings: withoutMeeting(get().meetings, id) });
  }
}

function withoutRefused(meeting: MeetingRecord): MeetingRecord {
  const before = beforeRefused.get(meeting);
  return before ? withoutRefused(before) : meeting;
}

/** Has a code whenever there is nothing to show for it. */
async function attempt<Data>(
  request: () => Promise<MeetingsResult<Data>>,
  { fallback, complaint }: { fallback: string; complaint: string },
): Promise<MeetingsResult<Data> & { error: string }> {
  try {
    const result = await request();
    return { ...result, error: result.error || fallback };
  } catch (error) {
    logger.general.error(complaint, error);
    return { success: false, error: fallback };
  }
}
