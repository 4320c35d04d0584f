/*
 * Follows one person's Participant through joining, muting, losing the room and ending, with a
 * fake room in place of the media library. Each test drives the fake through its events and then
 * reads two things: the statuses that were reported and what the room has on air or lets be heard.
 * Tests about retries run on a fake clock. A new attempt opens a new room, so the place in the
 * list of rooms tells which attempt is meant.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ParticipantStatus } from '../../../bridge';
import { FakeRoom } from '../../rooms/testing/fakeRoom';
import { Participant } from './participant';

// Vitest lifts this above the imports, so the code under test already gets the fake when it loads
// the library.
vi.mock('livekit-client', () => ({ Room: FakeRoom }));

/**
 * The very array that the fake fills, not a copy. It is emptied through its length between tests,
 * because a new array wouldn't be seen by the fake.
 */
const rooms = FakeRoom.opened;
const data = {
  participantNumber: 1,
  token: 'pass',
  livekitUrl: 'wss://localhost:7443',
  roomName: 'r',
  language: 'es',
  otherLanguage: 'en',
};
let reports: ParticipantStatus[];
let participant: Participant;
const sessionGone = vi.fn();

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  reports = [];
  participant = new Participant(data, (status) => reports.push(status), sessionGone);
});
// Ends the participant while the console is still silenced and the clock of the test still in
// place. Otherwise a waiting retry could run into the next test.
afterEach(async () => {
  await participant.end();
  vi.restoreAllMocks();
  sessionGone.mockClear();
  vi.useRealTimers();
  rooms.length = 0;
});

const statuses = () => reports.map(({ status }) => status);

it('hears only the translator, in the language of the person', async () => {
  await participant.join();
  const [room] = rooms as [FakeRoom];
  room.join('ana-2', 'microphone');
  // The translator offers both languages, but only the Spanish track may be heard, as the person's
  // language is 'es'. The other person's own microphone stays out too.
  room.join('translator_ana-2', 'translator_ana-2_es', 'translator_ana-2_en');
  await vi.waitFor(() => expect(room.heard()).toEqual({ 'translator_ana-2_es': 1 }));
  expect(statuses()).toEqual(['connecting', 'connected']);
  await participant.end();
  expect([room.state, room.heard(), reports.at(-1)?.status]).toEqual([
    'disconnected',
    {},
    'disconnected',
  ]);
});

it('tries again after a failure, and stays muted in the next room', async () => {
  vi.useFakeTimers();
  // Only the first connect fails; later ones reach the fake's own method. With the loss below that
  // makes three attempts: rooms[0] is refused, rooms[1] is lost, and rooms[2] is where the mute
  // has to hold.
  const refuse = vi.spyOn(FakeRoom.prototype, 'connect').mockRejectedValueOnce(new Error('busy'));
  await participant.join();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(statuses()).toEqual(['connecting', 'connecting', 'connected']);
  participant.toggleMute();
  rooms[1]?.emit('disconnected', 3);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(refuse).toHaveBeenCalledTimes(3);
  expect(rooms[2]?.localParticipant.onAir).toEqual([]);
  expect(reports.at(-1)).toEqual({ participantNumber: 1, status: 'connected', isMuted: true });
});

it('is not heard when they mute themselves while their microphone still opens', async () => {
  // Taken before the spy replaces it, so that the replacement can still connect for real.
  const { connect } = FakeRoom.prototype;
  vi.spyOn(FakeRoom.prototype, 'connect').mockImplementation(async function (this: FakeRoom) {
    const { localParticipant } = this;
    const open = localParticipant.setMicrophoneEnabled.bind(localParticipant);
    // Puts the mute into the narrowest moment: the microphone has been asked to open but isn't
    // open yet. The original then runs and opens it, so the mute has to be applied afterwards.
    vi.spyOn(localParticipant, 'setMicrophoneEnabled').mockImplementationOnce(async (isOn) => {
      participant.toggleMute();
      return open(isOn);
    });
    await connect.call(this);
  });
  await participant.join();
  await vi.waitFor(() => expect(reports.at(-1)?.isMuted).toBe(true));
  await vi.waitFor(() => expect(rooms[0]?.localParticipant.onAir).toEqual([]));
});

it('comes back once, also from a room that was lost before the microphone was open', async () => {
  vi.useFakeTimers();
  // The room is lost inside connect, which nevertheless resolves as if all went well. Both the
  // event and the join could start a return; exactly one more room may be opened.
  vi.spyOn(FakeRoom.prototype, 'connect').mockImplementationOnce(async function (this: FakeRoom) {
    this.emit('reconnecting');
    await this.disconnect();
    this.emit('disconnected', 3);
  });
  // Not awaited, because the clock moves only through the next line, and a wait inside join would
  // otherwise never finish.
  void participant.join();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([rooms.length, reports.at(-1)?.status]).toEqual([2, 'connected']);
});

it('never speaks through the microphone of the other one, and says that it is silent', async () => {
  const showNotification = vi.fn(async () => ({ success: true }));
  vi.stubGlobal('desktopApi', { showNotification });
  await participant.join();
  const [room] = rooms as [FakeRoom];
  const me = room.localParticipant;
  // Its setDeviceId succeeds as written. That it rejects after publishing shows it was replaced on
  // the track, so the library can't move the person to another microphone. The track has also
  // ended, as when a device is pulled out.
  const microphone = { mediaStreamTrack: { readyState: 'ended' }, setDeviceId: async () => {} };
  room.emit('localTrackPublished', { source: 'microphone', audioTrack: microphone }, me);
  await expect(microphone.setDeviceId()).rejects.toThrow();
  room.emit('trackMuted', { source: 'microphone', track: microphone }, me);
  await vi.waitFor(() => expect(me.onAir).toEqual([]));
  expect(reports.at(-1)?.isMuted).toBe(true);
  expect(showNotification).toHaveBeenCalledOnce();
  vi.unstubAllGlobals();
});

it('comes back muted after a crash of its page', async () => {
  // Differs from the usual participant only in isReturn. They join with nothing on air and have to
  // unmute themselves, which the toggle at the end does.
  participant = new Participant(
    { ...data, isReturn: true },
    (state) => reports.push(state),
    sessionGone,
  );
  await participant.join();
  expect([rooms[0]?.localParticipant.onAir, reports.at(-1)]).toEqual([
    [],
    { participantNumber: 1, status: 'connected', isMuted: true },
  ]);
  participant.toggleMute();
  await vi.waitFor(() => expect(rooms[0]?.localParticipant.onAir).toEqual(['audio']));
});

it('tries no more once the session has ended', async () => {
  vi.useFakeTimers();
  // Every attempt fails, so a retry is waiting when the session ends. After a minute there is
  // still one room: the end has called the retry off, and ending it oneself doesn't count as the
  // session being gone.
  vi.spyOn(FakeRoom.prototype, 'connect').mockRejectedValue(new Error('busy'));
  await participant.join();
  await participant.end();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([rooms.length, reports.at(-1)?.status]).toEqual([1, 'disconnected']);
  expect(sessionGone).not.toHaveBeenCalled();
});

// Two ways to learn that there is nothing to come back to: the room says so when it disconnects,
// or a loss that would normally be retried is followed by a refusal to connect. Each has to be
// told exactly once.
it.each<[string, () => unknown]>([
  ['is closed', () => rooms[0]?.emit('disconnected', 5)],
  [
    'was closed while the network was away',
    () => {
      const refusal = Object.assign(new Error('requested room does not exist'), { reason: 0 });
      vi.spyOn(FakeRoom.prototype, 'connect').mockRejectedValueOnce(refusal);
      rooms[0]?.emit('disconnected', 3);
    },
  ],
])('tells that the session is gone once its room %s', async (_how, lose) => {
  vi.useFakeTimers();
  await participant.join();
  // Runs only after the join, so the refusal prepared in the second case meets the return and not
  // the first connection.
  await lose();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(reports.at(-1)?.status).toBe('disconnected');
  expect(sessionGone).toHaveBeenCalledOnce();
});

it('never joins a room of somebody else', async () => {
  const foreign = { ...data, livekitUrl: 'wss://evil.example' };
  participant = new Participant(foreign, (status) => reports.push(status), sessionGone);
  await participant.join();
  // The address is turned down before a room is even created: the list stays empty, and the status
  // goes from connecting straight to disconnected, with no retry.
  expect([rooms, statuses()]).toEqual([[], ['connecting', 'disconnected']]);
});
