/*
 * Checks how texts and files go from being stored to being handed to the socket, with the database
 * writes, uploads and the service's answers replaced by spies. Before each test `stored` and
 * `sent` start empty: the first fills through the mocked inserts and updates, the second through
 * the mocked socket. Most checks compare the two, or look for a record that must be absent from
 * `sent`. Tests that need a slow upload, a broken line or a change of account put their own mock
 * over the common one first.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { USER_DATA_KEY } from '../../core/constants';
import { apiClient } from '../../core/net';
import { currentAccountId } from '../../core/session';
import { messagingSocketService } from '../../core/sockets';
import { storage } from '../../core/storage';
import { signInAs } from '../../core/testing';
import { learnServiceClock, serviceNow } from '../../core/times';
import { contactsService } from '../../people';
import { MessagesDatabase } from '../../store';
import { fileService, type PickedFile } from '../files';
import { currentUserHelper } from './currentUser';
import { readIncomingMessage } from './incomingMessage';
import { PREVIEW_IMAGE_WAIT_MS } from './previewPicture';
import {
  newFileMessage,
  retryPendingMessages,
  sendFileMessage,
  sendGroupMessage,
  sendMessage,
  type Target,
} from './sender';

const database = MessagesDatabase.getInstance();
/**
 * The `blob:` address matters: when no local copy is made, it is what `uploadFile` falls back to,
 * and `storableLocalPath` turns it into an empty path.
 */
const PHOTO: PickedFile = { uri: 'blob:1', name: 'a.jpg', size: 3, type: 'image/jpeg' };
const UPLOADED = { file_id: 'f1', file_url: '/files/f1', thumbnail_url: null };
const preview = { url: 'https://a.org', domain: 'a.org', title: 'A', image: 'https://a.org/a.png' };
const { image: _picture, ...withoutPicture } = preview;

/** As the store does, once it is the file's turn. */
async function sendPhoto(target: Target = { receiverId: 'bea' }): Promise<MessageRow | null> {
  // The row has to be inserted first, because `sendFileMessage` only updates it: without the
  // insert, `stored` would hold nothing but the changes.
  const row = newFileMessage(target, PHOTO);
  await database.insertMessage(row);
  return sendFileMessage(row, PHOTO);
}

let stored: Map<string, MessageRow>;
let sent: object[];

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  storage.setObject(USER_DATA_KEY, { id: 'ana', username: 'anita' });
  stored = new Map();
  sent = [];
  vi.spyOn(database, 'insertMessage').mockImplementation(async (row) => {
    stored.set(row.id, row);
  });
  // Puts a new object in the map instead of changing the old one, so the row a caller still holds
  // keeps its earlier values.
  vi.spyOn(database, 'updateMessage').mockImplementation(async (id, changes) => {
    stored.set(id, { ...(stored.get(id) as MessageRow), ...changes });
  });
  vi.spyOn(database, 'deleteMessage').mockImplementation(async (id) => {
    stored.delete(id);
  });
  // With false here, `renewPending` would answer an empty list at once and the retry tests would
  // have nothing to send.
  vi.spyOn(database, 'hasPendingMessages').mockResolvedValue(true);
  vi.spyOn(apiClient, 'get').mockResolvedValue({ success: true, status: 200, data: {} });
  vi.spyOn(contactsService, 'getContacts').mockResolvedValue([]);
  vi.spyOn(messagingSocketService, 'isConnected').mockReturnValue(true);
  // The trip through JSON drops the keys that `toRecord` leaves undefined, and takes a copy at the
  // moment of sending.
  vi.spyOn(messagingSocketService, 'sendMessage').mockImplementation((record) => {
    // As it travels.
    sent.push(JSON.parse(JSON.stringify(record)));
  });
  vi.spyOn(fileService, 'uploadFile').mockResolvedValue({
    success: true,
    ...UPLOADED,
    metadata: { width: 4, filename: 'x' },
  });
  // A failed copy does not stop a file from going out; it only leaves the row without a local
  // path.
  vi.spyOn(fileService, 'saveLocalCopy').mockResolvedValue({ success: false, error: 'full' });
});

afterEach(() => {
  signInAs(null);
  currentUserHelper.reset();
  // Stubbed globals and fake timers each need their own undoing, as `restoreAllMocks` covers
  // neither.
  vi.unstubAllGlobals();
  vi.useRealTimers();
  vi.restoreAllMocks();
  localStorage.clear();
});

const common = { id: expect.any(String), sent_at: expect.any(Number) };

it('says of each message what the service needs, and stores the same', async () => {
  const text = { ...common, type: 'text', text: 'Hola' };
  // The picker's name `a.jpg` wins over the service's `x`, while `width`, which only the service
  // gave, stays. The null thumbnail is left out of the record.
  const file = {
    ...common,
    type: 'image',
    text: '',
    file_id: 'f1',
    file_url: '/files/f1',
    metadata: { width: 4, filename: 'a.jpg', mime_type: 'image/jpeg' },
  };
  // Each send is awaited before the next begins, so `rows`, `sent` and the insertion order of
  // `stored` can be compared by position.
  const rows = [
    await sendMessage('bea', { text: 'Hola', repliedToId: 'm0', metadata: { a: 1 } }),
    await sendGroupMessage('g1', { text: 'Hola' }),
    await sendPhoto(),
    await sendPhoto({ groupId: 'g1' }),
  ] as MessageRow[];
  const direct = { conversation_type: 'direct', receiver_id: 'bea' };
  const group = { conversation_type: 'group', group_id: 'g1' };
  // Only the direct text carries `sender_id`, since it alone goes through `toRecord` directly; the
  // other three pass `withoutSender`. An extra key would fail the comparison.
  expect(sent).toEqual([
    { ...text, ...direct, sender_id: 'ana', replied_to_message_id: 'm0', metadata: { a: 1 } },
    { ...text, ...group },
    { ...file, ...direct },
    { ...file, ...group },
  ]);
  expect([...stored.values()]).toEqual(rows);
  // Handing a record to the socket does not change its status, so all four rows are still pending
  // here.
  const ids = rows.map(({ conversation_id, send_status }) => `${conversation_id} ${send_status}`);
  const pending = ['ana_bea pending', 'g1 pending'];
  expect(ids).toEqual([...pending, ...pending]);
  // An address within the page is no place for a file.
  const nowhere = { file_local_path: '', file_status: 'pending', file_download_progress: 0 };
  for (const row of rows.slice(2)) expect(row).toMatchObject(nowhere);
});

it.each([5, -5, 2 * 24 * 60, -2 * 24 * 60])(
  'puts a message below what was answered, with clocks %d minutes apart',
  async (minutes) => {
    // With 5, the service's time runs 300,000 ms ahead of this computer's; the two-day cases are
    // far beyond any ordinary drift.
    learnServiceClock(Date.now() + minutes * 60_000);
    const answered = serviceNow() - 1000;
    expect(readIncomingMessage({ id: 'm0', sent_at: answered })?.sent_at).toBe(answered);
    const { sent_at: sentAt } = await sendMessage('bea', { text: 'Hola' });
    learnServiceClock(Date.now());
    // Both bounds are needed. With the service 5 minutes ahead, a row stamped by the local clock
    // would lie 299,000 ms before the answered one; with it 5 minutes behind, 301,000 ms after it,
    // which breaks the upper bound.
    expect(sentAt - answered).toBeGreaterThanOrEqual(1000);
    expect(sentAt - answered).toBeLessThan(60_000);
    expect(sent).toMatchObject([{ sent_at: sentAt }]);
  },
);

it('gives a file the time at which it goes out', async () => {
  // Only `Date` is faked, so real timers and promises still run and the time moves just where the
  // upload moves it.
  vi.useFakeTimers({ toFake: ['Date'] });
  const chosenAt = Date.now();
  vi.mocked(fileService.uploadFile).mockImplementation(async () => {
    vi.setSystemTime(chosenAt + 90_000);
    return { success: true, ...UPLOADED };
  });
  // The row is created at `chosenAt`, but `sendFileMessage` reads the time again after the upload,
  // 90 seconds later, and both the row and the record take that second time.
  const row = await sendPhoto();
  expect(row).toMatchObject({ sent_at: chosenAt + 90_000 });
  expect(sent).toMatchObject([{ sent_at: chosenAt + 90_000 }]);
});

it('sends nothing for nobody, and no file that was refused or deleted meanwhile', async () => {
  vi.mocked(fileService.uploadFile).mockResolvedValueOnce({ success: false, error: 'Hoy no' });
  await expect(sendPhoto()).rejects.toThrow('Hoy no');
  // The upload succeeds here and the row is updated; the check for deletion comes after that and
  // ends the sending with null.
  vi.spyOn(database, 'isGone').mockResolvedValueOnce(true);
  expect(await sendPhoto()).toBeNull();
  expect(sent).toEqual([]);
  // Both photos above left their rows behind. Emptying the map lets the final size of 0 show that
  // a text without a signed-in user fails before it is inserted.
  stored.clear();
  currentUserHelper.reset();
  localStorage.clear();
  await expect(sendMessage('bea', { text: 'Hola' })).rejects.toThrow(
    'User ID not found. User must be logged in.',
  );
  expect([stored.size, sent]).toEqual([0, []]);
});

describe('once another person is signed in', () => {
  const picture = { success: true, base64: btoa('picture') };
  // Builds a mock that changes the account during the call and then answers normally, so the
  // sender finds out only at its next account check.
  const become = <Value>(answer: Value) => {
    return async () => {
      signInAs('ben');
      return answer;
    };
  };
  const upload = { success: true, ...UPLOADED } as const;
  // The cases change the account at different awaits: the insert, the fetching of the picture, the
  // upload and the local copy. Each `prepare` replaces just the mock at which the change happens.
  it.each<[string, () => Promise<MessageRow | null>, () => void]>([
    [
      'a text that was being stored',
      () => sendMessage('bea', { text: 'Hola' }),
      () => vi.mocked(database.insertMessage).mockImplementation(become(undefined)),
    ],
    [
      'a text whose link has a picture',
      () => sendGroupMessage('g1', { text: preview.url, linkPreview: preview }),
      () => vi.stubGlobal('desktopApi', { descargarImagenDeVistaPrevia: become(picture) }),
    ],
    [
      'a file that was being uploaded',
      () => sendPhoto(),
      () => vi.mocked(fileService.uploadFile).mockImplementation(become(upload)),
    ],
    [
      'a file that was being copied',
      () => sendPhoto(),
      () =>
        vi
          .mocked(fileService.saveLocalCopy)
          .mockImplementation(become({ success: true, localPath: '/a' })),
    ],
    [
      'a file for a group',
      () => sendPhoto({ groupId: 'g1' }),
      () => vi.mocked(fileService.uploadFile).mockImplementation(become(upload)),
    ],
  ])('nothing more is said of %s', async (_name, send, prepare) => {
    signInAs('ana');
    // Has to run before the insert mock is read below, because the first case installs its own
    // insert, which the counting one then wraps.
    prepare();
    const writes = { insert: 0, change: 0 };
    const isLate = () => currentAccountId() !== 'ana';
    const { insertMessage, updateMessage } = database;
    const insert = vi.mocked(insertMessage).getMockImplementation();
    vi.mocked(insertMessage).mockImplementation(async (row) => {
      // Looks at the account before calling the wrapped insert: in the first case that insert
      // makes the change itself and must not count as late.
      if (isLate()) writes.insert += 1;
      await insert?.(row);
    });
    vi.mocked(updateMessage).mockImplementation(async () => {
      if (isLate()) writes.change += 1;
    });
    await expect(send()).rejects.toThrow('ACCOUNT_CHANGED');
    // The photo rows are inserted while ana is still signed in, so they do not count; only writes
    // after the change would.
    expect([sent, writes]).toEqual([[], { insert: 0, change: 0 }]);
  });
});

it('leaves to the next connection what is written without one', async () => {
  vi.mocked(messagingSocketService.isConnected).mockReturnValue(false);
  await sendMessage('bea', { text: 'Hola' });
  await sendGroupMessage('g1', { text: 'Hola' });
  await sendPhoto();
  await sendPhoto({ groupId: 'g1' });
  expect(sent).toEqual([]);
  expect([...stored.values()].map(({ send_status }) => send_status)).toEqual(
    Array(4).fill('pending'),
  );
});

it('sends pending messages again, under their new times', async () => {
  const row = (id: string, fields: Partial<MessageRow> = {}) =>
    ({ id, receiver_id: 'bea', sender_id: 'ana', text: id, sent_at: 1, ...fields }) as MessageRow;
  // The broken metadata must not keep the text back: it is simply left out. The photo has both a
  // receiver and a group, and the group decides where it goes.
  const pending = [
    row('text', { link_preview: JSON.stringify(preview), metadata: '{broken' }),
    row('photo', { message_type: 'image', group_id: 'g1', file_id: 'f1' }),
  ];
  vi.spyOn(database, 'renewPendingMessages').mockResolvedValue(pending);
  // The line broke once more while the first one was on its way.
  vi.spyOn(database, 'getMessageById').mockImplementation(async (id) => row(id, { sent_at: 2 }));
  // A failed expectation inside this callback would be caught and logged by the retry, but then
  // nothing would be sent and the comparison below would fail.
  await retryPendingMessages((renewed) => expect([renewed, sent]).toEqual([pending, []]));
  const from = { sender_id: 'ana', sent_at: 2 };
  const direct = { type: 'text', conversation_type: 'direct', receiver_id: 'bea' };
  const group = { type: 'image', conversation_type: 'group', group_id: 'g1', file_id: 'f1' };
  expect(sent).toEqual([
    { ...from, ...direct, id: 'text', text: 'text', link_preview: withoutPicture },
    { ...from, ...group, id: 'photo', text: 'photo' },
  ]);
});

it('leaves what a broken connection had still to send to the next one, in its order', async () => {
  const pending = ['one', 'two', 'three'].map((id) => ({ id, text: id }) as MessageRow);
  vi.spyOn(database, 'renewPendingMessages').mockResolvedValue(pending);
  let next: Promise<void> | undefined;
  vi.spyOn(database, 'getMessageById').mockImplementation(async (id) => {
    // The second retry replaces `renewal` at once, so the first drops `two` and stops before
    // `three`. The second then sends all three, which gives one, one, two, three. `??=` keeps the
    // second run from starting a third.
    if (id === 'two') next ??= retryPendingMessages(() => {});
    return null;
  });
  await retryPendingMessages(() => {});
  await next;
  const ids = sent.map((record) => (record as MessageRow).id);
  expect(ids).toEqual(['one', 'one', 'two', 'three']);
});

it('asks the service for its time before anything that waited gets a new one', async () => {
  vi.mocked(apiClient.get).mockImplementation(async () => {
    learnServiceClock(Date.now() + 24 * 3_600_000);
    return { success: true, status: 200, data: {} };
  });
  let renewedAt = 0;
  vi.spyOn(database, 'renewPendingMessages').mockImplementation(async () => {
    renewedAt = serviceNow();
    return [];
  });
  await retryPendingMessages(() => {});
  // Sets the clock back before comparing: the renewal must have seen a time about 24 hours ahead,
  // and 23 leaves room for the run itself.
  learnServiceClock(Date.now());
  expect(renewedAt).toBeGreaterThan(Date.now() + 23 * 3_600_000);

  // What is written meanwhile goes after it.
  const waiting = { id: 'one', text: 'one' } as MessageRow;
  vi.spyOn(database, 'renewPendingMessages').mockImplementation(async () => {
    expect(sent).toEqual([]);
    return [waiting];
  });
  // Started without waiting, so `renewal` is already the new promise when `sendMessage` looks at
  // it, and the text waits for it.
  const retry = retryPendingMessages(() => {});
  await Promise.all([sendMessage('bea', { text: 'two' }), retry]);
  expect(sent).toHaveLength(2);

  // Nobody is asked when nothing waits.
  vi.mocked(database.hasPendingMessages).mockResolvedValue(false);
  vi.mocked(apiClient.get).mockClear();
  await retryPendingMessages(() => {});
  expect(apiClient.get).not.toHaveBeenCalled();
});

describe('the picture of a link', () => {
  const message = { text: preview.url, linkPreview: preview };
  const picture = { success: true, base64: btoa('picture'), mimeType: 'image/png' };

  it('travels as a copy that the service keeps', async () => {
    vi.stubGlobal('desktopApi', { descargarImagenDeVistaPrevia: async () => picture });
    await sendGroupMessage('g1', message);
    expect(sent).toMatchObject([{ link_preview: { ...withoutPicture, thumbnail_file_id: 'f1' } }]);
    const [file, ...target] = vi.mocked(fileService.uploadFile).mock.calls[0] ?? [];
    expect(await file?.file?.text()).toBe('picture');
    // A group's row has the group's id as its receiver too, hence `g1` twice; the undefined
    // between them is the progress callback.
    expect(target).toEqual(['image', 'g1', undefined, 'g1']);
  });

  it('holds a message up no longer than it may', async () => {
    vi.useFakeTimers();
    vi.stubGlobal('desktopApi', { descargarImagenDeVistaPrevia: () => new Promise(() => {}) });
    // Not awaited yet, since the picture never arrives and only the fake clock can end the wait.
    const sending = sendMessage('bea', message);
    await vi.advanceTimersByTimeAsync(PREVIEW_IMAGE_WAIT_MS - 1);
    expect(sent).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    await sending;
    expect(sent).toMatchObject([{ link_preview: withoutPicture }]);
    // `toMatchObject` ignores additional keys, so the absence of the id needs a check of its own.
    expect(sent[0]).not.toHaveProperty('link_preview.thumbnail_file_id');
  });

  it('is not waited for in vain: a message that is deleted meanwhile stays here', async () => {
    vi.spyOn(database, 'getMessageById').mockImplementation(async (id) => stored.get(id) ?? null);
    // The mocked update writes to the map before it returns, so the deletion is already there when
    // the sender reads the row again before handing it over.
    const onStored = ({ id }: MessageRow) => void database.updateMessage(id, { deleted_at: 1 });
    await sendMessage('bea', { ...message, onStored });
    expect(sent).toEqual([]);
  });
});
