/*
 * Reads meetings from the service into the store: a range, a single one or the whole list. Reads
 * overlap with each other and with what the person changes, so each takes its marks before it asks
 * (account, number of changes, for a range also the records shown) and checks them when the answer
 * is there. A range may show remembered meetings until the service answers. Records from the
 * service pass through `asShown`, which lays choices still open over them.
 */
import { logger } from '../../core/log';
import { MeetingErrorCodes, type MeetingRange, type MeetingRecord } from '../../core/meetings';
import { currentAccountId } from '../../core/session';
import { MeetingsService, watchAccount } from '../../store';
import { withChoices } from './choices';
import { watchChanges } from './lastChanges';
import { insertMeetingByStart, mergeMeeting, withoutMeeting } from './meetingList';
import type { GetMeetings, MeetingsState, SetMeetings } from './meetingsState';
import { defaultMeetingRange } from './scheduleWindow';

type Loading = Pick<
  MeetingsState,
  'loadMeetings' | 'fetchMeeting' | 'fetchAllMeetings' | 'getMeetingById'
>;

/** Only the newest load may show what it brings. */
let currentLoad: { key: string; end: Promise<void> } | undefined;

/** What is still under way is for somebody who has left. */
export function forgetLoad(): void {
  // The request goes on, but `currentLoad === load` no longer holds for it, so its answer is
  // dropped.
  currentLoad = undefined;
}

export function createLoading(set: SetMeetings, get: GetMeetings): Loading {
  return {
    loadMeetings(range = defaultMeetingRange()) {
      // With the account: the next person must not wait for an answer that nobody shows them.
      const key = [currentAccountId(), range.from, range.to].join('-');
      if (currentLoad?.key === key) {
        logger.general.log('[MeetingsStore] Carga ya en curso para el mismo rango, esperando...');
        return currentLoad.end;
      }
      const load = { key, end: Promise.resolve() };
      currentLoad = load;
      set({ isLoading: true, error: null });
      load.end = read(range, () => currentLoad === load).finally(() => {
        // If a load for another range has begun meanwhile, the one that ends late must leave it in
        // place.
        if (currentLoad === load) currentLoad = undefined;
      });
      return load.end;
    },

    getMeetingById: (id) => get().meetings.find((meeting) => meeting.id === id),

    // Answers null where the service doesn't know the meeting, and undefined where that can't be
    // told: after an error or a change of account.
    async fetchMeeting(id) {
      const isSameAccount = watchAccount();
      const hasChanged = watchChanges();
      try {
        const { data, error } = await MeetingsService.getInstance().getMeeting(id);
        if (!isSameAccount()) return undefined;
        // A change confirmed during the read makes the answer doubtful, so it is read again, with
        // a fresh mark, until nothing changes in between.
        if (data && hasChanged(id)) return get().fetchMeeting(id);
        const { meetings } = get();
        if (error === MeetingErrorCodes.NOT_FOUND) set({ meetings: withoutMeeting(meetings, id) });
        if (!data) return error === MeetingErrorCodes.NOT_FOUND ? null : undefined;
        const meeting = asShown(data);
        set({ meetings: insertMeetingByStart(meetings, meeting) });
        return meeting;
      } catch (error) {
        logger.general.error('[MeetingsStore] Error trayendo reunión:', error);
        return undefined;
      }
    },

    async fetchAllMeetings() {
      const isSameAccount = watchAccount();
      const hasChanged = watchChanges();
      const { data = [], error } = await MeetingsService.getInstance().listMeetings();
      if (!isSameAccount() || error) return [];
      const read = data.filter(({ id }) => !hasChanged(id)).map(asShown);
      const ids = new Set(read.map(({ id }) => id));
      const others = get().meetings.filter(({ id }) => !ids.has(id));
      set({ meetings: [...others, ...read].toSorted(byStart) });
      return read;
    },
  };

  /** With what is known of it, and what the person has chosen since. */
  function asShown(meeting: MeetingRecord): MeetingRecord {
    // `withChoices` also notes the service's values on each open choice for this meeting, so a
    // refusal later goes back to these and not to older ones.
    return withChoices(mergeMeeting(get().getMeetingById(meeting.id), meeting));
  }

  async function read(range: MeetingRange, isNewest: () => boolean): Promise<void> {
    const isSameAccount = watchAccount();
    const isAwaited = () => isNewest() && isSameAccount();
    const hasChanged = watchChanges();
    const before = new Set(get().meetings);
    void showRemembered(range, isAwaited, before);
    try {
      const { data, error } = await MeetingsService.getInstance().listMeetings(range);
      if (!isAwaited()) {
        logger.general.log('[MeetingsStore] Respuesta de un rango que ya no se mira, descartada');
      } else if (data) {
        if (error) logger.general.log('[MeetingsStore] Lista del caché:', error);
        const listed = data.map(asShown).toSorted(byStart);
        // What was created or changed meanwhile, the service may have listed as it was, or not at all.
        const newer = get().meetings.filter((meeting) => !before.has(meeting));
        const meetings = newer.reduce(insertMeetingByStart, listed);
        set({ meetings, isLoading: false, error: error ? 'LOAD_STALE' : null });
        logger.general.log('[MeetingsStore]', meetings.length, 'reuniones cargadas');
        for (const { id } of data) if (hasChanged(id)) void get().fetchMeeting(id);
      } else {
        set({ isLoading: false, error: error || 'LOAD_FAILED' });
      }
    } catch (error) {
      logger.general.error('[MeetingsStore] Error cargando reuniones:', error);
      if (isAwaited()) set({ isLoading: false, error: 'LOAD_FAILED' });
    }
  }

  /** The service may take minutes to answer; an empty calendar would say that there are none. */
  async function showRemembered(
    range: MeetingRange,
    isAwaited: () => boolean,
    before: Set<MeetingRecord>,
  ): Promise<void> {
    const remembered = await MeetingsService.getInstance().getRememberedMeetings(range);
    // False as well once the load has ended, so a slow memory can't add to what the service has
    // listed.
    if (!isAwaited()) return;
    const missing = remembered.filter(({ id }) => !get().getMeetingById(id));
    if (missing.length === 0) return;
    // Counted as old, or `read` would take them for newly created and keep those the service no
    // longer lists.
    for (const meeting of missing) before.add(meeting);
    set({ meetings: [...get().meetings, ...missing].toSorted(byStart) });
  }
}

function byStart(one: MeetingRecord, other: MeetingRecord): number {
  // Earliest first; equal starts keep their order, as the sort is stable.
  return one.startsAt - other.startsAt;
}
