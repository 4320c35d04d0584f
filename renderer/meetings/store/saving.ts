import i18next from 'i18next';
import { logger } from '../../core/log';
import { MeetingErrorCodes, type MeetingRecord, type MeetingsResult } from '../../core/meetings';
import { beginOnce } from '../../core/net';
import { showNotice } from '../../core/notices';
import { MeetingsService, watchAccount } from '../../store';
import { noonOf } from '../dates';
import { endChoice, withChoices } from './choices';
import { noteChange } from './lastChanges';
import { listChats } from './listChats';
import { watchForInstantMeeting, watchForMeeting } from './madeMeetings';
import { insertMeetingByStart, mergeMeeting, withoutMeeting } from './meetingList';
import type { GetMeetings, MeetingsState, SetMeetings } from './meetingsState';

type Saving = Pick<MeetingsState, 'createMeeting' | 'createInstantMeeting' | 'updateMeeting'>;

export function createSaving(set: SetMeetings, get: GetMeetings): Saving {
  return {
    async createMeeting(draft) {
      const service = MeetingsService.getInstance();
      const { title, startsAt, endsAt } = draft;
      const find = watchForMeeting(draft, get().meetings);
      const create = () =>
        beginOnce(
          `meeting ${startsAt}-${endsAt} ${title}`,
          () => service.createMeeting(draft),
          find,
        );
      const result = await save(create, {
        fallback: 'CREATE_FAILED',
        complaint: '[MeetingsStore] Error creando reunión:',
      });
      if (!result?.data) return null;
      const { data: meeting, correosSinEnviar } = result;
      takeNew(meeting);
      if (correosSinEnviar) showNotice(i18next.t('meetings.errors.emailsNotSent'), 'warning');
      return meeting;
    },

    async createInstantMeeting(title, languages) {
      const service = MeetingsService.getInstance();
      const find = watchForInstantMeeting(title, languages, get().meetings);
      const create = () =>
        beginOnce('instant meeting', () => service.createInstantMeeting(title, languages), find);
      const result = await save(create, {
        fallback: 'CREATE_FAILED',
        complaint: '[MeetingsStore] Error creando reunión instantánea:',
      });
      if (!result?.data) return null;
      const { meeting } = result.data;
      takeNew(meeting);
      return result.data;
    },

    async updateMeeting(id, changes) {
      const isSameAccount = watchAccount();
      const stands = changes.startsAt === undefined ? {} : await endChoice(id, 'time');
      const before = get().getMeetingById(id);
      const service = MeetingsService.getInstance();
      const result = await save(() => service.updateMeeting(id, changes), {
        fallback: 'UPDATE_FAILED',
        complaint: '[MeetingsStore] Error actualizando reunión:',
      });
      if (result?.error === MeetingErrorCodes.NOT_FOUND) {
        set({ meetings: withoutMeeting(get().meetings, id) });
      }
      if (!result?.data) {
        const shown = isSameAccount() && get().getMeetingById(id);
        if (shown) set({ meetings: insertMeetingByStart(get().meetings, { ...shown, ...stands }) });
        return null;
      }
      noteChange(id);
      const { data } = result;
      const meeting = withChoices(mergeMeeting(before, data));
      set({ meetings: insertMeetingByStart(get().meetings, meeting) });
      listChats([meeting]);
      // The change itself stands.
      if (result.invitacionRechazada) set({ error: MeetingErrorCodes.INVITE_NOT_ALLOWED });
      else if (result.isInvitationLost) set({ error: MeetingErrorCodes.NOT_INVITED });
      return data;
    },
  };

  function takeNew(meeting: MeetingRecord): void {
    const selectedDate = noonOf(meeting.startsAt);
    set({
      meetings: insertMeetingByStart(get().meetings, meeting),
      selectedDate,
      plannedDate: selectedDate,
      newestId: meeting.id,
    });
    listChats([meeting]);
  }

  /** Nothing when it failed badly, or when its person has left meanwhile. */
  async function save<Result extends MeetingsResult<unknown>>(
    request: () => Promise<Result>,
    { fallback, complaint }: { fallback: string; complaint: string },
  ): Promise<Result | undefined> {
    const isSameAccount = watchAccount();
    set({ isSaving: true, error: null });
    let result: Result | undefined;
    try {
      result = await request();
    } catch (error) {
      logger.general.error(complaint, error);
    }
    if (!isSameAccount()) return undefined;
    set({ isSaving: false, error: result?.data ? null : result?.error || fallback });
    return result;
  }
}
