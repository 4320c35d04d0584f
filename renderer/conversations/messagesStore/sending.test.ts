/*
 * Runs the store's send actions on a faked clock, with the map `stored` in place of the message
 * table and the mock `upload` in place of the real upload. Most tests start a send without
 * awaiting it, move the clock to the moment in question and look at the conversation, the contents
 * read so far and the notice. The hooks rebuild the fakes before a test and put the whole store
 * back after it, so a send that a test leaves hanging finds no place among the `uploads` any more.
 */
import i18next from 'i18next';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { wait } from '../../core/helpers';
import { noticeStore } from '../../core/notices';
import { messagingSocketService } from '../../core/sockets';
import { signInAs } from '../../core/testing';
import { MessagesDatabase } from '../../store';
import { forgetConversations } from '../forgetConversations';
import { messagesService, UploadRefused } from '../messages';
import type { FileToSend } from './messagesState';
import { useMessagesStore } from './messagesStore';
import { withUploads } from './runningUploads';

const { getState: state, setState } = useMessagesStore;
const initial = state();
const database = MessagesDatabase.getInstance();
const CHAT = { id: 'ana_bea', user_id: 'bea', username: 'bea' };
const BEA = { receiverId: 'bea' };
const sent = { id: 'm1', conversation_id: CHAT.id, sent_at: 1, text: '' } as MessageRow;
const broken = () =>
  new UploadRefused({ success: false, error: 'Sin conexión', errorCode: 'NETWORK_ERROR' });
const refused = () => new UploadRefused({ success: false, error: 'Hoy no', errorCode: 'NEW_RULE' });
const notice = () => noticeStore.getState().aviso?.mensaje;

/**
 * `isGone` below answers by absence from this map, so a test deletes a message by deleting its
 * key.
 */
let stored: Map<string, MessageRow>;
/** Goes through without a mock of its own. */
const upload = vi.fn<typeof messagesService.sendFileMessage>();
const opened: string[] = [];

beforeEach(() => {
  // Has to come before any send: the pauses between attempts and `Date.now()` then move only when
  // a test moves the clock.
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  signInAs('ana');
  stored = new Map();
  opened.length = 0;
  // Also drops one-time answers that an earlier test left unused, which is why the default answer
  // is set after it.
  upload.mockReset();
  upload.mockImplementation(async (row) => ({ ...row, file_id: row.id, sent_at: Date.now() }));
  vi.spyOn(messagesService, 'sendFileMessage').mockImplementation(upload);
  vi.spyOn(messagingSocketService, 'whenConnected').mockResolvedValue();
  vi.spyOn(database, 'insertMessage').mockImplementation(async (row) => {
    stored.set(row.id, row);
  });
  vi.spyOn(database, 'updateMessage').mockImplementation(async (id, changes) => {
    stored.set(id, { ...(stored.get(id) as MessageRow), ...changes });
  });
  vi.spyOn(database, 'isGone').mockImplementation(async (id) => !stored.has(id));
  setState({ loadConversations: vi.fn(async () => {}), currentConversation: CHAT });
});

afterEach(() => {
  // `true` replaces the state instead of merging into it, so actions that a test swapped for mocks
  // go as well.
  setState(initial, true);
  noticeStore.getState().ocultar();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** As the open conversation shows it. */
const shown = () => withUploads(state().messages, state().uploads);
const nameOf = ({ metadata }: MessageRow) => JSON.parse(metadata ?? '{}').filename;
/**
 * A text stands for itself, a file as its name and state. `file_status` comes first, so
 * `send_status` shows only once the file is no longer marked as uploading.
 */
const places = () =>
  shown().map((row) => row.text || `${nameOf(row)} ${row.file_status ?? row.send_status}`);

/**
 * `opened` notes when a content is read, not when the file is chosen; the tests tell the two apart
 * by it.
 */
function file(name: string, fields: Partial<FileToSend> = {}): FileToSend {
  const open = async () => {
    opened.push(name);
    return new File(['x'], name, { type: 'image/jpeg' });
  };
  return { name, size: 1, type: 'image/jpeg', open, ...fields };
}

it('shows all chosen files at once, and lets each go when its turn comes', async () => {
  let end = () => {};
  // Holds the first upload at half until the test calls `end`, so the other two have to wait their
  // turn.
  upload.mockImplementationOnce(async (row, _file, onProgress) => {
    onProgress?.({ loaded: 1, total: 2, percentage: 50 });
    await new Promise<void>((resolve) => {
      end = resolve;
    });
    return { ...row, file_id: 'f1', sent_at: Date.now() };
  });
  const sending = state().sendFiles(
    BEA,
    ['a', 'b', 'c'].map((name) => file(name)),
  );
  await vi.advanceTimersByTimeAsync(1000);
  expect(places()).toEqual(['a uploading', 'b uploading', 'c uploading']);
  expect(shown()[0]).toMatchObject({ file_download_progress: 50 });
  // All three rows are stored before the first upload begins, though only the first content has
  // been read.
  expect(stored.size).toBe(3);
  expect(opened).toEqual(['a']);

  // What is written meanwhile doesn't wait, and the files that are left stay together below it.
  const text = { ...sent, text: 'Ya van', sent_at: Date.now() };
  setState(({ messages }) => ({ messages: [...messages, text] }));
  // The second upload never settles, so `sending` doesn't either and can't be awaited at the end.
  upload.mockImplementationOnce(() => new Promise(() => {}));
  // Moves the clock past the text's `sent_at`, so the first file lands below the text once it is
  // sent; the two that are left are then moved to just after that file.
  await vi.advanceTimersByTimeAsync(1000);
  end();
  await vi.advanceTimersByTimeAsync(0);
  expect(places()).toEqual(['Ya van', 'a pending', 'b uploading', 'c uploading']);
  void sending;
});

it('waits for the line before it reads the next file, and leaves out what was deleted', async () => {
  let connect = () => {};
  // Holds only the first wait for a connection. The second file gets the default, which resolves
  // at once.
  vi.mocked(messagingSocketService.whenConnected).mockImplementationOnce(
    () => new Promise((resolve) => (connect = resolve)),
  );
  const sending = state().sendFiles(BEA, [file('a'), file('b')]);
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(opened).toEqual([]);
  // Deleted while the send still waits for the line: the check after the wait finds the row gone
  // and returns before `open` is called.
  stored.delete(shown()[0]?.id ?? '');
  connect();
  await sending;
  expect(opened).toEqual(['b']);
});

it('sends after a break, marks what breaks off three times or is refused, and goes on', async () => {
  // The first file goes after one pause of 2 s. The second uses up both pauses, 2 s and 30 s, and
  // its third break finds none left. The third is refused without a waiting time and fails at
  // once.
  const answers = { a: [broken()], b: [broken(), broken(), broken()], c: [refused()], d: [] };
  upload.mockImplementation(async (row, { name }) => {
    // Lets a little time pass in each attempt, so that the `sent_at` values differ and give a
    // definite order.
    await wait(1);
    const failure = answers[name as keyof typeof answers].shift();
    if (failure) throw failure;
    return { ...row, send_status: 'sent', sent_at: Date.now() };
  });
  const sending = state().sendFiles(
    BEA,
    ['a', 'b', 'c', 'd'].map((name) => file(name)),
  );
  await vi.advanceTimersByTimeAsync(120_000);
  await sending;
  expect(places()).toEqual(['a sent', 'b failed', 'c failed', 'd sent']);
  // Each content is read once, however many attempts follow: the retries reuse what was opened.
  expect(opened).toEqual(['a', 'b', 'c', 'd']);
  expect([notice(), state().uploads]).toEqual(['Hoy no', []]);
});

it('waits where the service asks for a little patience, unless the file is gone by then', async () => {
  const busy = (waitSeconds: number) =>
    new UploadRefused({
      success: false,
      error: 'Espera',
      errorCode: 'TOO_MANY_UPLOADS',
      waitSeconds,
    });
  // The first file waits 5 + 2 + 5 + 60 = 72 s, as a break takes its pause from a list of its own.
  // 61 s is over the limit of 60, so the second fails at once. The third then waits from 72 s to
  // 102 s, and is still waiting when the test looks at 90 s.
  const answers = {
    a: [busy(5), broken(), busy(5), busy(60)],
    b: [busy(61)],
    c: [busy(30)],
    d: [],
  };
  upload.mockImplementation(async (row, { name }) => {
    const refusal = answers[name as keyof typeof answers].shift();
    if (refusal) throw refusal;
    return { ...row, send_status: 'sent', sent_at: Date.now() };
  });
  const sending = state().sendFiles(
    BEA,
    ['a', 'b', 'c', 'd'].map((name) => file(name)),
  );
  await vi.advanceTimersByTimeAsync(90_000);
  expect([places(), notice()]).toEqual([
    ['a sent', 'b failed', 'c uploading', 'd uploading'],
    'Espera',
  ]);
  // The third file goes during its wait. The check after the pause finds that out, so it is
  // uploaded only once and the fourth follows.
  stored.delete(shown()[2]?.id ?? '');
  await vi.advanceTimersByTimeAsync(30_000);
  await sending;
  expect(upload.mock.calls.map(([, { name }]) => name)).toEqual([
    'a',
    'a',
    'a',
    'a',
    'a',
    'b',
    'c',
    'd',
  ]);
});

it('shows what failed also where only later messages are loaded', async () => {
  // Replaces the loaded list while the upload runs, so the file's own row is no longer in it. The
  // failure has to bring it back with a new `sent_at`, below the later message.
  upload.mockImplementationOnce(async () => {
    const later = { ...sent, text: 'Hola', sent_at: Date.now() + 1 };
    setState({ messages: [later], hasMoreMessages: true });
    await wait(1000);
    throw refused();
  });
  const sending = state().sendFiles(BEA, [file('a')]);
  await vi.advanceTimersByTimeAsync(1000);
  await sending;
  expect(places()).toEqual(['Hola', 'a failed']);
});

it('ends with the session, also when the same person comes back', async () => {
  upload.mockRejectedValueOnce(broken());
  const sending = state().sendFiles(BEA, [file('a'), file('b')]);
  // Stops inside the 2 s pause after the first break, so the session ends while a retry is due.
  await vi.advanceTimersByTimeAsync(500);
  signInAs(null);
  forgetConversations();
  // The same account again, so comparing accounts would not stop the old run. What stops it is
  // that its messages are no longer among the `uploads`.
  signInAs('ana');
  await vi.advanceTimersByTimeAsync(120_000);
  await sending;
  expect([upload.mock.calls.length, opened, notice()]).toEqual([1, ['a'], undefined]);
});

it('sends a voice note at once or not at all, and leaves no mark of it', async () => {
  // One break is enough here: `sendFileMessage` sends without patience, so there is neither a
  // pause nor a second attempt.
  upload.mockRejectedValueOnce(broken());
  const remove = vi.fn(async () => true);
  setState({ deleteMessageForMe: remove });
  expect(await state().sendFileMessage(BEA, file('voice_1.mp3', { isKept: true }))).toBeNull();
  // The mock removes nothing, so the row is still in `stored` and its id can be compared.
  expect(remove).toHaveBeenCalledExactlyOnceWith([...stored.keys()][0]);
  expect(messagingSocketService.whenConnected).not.toHaveBeenCalled();
  expect(notice()).toBe('Sin conexión');
});

it('fills one bar with the preparation of a file and its upload', async () => {
  const bars: (number | null | undefined)[] = [];
  const look = () => bars.push(shown()[0]?.file_download_progress);
  upload.mockImplementationOnce(async (row, _file, onProgress) => {
    look();
    onProgress?.({ loaded: 1, total: 2, percentage: 50 });
    look();
    return row;
  });
  const open = async (onPrepared: (percent: number) => void) => {
    for (const percent of [50, 120]) {
      onPrepared(percent);
      look();
    }
    return new File(['x'], 'a.mp4', { type: 'video/mp4' });
  };
  await state().sendFiles(BEA, [file('a.mov', { type: 'video/quicktime', open })]);
  // Preparation fills the first half: 50 gives 25, and 120 is cut to 100 and gives 50. The upload
  // starts from there, and its 50 percent gives 50 + 50 * 50 / 100 = 75.
  expect(bars).toEqual([25, 50, 50, 75]);
});

it('shows a text as soon as it is stored, however long its link takes', async () => {
  vi.spyOn(messagesService, 'sendMessage').mockImplementation((_receiver, { onStored }) => {
    onStored?.(sent);
    return new Promise(() => {});
  });
  // Nothing is awaited before the check: `onStored` runs within the call, and the promise behind
  // it never settles.
  void state().sendMessage('bea', 'https://a.org');
  expect(shown()).toEqual([sent]);
});

it('says what could not be stored', async () => {
  const full = new Error('SqliteError: database or disk is full');
  vi.mocked(database.insertMessage).mockRejectedValue(full);
  await state().sendFiles(BEA, [file('a')]);
  // A file whose row can't be stored loses its place among the `uploads` and is not shown, so
  // nothing is left to send.
  expect([places(), state().uploads]).toEqual([[], []]);
  expect(notice()).toBe(i18next.t('errors.diskFull'));
  vi.spyOn(messagesService, 'sendGroupMessage').mockRejectedValue(full);
  expect(await state().sendGroupMessage('g1', 'Hola')).toBeNull();
  expect(state().error).toBe('Error al enviar mensaje');
});
