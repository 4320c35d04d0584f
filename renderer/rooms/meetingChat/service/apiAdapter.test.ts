/*
 * Tests the meeting chat adapter against a fake HTTP service and a messaging socket whose methods
 * are mocked. What the adapter sends lands in a list and goes at once to a replaceable answer
 * function, which plays the service by raising socket events for the registered listeners. Tests
 * change that function, the HTTP replies or the connection flag to bring about refusals, silence
 * and breaks. Where waiting matters the timers are fake, so a call has to be started first, the
 * clock moved on, and only then the result awaited.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { API_URL } from '../../../core/constants';
import { markTokenRestored } from '../../../core/session';
import { messagingSocketService } from '../../../core/sockets';
import { fakeService, type Reply } from '../../../core/testing';
import { MeetingChatApiAdapter } from './apiAdapter';

/**
 * The space in the meeting id shows that it is escaped in the path. The key leaves out the limit
 * and offset that the adapter adds.
 */
const HISTORY = 'GET /messaging/meetings/m%201/messages';
const row = (id: string, fields: object = {}) => ({
  id,
  group_id: 'm 1',
  sender_id: 'ana',
  text: id,
  sent_at: 1,
  ...fields,
});

let service: ReturnType<typeof fakeService>;
let chat: MeetingChatApiAdapter;
/** What was sent, and how the service answers it. */
const sent: { id: string }[] = [];
/**
 * Called from within sendMessage, so the adapter must be listening before it sends; an answer that
 * comes this early would otherwise be missed.
 */
let answer: (id: string) => void;
let isConnected: boolean;
const listeners = new Map<string, Set<(payload: unknown) => void>>();
const tell = (event: string, payload: object) => {
  // Goes through a copy, because a listener may be taken off while it is being called.
  for (const listener of [...(listeners.get(event) ?? [])]) listener(payload);
};

beforeEach(() => {
  markTokenRestored();
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  service = fakeService();
  // A new one for each test, since the adapter remembers unanswered texts and files between calls.
  chat = new MeetingChatApiAdapter();
  sent.length = 0;
  listeners.clear();
  isConnected = true;
  answer = (id) => tell('new_message', { id });
  // Reads the variable at each call, so a test can cut the line while a send is under way.
  vi.spyOn(messagingSocketService, 'isConnected').mockImplementation(() => isConnected);
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    const known = listeners.get(event) ?? new Set();
    listeners.set(event, known.add(listener as never));
  });
  vi.spyOn(messagingSocketService, 'off').mockImplementation((event, listener) => {
    listeners.get(event)?.delete(listener as never);
  });
  vi.spyOn(messagingSocketService, 'sendMessage').mockImplementation((message) => {
    sent.push(message);
    answer(message.id);
  });
});
// The socket service is shared by the tests, so its spies, the fake timers and stubbed globals
// must be gone before the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

it('reads a page of messages oldest first, without those of others and those deleted', async () => {
  // Listed newest first, as the adapter turns the order round. For b the link is built from
  // file_id, with 'f 1' escaped to f%201, and not taken from file_url; a has no file_id, so its
  // bare file_url serves as the id.
  const messages = [
    row('b', {
      reply_to_id: 'a',
      is_guest: true,
      file_url: 'https://evil.example/x',
      file_id: 'f 1',
    }),
    row('gone', { is_deleted: true }),
    row('elsewhere', { group_id: 'm2' }),
    row('a', { file_url: 'f2', message_type: 'image', thumbnail_url: `${API_URL}/t` }),
  ];
  service.replies[HISTORY] = { body: { messages } };
  // Of four rows two are left in value, while rows still counts what the service sent.
  expect(await chat.history('m 1')).toMatchObject({
    ok: true,
    rows: 4,
    value: [
      {
        id: 'a',
        attachment: {
          fileId: 'f2',
          mimeType: 'image/*',
          url: '/api/messaging/files/download/f2',
          thumbnailUrl: `${API_URL}/t`,
        },
      },
      {
        id: 'b',
        repliedToId: 'a',
        author: { id: 'ana', name: '', kind: 'guest' },
        attachment: { url: '/api/messaging/files/download/f%201' },
      },
    ],
  });
});

it.each([
  [{ status: 404 }, 'not-allowed'],
  [{ status: 500 }, 'rejected'],
  ['no answer', 'rejected'],
] as const)('says why there is no page: %j', async (reply, reason) => {
  vi.useFakeTimers();
  service.replies[HISTORY] = reply;
  const page = chat.history('m 1');
  await vi.runAllTimersAsync();
  expect(await page).toEqual({ ok: false, reason });
});

it('reads the page of a service that isn’t well for a moment', async () => {
  vi.useFakeTimers();
  // Each of the first two failures is followed by another try after a wait, so the third reply
  // becomes the page.
  const replies: Reply[] = ['no answer', { status: 503 }, { body: { messages: [row('a')] } }];
  service.replies[HISTORY] = () => replies.shift() ?? 'no answer';
  const page = chat.history('m 1');
  await vi.runAllTimersAsync();
  expect(await page).toMatchObject({ ok: true, value: [{ id: 'a' }] });
});

// An error that the adapter doesn't know becomes 'rejected'. A duplicate id counts as success,
// because the service already has that message.
it.each([
  ['chat_closed', { ok: false, reason: 'not-allowed' }],
  ['cancelled_meeting', { ok: false, reason: 'cancelled' }],
  ['anything', { ok: false, reason: 'rejected' }],
  ['duplicate_id', { ok: true }],
])('tells what became of a text that the service refuses: %s', async (error, result) => {
  answer = (id) => tell('message_error', { message_id: id, error });
  expect(await chat.send({ meetingId: 'm1', text: ' Hola ' })).toEqual(result);
  expect(sent).toMatchObject([{ text: 'Hola', meeting_id: 'm1', conversation_type: 'meeting' }]);
});

// An event about the message decides by itself: 'says so' succeeds although a is still in the
// history, and 'refuses' fails although the history is empty. Without an event the history is read
// after the wait: with only b left, a is gone; with a still there, the deletion failed.
it.each<[what: string, ok: boolean, told: [event: string, payload: object] | null, left: string[]]>(
  [
    ['says so', true, ['message_deleted', {}], ['a']],
    ['refuses', false, ['message_error', { error: 'chat_closed' }], []],
    ['tells the others alone', true, null, ['b']],
    ['refuses without a word', false, null, ['a', 'b']],
  ],
)('knows whether a message was deleted: the service %s', async (_what, ok, told, left) => {
  vi.useFakeTimers();
  service.replies[HISTORY] = { body: { messages: left.map((id) => row(id)) } };
  vi.spyOn(messagingSocketService, 'sendDeleteMessage').mockImplementation(({ message_id }) => {
    if (told) tell(told[0], { message_id, ...told[1] });
  });
  const removal = chat.remove('m 1', 'a');
  await vi.runAllTimersAsync();
  expect((await removal).ok).toBe(ok);
});

it('says after a while that nobody has heard of a deletion', async () => {
  vi.useFakeTimers();
  service.replies[HISTORY] = () => new Promise(() => {});
  vi.spyOn(messagingSocketService, 'sendDeleteMessage').mockReturnValue();
  const removal = chat.remove('m 1', 'a');
  // 10 seconds of waiting for an event and then 5 for the page of history, which never comes here.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await removal).toEqual({ ok: false, reason: 'rejected' });
});

it('sends a text that nobody answered once more by its id, so that it comes only once', async () => {
  vi.useFakeTimers();
  answer = () => {};
  const first = chat.send({ meetingId: 'm1', text: 'Hola' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await first).toEqual({ ok: false, reason: 'rejected' });
  // Giving up must take the listeners off as well, or each unanswered text would leave some
  // behind.
  expect([...listeners.values()].every(({ size }) => size === 0)).toBe(true);

  answer = (id) => tell('new_message', { id });
  await chat.send({ meetingId: 'm1', text: 'Hola' });
  await chat.send({ meetingId: 'm1', text: 'Hola' });
  // The second send repeats the id because the first had no answer. Its confirmation makes the
  // adapter forget that id, so the third, with the same words, is a new message.
  const [one, again, another] = sent.map(({ id }) => id);
  expect([again === one, another === one]).toEqual([true, false]);
});

it('sends the same text as another message, once the one before has come late', async () => {
  vi.useFakeTimers();
  answer = () => {};
  // Needed here: the send stops listening after 10 seconds, and only the subscription notices the
  // late arrival and forgets the id.
  chat.subscribe('m1', () => {});
  const first = chat.send({ meetingId: 'm1', text: 'Sí' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await first).toEqual({ ok: false, reason: 'rejected' });
  const late = { conversation_type: 'meeting', meeting_id: 'm1', sender_id: 'me' };
  tell('new_message', { ...late, id: sent[0]?.id });
  void chat.send({ meetingId: 'm1', text: 'Sí' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(new Set(sent.map(({ id }) => id)).size).toBe(2);
});

it('believes that two texts arrived, whichever the service takes first', async () => {
  answer = () => {};
  const results = ['Hola', 'Adiós'].map((text) => chat.send({ meetingId: 'm1', text }));
  // A send does asynchronous work before its message goes out, so both have to be waited for.
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  // Answered last first: each send must react to its own id alone, even though the adapter
  // remembers just the later text as unanswered.
  for (const { id } of sent.toReversed()) tell('new_message', { id });
  expect(await Promise.all(results)).toEqual([{ ok: true }, { ok: true }]);
});

it('sends nothing later that the person still has in the composer', async () => {
  vi.stubGlobal('desktopApi', {
    async descargarImagenDeVistaPrevia() {
      // The line drops while the picture of the link is being fetched, after the first check of
      // the connection has passed. The second check, right before sending, has to stop the
      // message.
      isConnected = false;
      return { success: false };
    },
  });
  const linkPreview = {
    url: 'https://a.example',
    domain: 'a.example',
    image: 'https://a.example/b',
  };
  const result = await chat.send({ meetingId: 'm1', text: 'Mira', linkPreview });
  expect(result).toEqual({ ok: false, reason: 'rejected' });
  expect(sent).toEqual([]);
});

// The last value is how many messages go out: one only if the upload gave a file id. No answer or
// a status from 500 up is marked as a break of the line.
it.each([
  [{ body: { file_id: 'f1', metadata: { filename: 'a.pdf' } } }, { ok: true }, 1],
  [{ status: 403, body: { error: 'in_lobby' } }, { ok: false, refusal: 'in-lobby' }, 0],
  [{ body: {} }, { ok: false, refusal: 'failed' }, 0],
  ['no answer', { ok: false, isBreak: true }, 0],
  [{ status: 503, body: {} }, { ok: false, isBreak: true }, 0],
] as const)('tells the others of a file once it is there: %j', async (reply, result, count) => {
  service.replies['POST /files/upload'] = reply;
  const file = new File(['%PDF'], 'a.pdf', { type: 'application/pdf' });
  expect(await chat.attach('m1', file)).toMatchObject(result);
  expect(sent).toHaveLength(count);
});

it.each([
  ['the chat has it', true, { ok: true }],
  ['the chat does not', false, { ok: false, refusal: 'failed' }],
])('looks into the chat for a file that nobody confirms: %s', async (_name, isThere, result) => {
  vi.useFakeTimers();
  service.replies['POST /files/upload'] = { body: { file_id: 'f1' } };
  // A function, because the id of the message is known only after it was sent, and the history is
  // read after that.
  service.replies[HISTORY] = () => ({
    body: { messages: isThere ? [row(sent[0]?.id ?? '')] : [] },
  });
  answer = () => {};
  const sending = chat.attach('m 1', new File(['%PDF'], 'a.pdf', { type: 'application/pdf' }));
  await vi.runAllTimersAsync();
  expect(await sending).toMatchObject(result);
});

it('sends a file that nobody answered once more by its id, so that it comes only once', async () => {
  vi.useFakeTimers();
  service.replies['POST /files/upload'] = { body: { file_id: 'f1' } };
  answer = () => {};
  const file = new File(['%PDF'], 'a.pdf', { type: 'application/pdf' });
  const first = chat.attach('m 1', file);
  await vi.runAllTimersAsync();
  // The upload went well, yet with neither a confirmation nor the message in the history the
  // result is a break, which invites another try.
  expect(await first).toEqual({ ok: false, refusal: 'failed', isBreak: true });

  answer = (id) => tell('message_error', { message_id: id, error: 'duplicate_id' });
  expect(await chat.attach('m 1', file)).toMatchObject({ ok: true });
  // Id and finished upload are remembered by the File object itself, so the second try must pass
  // the same one; an equal copy would be uploaded anew.
  expect(sent[1]?.id).toBe(sent[0]?.id);
  expect(service.count('POST /files/upload')).toBe(1);
});

it('uploads a file once of which it can tell only when the line is back', async () => {
  service.replies['POST /files/upload'] = { body: { file_id: 'f1' } };
  const file = new File(['%PDF'], 'a.pdf', { type: 'application/pdf' });
  isConnected = false;
  // The upload goes over HTTP and succeeds without the socket; only the message about it is held
  // back until the file is given again.
  expect(await chat.attach('m1', file)).toEqual({ ok: false, refusal: 'failed', isBreak: true });
  expect(sent).toEqual([]);
  isConnected = true;
  expect(await chat.attach('m1', file)).toMatchObject({ ok: true });
  expect([sent.length, service.count('POST /files/upload')]).toEqual([1, 1]);
});

it('says so when the right to share files was taken away while one was on its way', async () => {
  service.replies['POST /files/upload'] = { body: { file_id: 'f1' } };
  // The upload itself is accepted and the refusal comes only for the message. For a file
  // chat_closed reads 'files-closed', whereas for a text it is 'not-allowed'.
  answer = (id) => tell('message_error', { message_id: id, error: 'chat_closed' });
  const file = new File(['%PDF'], 'a.pdf', { type: 'application/pdf' });
  expect(await chat.attach('m1', file)).toEqual({ ok: false, refusal: 'files-closed' });
});
