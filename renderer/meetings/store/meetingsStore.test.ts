/*
 * Drives the store through its public actions against a mocked service and checks what it shows
 * while answers are pending, late, refused, lost or overtaken. A test first queues the service's
 * answers, then calls an action, and releases held answers in the order it wants to examine. Much
 * is checked before the first await, since a change has to show before the service has spoken. The
 * store, the mocks and localStorage are shared by the tests, so the hooks around each test set
 * them up and empty them again.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { readMeetingConversations, useMessagesStore } from '../../conversations';
import type { MeetingDraft, MeetingRecord, MeetingsAdapter } from '../../core/meetings';
import { messagingSocketService } from '../../core/sockets';
import { signInAs } from '../../core/testing';
import { MeetingsService } from '../../store';
import { forgetMeetingsStore, MeetingsStore } from './meetingsStore';

const HOUR = 3_600_000;
/**
 * Read once when the module loads, so meetings with the default start are exactly equal in time.
 * Where one is inserted among equals, it comes after them.
 */
const SOON = Date.now() + HOUR;

/**
 * Without a queued answer these mocks return undefined and not a promise, so a test queues an
 * answer before the action that asks for it.
 */
const service = {
  kind: 'mock',
  listMeetings: vi.fn<MeetingsAdapter['listMeetings']>(),
  getMeeting: vi.fn<MeetingsAdapter['getMeeting']>(),
  createMeeting: vi.fn<MeetingsAdapter['createMeeting']>(),
  updateMeeting: vi.fn<MeetingsAdapter['updateMeeting']>(),
  createInstantMeeting: vi.fn<MeetingsAdapter['createInstantMeeting']>(),
  joinMeeting: vi.fn<MeetingsAdapter['joinMeeting']>(),
  setRsvp: vi.fn<MeetingsAdapter['setRsvp']>(),
};

/**
 * The empty list of people stands for an answer that leaves them out: mergeMeeting then keeps
 * those known before. The given fields are spread last, so even an explicit undefined replaces a
 * default.
 */
const meeting = (id: string, fields: Partial<MeetingRecord> = {}) =>
  ({
    id,
    startsAt: SOON,
    endsAt: SOON + HOUR,
    status: 'scheduled',
    participants: [],
    ...fields,
  }) as MeetingRecord;

/** An answer that comes when the test says so. */
function later<Answer>() {
  // A placeholder for the type checker. A promise runs its executor at once, so the real resolve
  // is in place before the object below is built.
  let answer = (_value: Answer) => {};
  const end = new Promise<Answer>((resolve) => {
    answer = resolve;
  });
  return { end, answer };
}

/**
 * Asks anew at each call, because setState puts a new state object in place of the old one and a
 * kept one would go stale.
 */
const state = () => MeetingsStore.getState();
const ids = () => state().meetings.map(({ id }) => id);

/**
 * The store is emptied while nobody is signed in. Requests of the person before are not ended
 * here: their answers can still be released afterwards, and must then change nothing for the next
 * person.
 */
function switchAccount(id: string) {
  signInAs(null);
  forgetMeetingsStore();
  signInAs(id);
}

beforeEach(() => {
  // Importing the store has already started a service with the real adapter, so the mock is
  // started after it. The cast is needed because the mock has just the methods that these tests
  // use.
  MeetingsService.start(service as never);
  vi.spyOn(useMessagesStore.getState(), 'loadConversations').mockResolvedValue();
  // Many tests fail on purpose, and would fill the output.
  vi.spyOn(console, 'error').mockReturnValue();
  signInAs('ana');
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // Drops the answers still queued on the service's mocks. One that a test didn't use would
  // otherwise be given to the first matching request of the next test.
  vi.resetAllMocks();
  forgetMeetingsStore();
  localStorage.clear();
});

describe('a load', () => {
  it('is shared by those who look at the same days, and gives way to a newer one', async () => {
    // Three loads make two requests: the two ranges from 1 are separate objects with the same
    // content, so they have to be compared by value.
    const [first, second] = [later(), later()];
    service.listMeetings.mockReturnValueOnce(first.end as never);
    service.listMeetings.mockReturnValueOnce(second.end as never);
    // The actions are handed over without their object, so they must work without "this". The
    // index that map passes as well is ignored.
    const loads = [{ from: 1 }, { from: 1 }, { from: 2 }].map(state().loadMeetings);
    // Nothing has been awaited yet: a load has to send its request within the call itself.
    expect(service.listMeetings).toHaveBeenCalledTimes(2);
    // Told in the wrong order, b at 2 before a at 1, to see that the store sorts by start.
    second.answer({
      success: true,
      data: [meeting('b', { startsAt: 2 }), meeting('a', { startsAt: 1 })],
    });
    // The older request answers last. Its meeting must not replace those of the newer range, yet
    // its two callers must still be released.
    first.answer({ success: true, data: [meeting('old')] });
    await Promise.all(loads);
    expect([ids(), state().isLoading]).toEqual([['a', 'b'], false]);
  });

  it('shows what this computer remembers until the service answers', async () => {
    const list = later();
    service.listMeetings.mockReturnValueOnce(list.end as never);
    const remembered = [meeting('m1', { title: 'Old' }), meeting('gone')];
    vi.spyOn(MeetingsService.getInstance(), 'getRememberedMeetings').mockResolvedValue(remembered);
    const load = state().loadMeetings();
    // What is remembered comes through a promise, so it can't be there at once. The load still
    // counts as running, since the service hasn't answered.
    await vi.waitFor(() => expect([ids(), state().isLoading]).toEqual([['m1', 'gone'], true]));
    // The answer has m1 with a new title and lacks "gone", so the one is replaced and the other
    // disappears.
    list.answer({ success: true, data: [meeting('m1', { title: 'New' })] });
    await load;
    expect(state().meetings).toMatchObject([{ id: 'm1', title: 'New' }]);
  });

  it('of somebody who has left keeps nobody waiting', async () => {
    const [anas, bens] = [later(), later()];
    service.listMeetings.mockReturnValueOnce(anas.end as never);
    service.listMeetings.mockReturnValueOnce(bens.end as never);
    const load = state().loadMeetings({ from: 1 });
    switchAccount('ben');
    expect(state().isLoading).toBe(false);
    // The same range as Ana's, whose request is still open. Sharing it, as two loads of one person
    // do, would give Ben her meetings.
    const next = state().loadMeetings({ from: 1 });
    anas.answer({ success: true, data: [meeting('of-ana')] });
    await load;
    // Ana's answer has ended her own load, but neither lists her meeting nor ends the loading that
    // Ben still waits for.
    expect([ids(), state().isLoading]).toEqual([[], true]);
    // Data together with an error: the meetings are shown, and the error tells that they are
    // stale.
    bens.answer({ success: true, data: [meeting('of-ben')], error: 'HTTP 502' });
    await next;
    expect([ids(), state().error]).toEqual([['of-ben'], 'LOAD_STALE']);
  });
});

it('keeps the people of a meeting, whom a list leaves out', async () => {
  const participants = [{ key: 'ben', role: 'attendee' as const }];
  MeetingsStore.setState({ meetings: [meeting('m1', { participants })] });
  service.listMeetings.mockResolvedValueOnce({ success: true, data: [meeting('m1')] });
  await state().loadMeetings();
  expect(state().getMeetingById('m1')?.participants).toEqual(participants);
});

// The list was asked for before the creation and the move, so its answer knows of neither. "new"
// must stay although the answer lacks it, while "gone", which nobody touched, must go.
it('keeps what is created and moved while the list is still on its way', async () => {
  const [list, move] = [later(), later()];
  MeetingsStore.setState({ meetings: [meeting('m1'), meeting('gone')] });
  service.listMeetings.mockReturnValueOnce(list.end as never);
  service.updateMeeting.mockReturnValueOnce(move.end as never);
  service.createMeeting.mockResolvedValueOnce({ success: true, data: meeting('new') });
  const load = state().loadMeetings();
  await state().createMeeting({} as MeetingDraft);
  const moved = { startsAt: SOON + HOUR, endsAt: SOON + 2 * HOUR };
  const change = state().rescheduleMeeting('m1', moved.startsAt, moved.endsAt);
  list.answer({ success: true, data: [meeting('m1'), meeting('m2')] });
  await load;
  // m2 and new both begin at SOON, and new was inserted after its equal. m1 begins an hour later
  // and is last.
  expect(ids()).toEqual(['m2', 'new', 'm1']);

  // Somebody else's notice has it read before the change has arrived.
  service.getMeeting.mockResolvedValueOnce({ success: true, data: meeting('m1') });
  // This read still has the old start, SOON. It must not undo the move, which the service hasn't
  // answered yet.
  await state().fetchMeeting('m1');
  service.getMeeting.mockResolvedValueOnce({ success: true, data: meeting('m1', moved) });
  move.answer({ success: true, data: meeting('m1', moved) });
  await change;
  expect(state().getMeetingById('m1')).toMatchObject(moved);
});

it('lists a new meeting and its chat, unless its person has left', async () => {
  const data = meeting('m1', { organizerUserId: 'ana' });
  service.createMeeting.mockResolvedValueOnce({ success: true, data });
  expect(await state().createMeeting({} as MeetingDraft)).toMatchObject({ id: 'm1' });
  // The chat has the id of its meeting. The role is organizer because organizerUserId is the
  // account that is signed in.
  expect(readMeetingConversations('ana')).toMatchObject([{ id: 'm1', myRole: 'organizer' }]);

  const answer = later();
  service.createMeeting.mockReturnValueOnce(answer.end as never);
  const creation = state().createMeeting({} as MeetingDraft);
  switchAccount('ben');
  expect(state().isSaving).toBe(false);
  answer.answer({ success: true, data: meeting('m2') });
  // The service did make m2, but for Ana. Ben gets neither the meeting nor its chat, and the
  // caller is told null.
  expect(await creation).toBeNull();
  expect([ids(), readMeetingConversations('ben')]).toEqual([[], []]);
});

describe('a new meeting whose answer is lost', () => {
  const draft = { title: 'Lunch', startsAt: SOON, endsAt: SOON + HOUR } as MeetingDraft;
  // Equal to the draft in title, start and end, and organized by Ana. A candidate is therefore
  // ruled out just by its id or by the field that a test overrides.
  const like = (id: string, fields = {}) =>
    meeting(id, { title: 'Lunch', organizerUserId: 'ana', ...fields });
  const list = (...data: MeetingRecord[]) => ({ success: true, data });

  beforeEach(() => {
    MeetingsStore.setState({ meetings: [like('known')] });
    // "unanswered" sets this apart from a refusal: the meeting may have been made, so the store
    // looks for it before it reports a failure.
    service.createMeeting.mockResolvedValue({ success: false, unanswered: true });
    service.getMeeting.mockImplementation(async (id) => ({ success: true, data: like(id) }));
  });

  it('is found, and is none that was known before or belongs to somebody else', async () => {
    // Each fails one condition of the search: "known" was there before, "of-ben" has another
    // organizer, and "later" starts at 1 instead of SOON. Only "made" is left.
    const others = [like('of-ben', { organizerUserId: 'ben' }), like('later', { startsAt: 1 })];
    service.listMeetings.mockResolvedValueOnce(list(like('known'), ...others, like('made')));
    // Its people can't be read.
    service.getMeeting.mockResolvedValueOnce({ success: false });
    expect(await state().createMeeting(draft)).toMatchObject({ id: 'made' });
    expect([ids(), state().error]).toEqual([['known', 'made'], null]);
  });

  // A failed list counts as an empty one, so the first press finds nothing and answers null. The
  // search has to outlive that press, together with the ids known before it.
  it('is found by the next press, where the service could not be asked before', async () => {
    service.listMeetings.mockResolvedValueOnce({ success: false });
    expect(await state().createMeeting(draft)).toBeNull();
    // The calendar has read it since.
    MeetingsStore.setState({ meetings: [like('known'), like('made')] });
    service.listMeetings.mockResolvedValueOnce(list(like('known'), like('made')));
    // "made" is in the store by now. A search begun at this press would take it for an old one and
    // create the meeting twice.
    expect(await state().createMeeting(draft)).toMatchObject({ id: 'made' });
    expect(service.createMeeting).toHaveBeenCalledOnce();
    // The lost meeting has been found, so the same draft now means another meeting and is sent
    // again.
    service.createMeeting.mockResolvedValueOnce({ success: true, data: like('second') });
    expect(await state().createMeeting(draft)).toMatchObject({ id: 'second' });
  });

  it('is entered where it begins at once', async () => {
    // An instant meeting has no agreed start to compare. The search takes one with the same title
    // that began no more than 60,000 ms before the request, so "old", at 1, is passed over
    // although it comes first.
    const now = like('made', { startsAt: Date.now(), joinCode: '123456789' });
    service.createInstantMeeting.mockResolvedValueOnce({ success: false, unanswered: true });
    service.listMeetings.mockResolvedValueOnce(list(like('old', { startsAt: 1 }), now));
    service.joinMeeting.mockResolvedValueOnce({
      success: true,
      data: { meetingId: 'made' } as never,
    });
    const languages = { spokenLanguage: 'es' };
    expect(await state().createInstantMeeting('Lunch', languages)).toMatchObject({
      meeting: { id: 'made' },
      join: { meetingId: 'made' },
    });
    expect(service.joinMeeting).toHaveBeenCalledWith({ joinCode: '123456789', ...languages });
  });
});

it('keeps the passcode through an answer that is older than it', async () => {
  MeetingsStore.setState({ meetings: [meeting('m1', { passcode: '1234', passcodeMadeAt: 7 })] });
  // Neither answer has a passcode. The one made at 5 is older than the known one at 7, and the
  // other is the same one, so both leave 1234 in place.
  for (const passcodeMadeAt of [5, 7]) {
    const data = meeting('m1', { passcodeMadeAt });
    service.getMeeting.mockResolvedValueOnce({ success: true, data });
    expect(await state().fetchMeeting('m1')).toMatchObject({ passcode: '1234' });
  }
});

describe('a new time', () => {
  const LATER = SOON + HOUR;

  // Just the timeouts are faked, so Date.now() goes on as usual. The timers advance by themselves,
  // so a test can await a move without waiting in real time.
  beforeEach(() => {
    // It waits for a held key to end.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }).setTimerTickMode('nextTimerAsync');
    MeetingsStore.setState({ meetings: [meeting('m1', { passcode: '1234' }), meeting('m2')] });
  });

  it('shows at once, and keeps what the answer leaves out', async () => {
    // An answer without data: the meeting is then read, which brings the title. The read lacks the
    // passcode, so that has to come from the record before.
    service.updateMeeting.mockResolvedValueOnce({ success: true });
    service.getMeeting.mockResolvedValueOnce({
      success: true,
      data: meeting('m1', { startsAt: LATER, title: 'Lunch' }),
    });
    const move = state().rescheduleMeeting('m1', LATER, LATER + HOUR);
    // Both began at SOON with m1 first. The move puts m1 an hour later, so it changes places
    // before anything is awaited.
    expect(ids()).toEqual(['m2', 'm1']);
    expect(await move).toBe(true);
    expect(state().getMeetingById('m1')).toMatchObject({ passcode: '1234', title: 'Lunch' });
  });

  it('comes after the one before it, whose repeats end, and is the only one of a held key', async () => {
    const sent: number[] = [];
    const arrived: number[] = [];
    let isLineDown = true;
    service.updateMeeting.mockImplementation(async (_id, { startsAt = 0 }, options) => {
      sent.push(startsAt);
      if (isLineDown) {
        // The first request fails only after its signal is aborted, which a later move has to do.
        // Without that, the old time could still be repeated after the new one.
        await vi.waitFor(() => expect(options?.repeatUntil?.aborted).toBe(true));
        isLineDown = false;
        return { success: false };
      }
      arrived.push(startsAt);
      return { success: true };
    });
    const move = (startsAt: number) => state().rescheduleMeeting('m1', startsAt, startsAt + HOUR);
    const lost = move(LATER);
    // The first move has to be on its way before the others begin. Otherwise it would be gathered
    // with them and just one request would be sent.
    await vi.waitFor(() => expect(sent).toEqual([LATER]));
    const held = [1, 2, 3].map((step) => move(LATER + step));
    expect(await Promise.all([lost, ...held])).toEqual([true, true, true, true]);
    // Of the three held steps only the last, LATER + 3, is sent, and it is the only one to arrive.
    // The first move answers true as well, though its own request failed, because the newer one
    // went through.
    expect([sent, arrived]).toEqual([[LATER, LATER + 3], [LATER + 3]]);
    expect(state().getMeetingById('m1')?.startsAt).toBe(LATER + 3);
  });

  it.each([
    ['the time before', undefined, SOON],
    ['what another device has chosen', SOON + 5, SOON + 5],
  ])('that is refused gives way to %s', async (_name, changedTo, startsAt) => {
    service.updateMeeting.mockImplementationOnce(async () => {
      const data = meeting('m1', { startsAt: changedTo });
      // In the second case this is read during the change. The person's own choice, LATER, stays
      // visible until the refusal, and then SOON + 5 shows instead of SOON.
      service.getMeeting.mockResolvedValueOnce({ success: true, data });
      if (changedTo) await state().fetchMeeting('m1');
      expect(state().getMeetingById('m1')?.startsAt).toBe(LATER);
      return { success: false, error: 'NOT_UPDATED' };
    });
    expect(await state().rescheduleMeeting('m1', LATER, LATER + HOUR)).toBe(false);
    expect([state().getMeetingById('m1')?.startsAt, state().error]).toEqual([
      startsAt,
      'NOT_UPDATED',
    ]);
  });

  // The first move is accepted and the second refused, so the time goes back to LATER and not to
  // SOON, where both began.
  it('that is refused gives way to the last one that was not', async () => {
    const first = later();
    service.updateMeeting.mockReturnValueOnce(first.end as never);
    service.updateMeeting.mockResolvedValueOnce({ success: false, error: 'NOT_UPDATED' });
    const moves = [state().rescheduleMeeting('m1', LATER, LATER + HOUR)];
    await vi.waitFor(() => expect(service.updateMeeting).toHaveBeenCalled());
    moves.push(state().rescheduleMeeting('m1', LATER + 1, LATER + HOUR));
    const others = state().meetings.filter(({ id }) => id !== 'm1');
    // A cancellation arrives between the moves. Taking a move back may restore just the times: a
    // whole record from before would bring the meeting back to life.
    const cancelled = { ...state().getMeetingById('m1'), status: 'cancelled' } as MeetingRecord;
    MeetingsStore.setState({ meetings: [cancelled, ...others] });
    first.answer({ success: true });
    expect(await Promise.all(moves)).toEqual([true, false]);
    expect(state().getMeetingById('m1')).toMatchObject({ startsAt: LATER, status: 'cancelled' });
  });

  // The form is sent while the move still waits, and has the same times, so the form's is the one
  // request. When it is refused, no request has brought LATER to the service, and SOON returns.
  it('that a refused form has overtaken gives way to the time before', async () => {
    const move = state().rescheduleMeeting('m1', LATER, LATER + HOUR);
    service.updateMeeting.mockResolvedValueOnce({ success: false, error: 'NOT_UPDATED' });
    const times = { startsAt: LATER, endsAt: LATER + HOUR };
    expect(await state().updateMeeting('m1', { title: 'Cena', ...times })).toBeNull();
    await move;
    expect(service.updateMeeting).toHaveBeenCalledOnce();
    expect(state().getMeetingById('m1')?.startsAt).toBe(SOON);
  });

  it('beyond the calendar is not even asked for, but an earlier one always is', async () => {
    // A start 1000 days on is refused without a request. Moving to the time it already has
    // succeeds without one, and a start at 1, long past, is sent.
    const farAway = SOON + 1000 * 24 * HOUR;
    expect(await state().rescheduleMeeting('m1', farAway, farAway + HOUR)).toBe(false);
    expect(await state().rescheduleMeeting('m1', SOON, SOON + HOUR)).toBe(true);
    expect(service.updateMeeting).not.toHaveBeenCalled();
    service.updateMeeting.mockResolvedValueOnce({ success: true });
    expect(await state().rescheduleMeeting('m1', 1, 2)).toBe(true);
  });
});

// A refusal without a code and a rejected request end alike: the action answers false instead of
// rejecting, and the store supplies the code.
it.each([
  ['a refusal', async () => ({ success: false }), 'RSVP_FAILED'],
  ['no answer', () => Promise.reject(new Error('gone')), 'RSVP_FAILED'],
])('takes a reply back after %s', async (_name, answer, error) => {
  MeetingsStore.setState({ meetings: [meeting('m1', { myRsvp: 'tentative' })] });
  service.setRsvp.mockImplementationOnce(answer);
  const reply = state().setRsvp('m1', 'accepted');
  expect(state().getMeetingById('m1')?.myRsvp).toBe('accepted');
  expect(await reply).toBe(false);
  expect([state().getMeetingById('m1')?.myRsvp, state().error]).toEqual(['tentative', error]);
});

// The first answer confirms "accepted" when "declined" is already chosen, and the read has no
// reply at all. Neither may replace the newer choice.
it('keeps the last reply, whatever is answered and read before it has arrived', async () => {
  const [first, last] = [later(), later()];
  MeetingsStore.setState({ meetings: [meeting('m1')] });
  service.setRsvp.mockReturnValueOnce(first.end as never).mockReturnValueOnce(last.end as never);
  const replies = [state().setRsvp('m1', 'accepted'), state().setRsvp('m1', 'declined')];
  first.answer({ success: true });
  await replies[0];
  expect(state().getMeetingById('m1')?.myRsvp).toBe('declined');
  service.getMeeting.mockResolvedValueOnce({ success: true, data: meeting('m1') });
  await state().fetchMeeting('m1');
  last.answer({ success: true });
  await replies[1];
  expect(state().getMeetingById('m1')?.myRsvp).toBe('declined');
});

// Both people have a meeting m1. Taking Ana's reply back would write her "tentative" over Ben's
// "accepted".
it("leaves the next person's reply alone", async () => {
  const refusal = later();
  MeetingsStore.setState({ meetings: [meeting('m1', { myRsvp: 'tentative' })] });
  service.setRsvp.mockReturnValueOnce(refusal.end as never);
  const reply = state().setRsvp('m1', 'accepted');
  switchAccount('ben');
  MeetingsStore.setState({ meetings: [meeting('m1', { myRsvp: 'accepted' })] });
  refusal.answer({ success: false });
  await reply;
  expect(state().getMeetingById('m1')?.myRsvp).toBe('accepted');
});

// When the second reply is given, the meeting shows "accepted", which the service hasn't
// confirmed. Both refusals must lead back to "tentative", the last confirmed reply.
it('takes two replies back that are both refused', async () => {
  MeetingsStore.setState({ meetings: [meeting('m1', { myRsvp: 'tentative' })] });
  service.setRsvp.mockResolvedValue({ success: false });
  await Promise.all([state().setRsvp('m1', 'accepted'), state().setRsvp('m1', 'declined')]);
  expect(state().getMeetingById('m1')?.myRsvp).toBe('tentative');
});

/** Tells notices as the service does. */
function listenToNotices() {
  const listeners = new Map<string, (payload: unknown) => void>();
  // The spy has to be in place before the store sets up its listeners, or there would be none to
  // call. The map keeps one listener for each event.
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    listeners.set(event, listener as never);
  });
  const stop = state().setupSocketListeners();
  return { stop, tell: (event: string, payload: unknown) => listeners.get(event)?.(payload) };
}

// The rows are built before any test runs, so the reads are wrapped in functions that ask for the
// state only when called.
it.each([
  ['a meeting', service.getMeeting, meeting('m1'), () => state().fetchMeeting('m1')],
  ['the list', service.listMeetings, [meeting('m1')], () => state().loadMeetings()],
])('reads again when a notice overtakes a read of %s', async (_name, request, old, read) => {
  const answer = later();
  MeetingsStore.setState({ meetings: [meeting('m1')] });
  const { tell, stop } = listenToNotices();
  // Queued before the cancelled answer: in the first row both are for getMeeting, and the held one
  // must go to the read that the notice overtakes.
  request.mockReturnValueOnce(answer.end as never);
  const cancelled = { success: true, data: meeting('m1', { status: 'cancelled' }) };
  service.getMeeting.mockResolvedValueOnce(cancelled);
  const reading = read();
  tell('meeting_cancelled', { meeting_id: 'm1' });
  // The old answer still says "scheduled". Taken as it is, it would undo the cancellation.
  answer.answer({ success: true, data: old });
  await reading;
  await vi.waitFor(() => expect(service.getMeeting).toHaveLastReturnedWith(expect.anything()));
  expect(state().getMeetingById('m1')?.status).toBe('cancelled');
  stop();
});

// The chat follows the meeting both ways, to ended and back to scheduled. Without an
// organizerUserId the person is an attendee.
it('lists the chats of meetings that the service tells of, as they are by then', async () => {
  const { tell, stop } = listenToNotices();
  const told = async (fields: Partial<MeetingRecord>) => {
    service.getMeeting.mockResolvedValueOnce({ success: true, data: meeting('m1', fields) });
    tell('meeting_updated', { meeting_id: 'm1' });
    await vi.waitFor(() => expect(readMeetingConversations('ana')).toMatchObject([fields]));
  };
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }).setTimerTickMode('nextTimerAsync');
  await told({ status: 'ended' });
  await told({ status: 'scheduled', startsAt: SOON + 1 });
  expect(readMeetingConversations('ana')).toMatchObject([{ myRole: 'attendee' }]);
  stop();
});

it('reads many meetings at once', async () => {
  vi.useFakeTimers();
  const { tell, stop } = listenToNotices();
  const invitations = Array.from({ length: 200 }, (_, index) => meeting(`i${index}`));
  service.listMeetings.mockResolvedValueOnce({ success: true, data: invitations });
  const changes = vi.fn();
  const stopWatching = MeetingsStore.subscribe(changes);
  for (const { id } of invitations) tell('meeting_invited', { meeting_id: id });
  await vi.advanceTimersByTimeAsync(500);
  expect(readMeetingConversations('ana')).toHaveLength(200);
  // 200 notices lead to one list request, no single reads and one change of the store, so
  // subscribers are told once and not 200 times.
  expect([service.getMeeting.mock.calls.length, changes.mock.calls.length]).toEqual([0, 1]);
  expect(ids()).toHaveLength(200);
  stopWatching();
  stop();
});

it('follows what the service tells, reading a meeting once for many notices', async () => {
  vi.useFakeTimers();
  MeetingsStore.setState({ meetings: [meeting('m1')] });
  service.getMeeting.mockResolvedValue({ success: false, error: 'NOT_FOUND' });
  const { tell, stop } = listenToNotices();
  tell('meeting_started', { meeting_id: 'm1' });
  // The notice alone makes the meeting live, before anything is read.
  expect(state().getMeetingById('m1')?.status).toBe('live');
  tell('meeting_updated', { meeting_id: 'm1' });
  // The wait counts from the first notice: 300 and 199 ms make 499 without a read, and one more
  // makes 500. The notice at 300 joins the wait and doesn't start it again.
  await vi.advanceTimersByTimeAsync(300);
  tell('meeting_invited', { meeting_id: 'm1' });
  // A notice without an id is passed over.
  tell('meeting_updated', {});
  await vi.advanceTimersByTimeAsync(199);
  expect(service.getMeeting).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(service.getMeeting).toHaveBeenCalledExactlyOnceWith('m1');
  // The service no longer has the meeting, so it leaves the list.
  expect(ids()).toEqual([]);

  // The read is still waiting when the listeners stop, and has to be dropped with them: the count
  // stays at one.
  tell('meeting_updated', { meeting_id: 'm1' });
  stop();
  await vi.advanceTimersByTimeAsync(500);
  expect(service.getMeeting).toHaveBeenCalledOnce();
});
