/*
 * Carries out what a person changes about a meeting that exists. New times and replies are shown
 * at once, go through `choose`, and are put back to `stands` if the service refuses; a
 * cancellation and a new passcode are shown after the answer. Requests run through `attempt`, so a
 * failure arrives as a result with a code. An answer that comes after the account has changed
 * touches nothing and counts as true, as does one that a newer choice has overtaken.
 */
import { logger } from '../../core/log';
import { MeetingErrorCodes, type MeetingRecord, type MeetingsResult } from '../../core/meetings';
import { MeetingsService, watchAccount } from '../../store';
import { choose } from './choices';
import { noteChange } from './lastChanges';
import { insertMeetingByStart, withoutMeeting } from './meetingList';
import type { GetMeetings, MeetingsState, SetMeetings } from './meetingsState';
import { isAllowedStart } from './scheduleWindow';

type Changes = Pick<
  MeetingsState,
  'rescheduleMeeting' | 'cancelMeeting' | 'setRsvp' | 'regeneratePasscode'
>;

/** Longer than a held key takes to repeat itself for the first time. */
const QUIET_BEFORE_MOVE_MS = 700;

export function createChanges(set: SetMeetings, get: GetMeetings): Changes {
  return {
    async rescheduleMeeting(id, startsAt, endsAt) {
      const before = get().getMeetingById(id);
      if (!before) return false;
      const times = { startsAt, endsAt };
      if (startsAt === before.startsAt && endsAt === before.endsAt) return true;
      if (!isAllowedStart(startsAt, before.startsAt)) {
        set({ error: MeetingErrorCodes.NOT_UPDATED });
        return false;
      }
      const isSameAccount = watchAccount();
      change(id, times);
      // Say 10:00 is moved to 11:00 and within 700 ms to 12:00. The first call gets nothing back
      // and answers true. The second takes over `stands` from the first, so a refusal leads back
      // to 10:00, not to 11:00, which the service never had.
      const result = await choose({
        id,
        name: 'time',
        wanted: times,
        before,
        quietMs: QUIET_BEFORE_MOVE_MS,
        send: (options) =>
          attempt(() => MeetingsService.getInstance().updateMeeting(id, times, options), {
            fallback: 'UPDATE_FAILED',
            complaint: '[MeetingsStore] Error cambiando la hora:',
          }),
      });
      if (!result || !isSameAccount()) return true;
      const { success, error, stands } = result;
      if (success) {
        // Noted before the fetch begins: reads that started earlier then count as outdated, while
        // this fetch doesn't.
        noteChange(id);
        // New times may also open one that was over.
        await get().fetchMeeting(id);
        return true;
      }
      if (error === MeetingErrorCodes.NOT_FOUND) remove(id);
      else change(id, stands);
      set({ error });
      return false;
    },

    async setRsvp(id, rsvp) {
      const isSameAccount = watchAccount();
      const before = get().getMeetingById(id);
      const reply = { myRsvp: rsvp };
      // Does nothing for a meeting that isn't in the list. `before` is then missing too, `stands`
      // starts out empty, and the reply is still sent.
      change(id, reply);
      const result = await choose({
        id,
        name: 'reply',
        wanted: reply,
        before,
        send: (options) =>
          attempt(() => MeetingsService.getInstance().setRsvp(id, rsvp, options), {
            fallback: 'RSVP_FAILED',
            complaint: '[MeetingsStore] Error guardando la respuesta:',
          }),
      });
      // The next person may be invited to the same meeting.
      if (!result || !isSameAccount()) return true;
      if (result.success) {
        noteChange(id);
        return true;
      }
      change(id, result.stands);
      set({ error: result.error });
      return false;
    },

    async cancelMeeting(id) {
      const isSameAccount = watchAccount();
      const { success, error } = await attempt(
        () => MeetingsService.getInstance().cancelMeeting(id),
        { fallback: 'CANCEL_FAILED', complaint: '[MeetingsStore] Error cancelando reunión:' },
      );
      if (!isSameAccount()) return true;
      if (success) {
        noteChange(id);
        change(id, { status: 'cancelled' });
      } else if (error === MeetingErrorCodes.NOT_FOUND) remove(id);
      else {
        set({ error });
        return false;
      }
      return true;
    },

    async regeneratePasscode(id) {
      const isSameAccount = watchAccount();
      const {
        data: passcode,
        madeAt,
        error,
      } = await attempt(() => MeetingsService.getInstance().regeneratePasscode(id), {
        fallback: 'REGENERATE_FAILED',
        complaint: '[MeetingsStore] Error cambiando la contraseña:',
      });
      if (!isSameAccount()) return true;
      // The passcode itself decides, not `success`: without one there is nothing to show.
      if (passcode) change(id, { passcode, passcodeMadeAt: madeAt });
      else {
        set({ error });
        // It may have been made all the same, and the one of before lets nobody in.
        void get().fetchMeeting(id);
      }
      return Boolean(passcode);
    },
  };

  function change(id: string, fields: Partial<MeetingRecord>): void {
    const meeting = get().getMeetingById(id);
    // Starts from the record as it is now, so fields changed during the wait survive. It has to be
    // a new object: a running load in loading.ts tells by identity which records came after it
    // began.
    if (meeting) insert({ ...meeting, ...fields });
  }

  function insert(meeting: MeetingRecord): void {
    set({ meetings: insertMeetingByStart(get().meetings, meeting) });
  }

  function remove(id: string): void {
    set({ meetings: withoutMeeting(get().meetings, id) });
  }
}

/** Has a code whenever there is nothing to show for it. */
async function attempt<Result extends MeetingsResult<unknown>>(
  request: () => Promise<Result>,
  { fallback, complaint }: { fallback: string; complaint: string },
): Promise<Result & { error: string }> {
  try {
    const result = await request();
    // Filled in after a success too, so callers must look at `success` or the data first; `error`
    // alone doesn't mean failure.
    return { ...result, error: result.error || fallback };
  } catch (error) {
    logger.general.error(complaint, error);
    // All else in an answer may be missing.
    return { success: false, error: fallback } as Result & { error: string };
  }
}
