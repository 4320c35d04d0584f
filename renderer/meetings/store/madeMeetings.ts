import type {
  MeetingDraft,
  MeetingJoin,
  MeetingLanguages,
  MeetingRange,
  MeetingRecord,
  MeetingsResult,
} from '../../core/meetings';
import { currentAccountId } from '../../core/session';
import { serviceNow } from '../../core/times';
import { MeetingsService } from '../../store';

/** An instant meeting may begin with the minute in which it was made. */
const MINUTE_MS = 60_000;

type Find<Data> = () => Promise<MeetingsResult<Data> | undefined>;

/** The meeting that a request without an answer has made. To be called before the request. */
export function watchForMeeting(
  { title, startsAt, endsAt }: MeetingDraft,
  known: MeetingRecord[],
): Find<MeetingRecord> {
  const find = watchForNew({ from: startsAt, to: endsAt }, known);
  return async () => {
    const made = await find(
      (meeting) =>
        meeting.title === title && meeting.startsAt === startsAt && meeting.endsAt === endsAt,
    );
    if (!made) return undefined;
    // Its people come with a read only. It was made also where that fails.
    const { data = made } = await MeetingsService.getInstance().getMeeting(made.id);
    return { success: true, data };
  };
}

/** The same for one that begins at once, with the way into its room. */
export function watchForInstantMeeting(
  title: string,
  languages: MeetingLanguages,
  known: MeetingRecord[],
): Find<{ meeting: MeetingRecord; join: MeetingJoin }> {
  const from = serviceNow() - MINUTE_MS;
  const find = watchForNew({ from }, known);
  return async () => {
    const meeting = await find((one) => one.title === title && one.startsAt >= from);
    if (!meeting) return undefined;
    const { joinCode } = meeting;
    const { data } = await MeetingsService.getInstance().joinMeeting({ joinCode, ...languages });
    return data && { success: true, data: { meeting, join: data } };
  };
}

function watchForNew(range: MeetingRange, known: MeetingRecord[]) {
  const service = MeetingsService.getInstance();
  // The calendar may be at other days.
  const remembered = service.getRememberedMeetings(range);
  return async (isIt: (meeting: MeetingRecord) => boolean) => {
    const before = new Set([...known, ...(await remembered)].map(({ id }) => id));
    const { data = [] } = await service.listMeetings({ ...range, includeCancelled: false });
    return data.find(
      (meeting) =>
        !before.has(meeting.id) && meeting.organizerUserId === currentAccountId() && isIt(meeting),
    );
  };
}
