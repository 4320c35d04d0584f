// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MeetingDraft, MeetingsAdapter } from '../../renderer/core/meetings';
import { MeetingsDatabase, MeetingsService, onCancelled } from '../../renderer/store';
import { meeting, NOW, serviceWith } from './meetingFixtures';
import { openStore, type TestStore } from './openStore';

const DAY_MS = 24 * 60 * 60_000;
/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 20_000 };

/**
 * Fetched once at load, before any store is open; each test then reaches its own freshly opened
 * store through this same object.
 */
const cache = MeetingsDatabase.getInstance();
let store: TestStore;

beforeEach(async () => {
  store = openStore();
  await store.signIn('ana');
});

afterEach(() => {
  store.close();
});

/**
 * The const assertion keeps role as the literal 'attendee' instead of widening it to string, so
 * the result can be spread into a participant.
 */
const person = (key: string, displayName = key) =>
  ({ key, displayName, role: 'attendee' }) as const;
/**
 * Keeps the order in which the cache returns the meetings, so the comparisons below check sorting
 * as well as membership.
 */
const listed = async (range = {}) => (await cache.getMeetings(range)).map(({ id }) => id);

describe('the remembered meetings', () => {
  it('come back as they were', async () => {
    // Sets optional fields that the fixture leaves out, so that a column lost on the way in or out
    // shows up in toEqual.
    const full = meeting('m1', {
      description: 'Plan',
      passcode: '1234',
      myRsvp: 'accepted',
      participants: [{ ...person('bea'), userId: 'bea', rsvp: 'tentative' }],
    });
    expect(await cache.upsertMeeting(full)).toBe(true);
    expect(await cache.getMeeting('m1')).toEqual(full);
    expect(await cache.getMeetingByCode('code m1')).toEqual(full);
    expect(await cache.isCodeTaken('code m1')).toBe(true);
    expect(await cache.isCodeTaken('code m2')).toBe(false);
  });

  it('come back without what is not to be trusted', async () => {
    const avatarUrl = 'https://elsewhere.org/a.png';
    await cache.upsertMeeting(meeting('m1', { participants: [{ ...person('bea'), avatarUrl }] }));
    // Written straight into the table, past upsertMeeting, to get values it would not produce. The
    // broken JSON is read as an empty list, and the unknown 'all' falls back to 'organizer', the
    // narrower control, instead of failing the whole read.
    await cache.run("UPDATE meetings SET languages = '{', translation_control = 'all'");
    expect(await cache.getMeeting('m1')).toMatchObject({
      languages: [],
      translationControl: 'organizer',
      participants: [{ key: 'bea', avatarUrl: undefined }],
    });
  });

  it('keep their passcode and their first time, and return when they are stored again', async () => {
    await cache.upsertMeeting(meeting('m1', { passcode: '1234' }));
    await cache.softDeleteMeeting('m1');
    expect(await listed()).toEqual([]);
    // This record has no passcode and a later createdAt. The stored row takes the new title, keeps
    // '1234' and 1, and loses its deletion mark, so it is listed again.
    await cache.upsertMeeting(meeting('m1', { title: 'Otra', createdAt: 99 }));
    expect(await cache.getMeetings()).toMatchObject([
      { title: 'Otra', passcode: '1234', createdAt: 1 },
    ]);
    // A passcode that is given does replace the stored one. In the map below, m2 has no entry at
    // all, because nothing is known of it.
    await cache.upsertMeeting(meeting('m1', { passcode: '5678' }));
    expect(await cache.getPasscodes(['m1', 'm2'])).toEqual(new Map([['m1', { passcode: '5678' }]]));
  });

  it('tell once which of them were expected and are cancelled', async () => {
    await cache.replaceAll([meeting('m1'), meeting('m2', { status: 'ended' }), meeting('m3')]);
    const ids = ['m1', 'm2', 'unknown'];
    const { title, endsAt } = meeting('m1');
    // Of the three ids only m1 counts: m2 had already ended and 'unknown' has no row. Taking uses
    // the news up, so the same question gets an empty answer the next time.
    expect(await cache.takeCancelled(ids)).toEqual([{ id: 'm1', title, ends_at: endsAt }]);
    expect(await cache.takeCancelled(ids)).toEqual([]);
  });

  it('keep their people, whom a listing leaves out', async () => {
    await cache.upsertMeeting(meeting('m1', { participants: [person('bea')] }));
    // The listed record has an empty participants array, which must be read as "not told" and not
    // as "nobody"; otherwise each listing would wipe out the people.
    await cache.replaceAll([meeting('m1', { title: 'Otra' })]);
    expect(await cache.getMeeting('m1')).toMatchObject({
      title: 'Otra',
      participants: [{ key: 'bea' }],
    });
  });

  it('follow a listing of the service within its range', async () => {
    const inAWeek = { startsAt: NOW + 7 * DAY_MS, endsAt: NOW + 7 * DAY_MS + 1000 };
    await cache.replaceAll([meeting('m1'), meeting('m2'), meeting('later', inAWeek)]);
    const week = { from: NOW - DAY_MS, to: NOW + DAY_MS };
    expect(await listed(week)).toEqual(['m1', 'm2']);
    // The listing speaks only for its range. m1 starts inside the week but is missing from it, so
    // it goes; m2 stays as cancelled; 'later' starts seven days ahead, outside the week, and is
    // left alone.
    await cache.replaceAll([meeting('m2', { status: 'cancelled' })], week);
    expect(await listed()).toEqual(['m2', 'later']);
    expect(await listed({ includeCancelled: false })).toEqual(['later']);
    // Without a range an empty listing removes nothing. With the week given, the next one removes
    // m2, even though it is already cancelled.
    await cache.replaceAll([]);
    expect(await listed()).toEqual(['m2', 'later']);
    await cache.replaceAll([], week);
    expect(await listed()).toEqual(['later']);
  });

  it('may be many, and the same person counts once in each', async () => {
    const people = Array.from({ length: 113 }, (_, number) => person(`person ${number}`));
    const many = Array.from({ length: 1000 }, (_, number) => meeting(`m${number}`));
    // Both kinds of duplicate at once: m0 is listed a second time, now with people, and 'person 0'
    // appears twice under different names. The later m0 supplies the participants, while the first
    // 'person 0' wins over 'otra', so exactly the 113 in people come back.
    const crowded = meeting('m0', { participants: [...people, person('person 0', 'otra')] });
    await cache.replaceAll([...many, crowded], { from: 0 });
    const meetings = await cache.getMeetings();
    expect(meetings).toHaveLength(1000);
    expect(meetings.find(({ id }) => id === 'm0')?.participants).toEqual(people);
    // Asks for 1000 ids in one call; meetings without a passcode are left out of the map.
    expect(await cache.getPasscodes(many.map(({ id }) => id))).toEqual(new Map());
  });

  it('are forgotten a month after they ended or were deleted', async () => {
    // Moves only the end. startsAt stays at NOW in these records, so the 31 and 29 days on either
    // side of the limit are judged by endsAt.
    const endedBefore = (days: number) => ({ endsAt: NOW - days * DAY_MS });
    const participants = [person('bea')];
    await cache.replaceAll([
      meeting('old', { ...endedBefore(31), participants }),
      meeting('recent', { ...endedBefore(29), participants }),
      meeting('deleted'),
      // Its passcode is known nowhere else, and it may be listed again.
      meeting('secret', { passcode: '1234' }),
    ]);
    // Puts the deletion 31 days back by hand. Both meetings end after NOW, so their age since the
    // end cannot be what removes 'deleted'.
    await cache.run("UPDATE meetings SET deleted_at = ? WHERE id IN ('deleted', 'secret')", [
      NOW - 31 * DAY_MS,
    ]);
    await cache.prune();
    expect(await cache.all('SELECT id FROM meetings')).toEqual([
      { id: 'recent' },
      { id: 'secret' },
    ]);
    // The people of 'old' must go along with it; the one row left belongs to 'recent'.
    expect(await cache.all('SELECT meeting_id FROM meeting_participants')).toHaveLength(1);
  });

  it('are none without a database', async () => {
    // Two ways of having no database: first a closed one, then no bridge to the desktop at all. In
    // both, a write answers false and a read answers empty, and neither throws, so callers need no
    // special case.
    store.database.close();
    expect(await cache.upsertMeeting(meeting('m1'))).toBe(false);
    expect(await cache.getMeetings()).toEqual([]);
    vi.stubGlobal('desktopApi', undefined);
    expect(await cache.upsertMeeting(meeting('m1'))).toBe(false);
    expect(await cache.getMeetings()).toEqual([]);
  });
});

describe("the service's meetings", () => {
  // The service treats these two differently. NOT_FOUND makes it forget the remembered meeting,
  // while MEETING_REQUEST_FAILED leaves the memory as it is and lets a listing be answered from
  // it.
  const notFound = { success: false, error: 'NOT_FOUND' };
  const unreachable = { success: false, error: 'MEETING_REQUEST_FAILED' };

  it('get the passcode that only this computer knows', async () => {
    const service = serviceWith({
      createMeeting: { success: true, data: meeting('m1', { passcode: '1234' }) },
      listMeetings: { success: true, data: [meeting('m1'), meeting('m2')] },
      getMeeting: { success: true, data: meeting('m1') },
      regeneratePasscode: { success: true, data: '5678' },
    });
    // Only the answer to creating carries '1234'. The listing has no passcodes, so m1 gets its own
    // from the database and m2, never given one, stays undefined.
    await service.createMeeting({} as MeetingDraft);
    const { data } = await service.listMeetings();
    expect(data?.map(({ passcode }) => passcode)).toEqual(['1234', undefined]);
    // Here the answer's data is the bare passcode and not a meeting; it has to reach the stored
    // row for the next getMeeting to find '5678'.
    await service.regeneratePasscode('m1');
    expect((await service.getMeeting('m1')).data?.passcode).toBe('5678');
  });

  it('lose a passcode that another computer has made anew', async () => {
    // Stands for the time the service reports. The answer to createMeeting copies the 5 right
    // away; later assignments reach only the records that read() and the loop build.
    let passcodeMadeAt = 5;
    const service = serviceWith({
      createMeeting: { success: true, data: meeting('m1', { passcode: '1234', passcodeMadeAt }) },
      regeneratePasscode: { success: true, data: '5678', madeAt: 7 },
    });
    const read = async () => {
      const told = { success: true, data: [meeting('m1', { passcodeMadeAt })] };
      const { data } = await serviceWith({ listMeetings: told }).listMeetings();
      // The listing is answered before it is stored, so the row has to be awaited. Without this
      // the second value could still come from the state before.
      await vi.waitFor(async () =>
        expect(await cache.getMeeting('m1')).toMatchObject({ passcodeMadeAt }),
      );
      return [data?.[0]?.passcode, (await cache.getMeeting('m1'))?.passcode];
    };
    await service.createMeeting({} as MeetingDraft);
    expect(await read()).toEqual(['1234', '1234']);
    await service.regeneratePasscode('m1');
    // Answers to questions from before.
    for (const passcode of [undefined, '1234']) {
      // Both carry the time 5, older than the stored 7, so neither the missing passcode nor the
      // outdated '1234' may displace '5678'.
      await cache.upsertMeeting(meeting('m1', { passcode, passcodeMadeAt }));
    }
    passcodeMadeAt = 7;
    expect(await read()).toEqual(['5678', '5678']);
    // The service now reports 9, later than the 7 that belongs to '5678'. The remembered passcode
    // no longer opens anything, so it is dropped from the answer and from the row.
    passcodeMadeAt = 9;
    expect(await read()).toEqual([undefined, undefined]);
  });

  it('are those remembered when the service cannot be reached', async () => {
    await cache.replaceAll([meeting('m1'), meeting('m2', { status: 'cancelled' })]);
    const service = serviceWith({ listMeetings: unreachable });
    // Counts as a success because there is something to show, yet keeps the error so that callers
    // can tell remembered meetings from fresh ones. The filter applies to the memory too, which
    // leaves out m2.
    expect(await service.listMeetings({ includeCancelled: false })).toMatchObject({
      success: true,
      data: [{ id: 'm1' }],
      error: 'MEETING_REQUEST_FAILED',
    });
  });

  it('are remembered after each listing, and old ones forgotten at the first', async () => {
    const old = meeting('old', { startsAt: 1, endsAt: 2 });
    await cache.upsertMeeting(old);
    const service = serviceWith({ listMeetings: { success: true, data: [meeting('m1')] } });
    await service.listMeetings();
    await vi.waitFor(async () => expect(await listed()).toEqual(['m1']), PATIENCE);
    await cache.upsertMeeting(old);
    // Deleted so that its return proves the second listing was stored. Had m1 stayed, the expected
    // list would be there from the start and waitFor would pass too early. That 'old' remains
    // shows that this listing did not clear out again.
    await cache.softDeleteMeeting('m1');
    await service.listMeetings();
    await vi.waitFor(async () => expect(await listed()).toEqual(['old', 'm1']), PATIENCE);
  });

  it('are remembered as they change, and forgotten once they are gone', async () => {
    // Carries no meeting, so the new status or reply has to be worked out from the operation that
    // was called and its arguments.
    const done = { success: true };
    await cache.replaceAll(['m1', 'm2', 'm3', 'm4'].map((id) => meeting(id)));
    const service = serviceWith({
      cancelMeeting: done,
      endMeeting: done,
      setRsvp: done,
      getMeeting: notFound,
      updateMeeting: unreachable,
    });
    await service.cancelMeeting('m1');
    await service.endMeeting('m2');
    await service.setRsvp('m2', 'declined');
    expect(await service.getMeeting('m3')).toBe(notFound);
    expect(await service.updateMeeting('m4', {})).toBe(unreachable);
    expect(await cache.getMeetings()).toMatchObject([
      { id: 'm1', status: 'cancelled' },
      { id: 'm2', status: 'ended', myRsvp: 'declined' },
      { id: 'm4', status: 'scheduled' },
    ]);
    // The same operation that left m4 alone when the service was unreachable removes it once the
    // service says it does not exist.
    await serviceWith({ updateMeeting: notFound }).updateMeeting('m4', {});
    expect(await listed()).toEqual(['m1', 'm2']);
  });

  it('are news when they were expected, and the first read that brings them finds them cancelled', async () => {
    const told = vi.fn();
    onCancelled.handIn((meetings) => told(...meetings.map(({ id }) => id)));
    const gone = (id: string) => meeting(id, { status: 'cancelled' });
    // m1 and m2 are remembered as scheduled, so their cancellation is news; 'never seen' was not
    // remembered, so nobody expected it. The listing still shows m2 as scheduled, which leaves its
    // news to getMeeting.
    const service = serviceWith({
      listMeetings: { success: true, data: [gone('m1'), meeting('m2'), gone('never seen')] },
      getMeeting: { success: true, data: gone('m2') },
    });
    await cache.replaceAll(['m1', 'm2', 'm3'].map((id) => meeting(id)));
    // Each read is made twice to show that the second finds nothing left to tell.
    for (const _read of [1, 2]) await service.listMeetings();
    for (const _read of [1, 2]) await service.getMeeting('m2');
    expect(told.mock.calls).toEqual([['m1'], ['m2']]);
    // onCancelled outlives the test, so an empty handler is handed in at the end.
    onCancelled.handIn(() => {});
  });

  it('stay out of the database when they are only pretended', async () => {
    const before = store.rows();
    const list = { success: true, data: [meeting('m1')] };
    const created = { success: true, data: meeting('m1'), correosSinEnviar: true };
    const service = serviceWith(
      { listMeetings: list, createMeeting: created, getMeeting: notFound },
      { kind: 'mock' },
    );
    // toBe asks for the very same object: with the kind 'mock' nothing is filled in from the
    // database, and fields such as correosSinEnviar pass through untouched. Even an unreachable
    // service is reported as it is, without falling back on remembered meetings.
    expect(await service.listMeetings()).toBe(list);
    expect(await service.createMeeting({} as MeetingDraft)).toBe(created);
    expect(await service.getMeeting('m1')).toBe(notFound);
    expect(await serviceWith({ listMeetings: unreachable }, { kind: 'mock' }).listMeetings()).toBe(
      unreachable,
    );
    expect(store.rows()).toEqual(before);
  });

  it('hand on what concerns their room', async () => {
    const adapter = {
      kind: 'api',
      admitted: [] as unknown[],
      // Uses this, so it works only if the service calls it as a method of the adapter. A bare
      // reference to the function would lose the list of admitted guests.
      async admitGuest(...guest: unknown[]) {
        this.admitted.push(guest);
        return notFound;
      },
    };
    const service = MeetingsService.start(adapter as unknown as MeetingsAdapter);
    expect(await service.admitGuest('m1', 'guest 1', true)).toBe(notFound);
    expect(adapter.admitted).toEqual([['m1', 'guest 1', true]]);
  });
});
