// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../bridge';
import { messageRow } from '../../main/store/testing';
import { changeAppLanguage, i18nReady } from '../../renderer/core/language';
import { MessagesDatabase, openAccountDatabase } from '../../renderer/store';
import { openStore, type TestStore } from './openStore';

const messages = MessagesDatabase.getInstance();
let store: TestStore;

beforeEach(async () => {
  // The language has to be loaded before it can be changed. Spanish is fixed here because a test
  // below compares the text shown for an unknown person.
  await i18nReady;
  await changeAppLanguage('es');
  store = openStore();
  await store.signIn('ana');
});

afterEach(() => {
  store.close();
});

/** Bea writes to Ana, unless told otherwise. */
const receive = (id: string, fields: Partial<MessageRow> = {}) =>
  messages.insertMessage(
    messageRow(id, { is_local: 0, read: 0, delivered: 1, sender_username: 'bea', ...fields }),
  );
/**
 * Built on receive, so read 0 and delivered 1 still apply unless overridden. The fields come last
 * and win over the direction set here.
 */
const send = (id: string, fields: Partial<MessageRow> = {}) =>
  receive(id, {
    sender_id: 'ana',
    receiver_id: 'bea',
    is_local: 1,
    sender_username: null,
    ...fields,
  });
/**
 * The optional numbers are passed on as they are: how many messages, then how many of the newest
 * to skip.
 */
const shown = async (...page: number[]) =>
  (await messages.getMessages('ana_bea', ...page)).map(({ id }) => id);

describe('a new message', () => {
  it('brings its conversation up to date, once', async () => {
    // The spaces are there to show that the preview is trimmed.
    await receive('m1', { text: ' Hola ', sent_at: 20 });
    expect(await messages.getConversation('ana_bea')).toMatchObject({
      user_id: 'bea',
      username: 'bea',
      last_message: 'Hola',
      last_message_time: 20,
      unread_count: 1,
      is_group: false,
    });
    await receive('m2', { text: '', message_type: 'image', sent_at: 10 });
    // The same id again, now with default fields. It is neither counted a second time nor allowed
    // to change the preview.
    await receive('m2');
    // Stored at the same time on purpose. m3 arrives already read and m4 comes twice, so only one
    // more is unread. With m1 and m2 that makes 3, and m5 is Ana's own.
    await Promise.all([receive('m3', { read: 1 }), receive('m4'), receive('m4')]);
    await send('m5', { text: 'Adiós', sent_at: 30 });
    expect(await messages.getConversation('ana_bea')).toMatchObject({
      last_message: 'Adiós',
      unread_count: 3,
    });
    expect(await messages.countUnreadMessages('ana_bea')).toBe(3);
  });

  it('counts as unread also when it comes together with others that begin the conversation', async () => {
    // None of the three finds the conversation in place beforehand. Whichever creates it, the
    // other two must still be counted, or the result would be below 3.
    await Promise.all(['m1', 'm2', 'm3'].map((id) => receive(id)));
    expect(await messages.getConversation('ana_bea')).toMatchObject({ unread_count: 3 });
  });

  it('names a person by the text for unknown ones until they write', async () => {
    // Ana writes first, and her message carries no name for Bea, so the conversation gets the
    // placeholder in the language of the app.
    await send('m1');
    expect(await messages.getConversation('ana_bea')).toMatchObject({
      user_id: 'bea',
      username: 'Usuario desconocido',
      unread_count: 0,
    });
    await receive('m2');
    // Another message without a name must not bring the placeholder back over the name learned
    // from m2.
    await send('m3');
    expect(await messages.getConversation('ana_bea')).toMatchObject({ username: 'bea' });
  });

  it('is nothing to read any more when it is taken back, or deleted here', async () => {
    for (const id of ['m1', 'm2', 'm3']) await receive(id, { file_local_path: '/media/photo.jpg' });
    // Two ways for an unread message to stop counting: m1 is taken back and m2 is deleted here,
    // which brings the 3 unread down to 1.
    await messages.marcarBorradoAunqueNoEste('m1');
    // Nor does it keep its file.
    expect(await messages.getMessageById('m1')).toMatchObject({ file_local_path: null });
    await messages.markMessageAsDeleted('m2');
    expect(await messages.getConversation('ana_bea')).toMatchObject({ unread_count: 1 });
  });

  it.each([
    { conversation_type: 'group', conversation_id: 'g1' },
    { group_id: 'g1', conversation_id: 'g1' },
    { conversation_id: 'meeting_1' },
  ] as const)('leaves the conversations alone when it is %o', async (fields) => {
    // The three cases reach the same result by different marks: the type, a group_id alone, or an
    // id that begins with meeting_. The message itself is stored, but no direct conversation may
    // be created or updated for it.
    await receive('m1', fields);
    expect(await messages.getMessagesCount(fields.conversation_id)).toBe(1);
    expect(await messages.getConversations()).toEqual([]);
  });

  it('stores what belongs to a new row, and nothing for an empty value', async () => {
    // These describe things that happen to a message after it was first stored, so an insert
    // ignores them; they are set through updates.
    const later = { forwarded: 1, edited_at: 5, deleted_at: 5, read_by: '[]' } as const;
    await receive('m1', { ...later, file_download_progress: 0, metadata: '', file_id: 'f1' });
    expect(await messages.getMessage('m1')).toMatchObject({
      forwarded: null,
      edited_at: null,
      deleted_at: null,
      read_by: null,
      file_download_progress: null,
      metadata: null,
      file_id: 'f1',
      message_type: 'text',
      conversation_type: 'direct',
    });
  });

  it('stays away when it was deleted before it came', async () => {
    // No such row exists yet, so the deletion has to be remembered by id. When the message arrives
    // late, it neither shows up nor creates a conversation.
    await messages.marcarBorradoAunqueNoEste('m1');
    await receive('m1');
    expect(await messages.getConversation('ana_bea')).toBeNull();
    expect(await shown()).toEqual([]);

    await receive('m2', { text: 'Hola' });
    await messages.marcarBorradoAunqueNoEste('m2');
    const deleted = await messages.getMessageById('m2');
    expect(deleted).toMatchObject({ text: 'Hola', deleted_at: expect.any(Number) });
    // With the clock at 1, a second deletion that stamped the row again would leave deleted_at at
    // 1. Equality with the earlier row proves that the first time stands.
    vi.spyOn(Date, 'now').mockReturnValue(1);
    await messages.marcarBorradoAunqueNoEste('m2');
    expect(await messages.getMessageById('m2')).toEqual(deleted);
    expect(await messages.countUnreadMessages('ana_bea')).toBe(0);
  });
});

it('brings no conversation back that was deleted while it was being stored', async () => {
  // Deletes the conversation at the moment the insert has been answered but receive has not
  // finished. Whatever the renderer does after storing must not recreate the conversation.
  store.afterAnswer = async (channel) => {
    if (channel === 'db-insert-message') store.database.deleteConversation('ana_bea');
  };
  await receive('m1');
  expect(await messages.getConversations()).toEqual([]);
});

it('reads a conversation page by page, each from old to new', async () => {
  for (const [id, sent_at] of Object.entries({ a: 1, b: 2, c: 3, d: 4 })) {
    await receive(id, { sent_at });
  }
  // Deleted messages do not take up a place in a page. Of a, b and d, the newest two are b and d,
  // skipping two leaves a, and skipping four leaves nothing.
  await messages.markMessageAsDeleted('c');
  expect(await shown()).toEqual(['a', 'b', 'd']);
  expect(await shown(2)).toEqual(['b', 'd']);
  expect(await shown(2, 2)).toEqual(['a']);
  expect(await shown(2, 4)).toEqual([]);
});

it('changes what is told of a message', async () => {
  await receive('m1');
  await messages.updateMessageRead('m1');
  // Given as an array and stored as JSON text, which is what the row below shows.
  await messages.updateMessageReadBy('m1', ['bea', 'leo']);
  await messages.updateFileLocalPath('m1', '/media/photo.jpg');
  await messages.updateFileDownloadProgress('m1', 100);
  // Unlike an insert, an update does accept forwarded.
  await messages.updateMessage('m1', { forwarded: 1 });
  expect(await messages.getMessage('m1')).toMatchObject({
    read: 1,
    read_by: '["bea","leo"]',
    file_local_path: '/media/photo.jpg',
    file_status: 'downloaded',
    file_download_progress: 100,
    forwarded: 1,
  });
  // The cast gets an unknown column past the type check. It is refused at run time by name, before
  // it could become part of a statement.
  await expect(messages.updateMessage('m1', { foo: 1 } as object)).rejects.toThrow(
    'Columnas no válidas para messages: foo',
  );
});

it('gives what waits the times of the moment in which it goes, in its order', async () => {
  const before = Date.now();
  const waiting = { send_status: 'pending' } as const;
  await send('yesterday', { ...waiting, sent_at: before - 86_400_000 });
  // Of the same moment, and by a clock that went ahead.
  await send('first', { ...waiting, sent_at: before - 5 });
  // An image can go only once its file has an id, so this one is ready while 'uploading', which
  // has none, is left out. It shares its time with 'first', and the order in which they were
  // stored decides between them.
  await send('second', { ...waiting, sent_at: before - 5, message_type: 'image', file_id: 'f1' });
  // A minute in the future. It stays last in order, but its time has to come back to the present.
  await send('ahead', { ...waiting, sent_at: before + 60_000 });
  await send('uploading', { ...waiting, sent_at: 1, message_type: 'image' });
  await send('done', { send_status: 'sent', sent_at: 1 });
  await send('deleted', { ...waiting, sent_at: before });
  await messages.markMessageAsDeleted('deleted');

  expect(await messages.hasPendingMessages()).toBe(true);
  const renewed = await messages.renewPendingMessages();
  expect(renewed.map(({ id }) => id)).toEqual(['yesterday', 'first', 'second', 'ahead']);
  const times = renewed.map(({ sent_at }) => sent_at);
  // With an empty result this becomes 0, which fails the next check instead of comparing
  // undefined.
  const last = times.at(-1) ?? 0;
  expect(last).toBeGreaterThanOrEqual(before);
  expect(last).toBeLessThanOrEqual(Date.now());
  // The times count up one millisecond at a time and end at the present, so the order survives and
  // no two are equal. For 'first', the second of four, that is last - 2, and the database must
  // hold the same value as the returned row.
  expect(times).toEqual([last - 3, last - 2, last - 1, last]);
  expect(await messages.getMessage('first')).toMatchObject({ sent_at: last - 2 });
  for (const id of ['uploading', 'done']) {
    expect(await messages.getMessage(id)).toMatchObject({ sent_at: 1 });
  }
});

it('gives up messages that the service never confirmed', async () => {
  const now = Date.now();
  await send('new', { send_status: 'pending', sent_at: now });
  await send('old', { send_status: 'pending', sent_at: now - 6 * 60_000 });
  await send('done', { send_status: 'sent', sent_at: 1 });
  // It waited for the connection, and went out with its beginning.
  expect(await messages.markOldPendingAsFailed([], 4 * 60_000)).toEqual([]);
  const old = { id: 'old', send_status: 'failed', sent_at: now - 6 * 60_000 };
  // Returns the rows it changed. The second call finds nothing, because 'old' is no longer
  // pending. Its sent_at stays as it was.
  expect(await messages.markOldPendingAsFailed()).toEqual([old]);
  expect(await messages.markOldPendingAsFailed()).toEqual([]);
  expect(await messages.getMessage('new')).toMatchObject({ send_status: 'pending' });
  expect(await messages.getMessage('old')).toMatchObject(old);
});

it('gives up a message whose file went with the page that was uploading it, below all that went', async () => {
  const now = Date.now();
  // Only a second old, so age cannot be the reason for giving up any message that keeps this time.
  const started = { send_status: 'pending', sent_at: now - 1000, message_type: 'image' } as const;
  // A blob address dies with the page that made it, so without a file_id there is nothing left to
  // upload from.
  await send('lost', { ...started, file_local_path: 'blob:1' });
  await send('uploaded', { ...started, file_id: 'f1', file_local_path: '/media/f1' });
  // Very old by its time, yet spared, because its id is among those passed as still being
  // uploaded.
  await send('uploading', { ...started, sent_at: 1 });
  const [lost, ...others] = await messages.markOldPendingAsFailed(['uploading']);
  expect([lost?.id, others]).toEqual(['lost', []]);
  // The failed message gets the present as its new time, which puts it below the ones sent before
  // it. The dead blob address is cleared from the row as well.
  expect(lost?.sent_at).toBeGreaterThanOrEqual(now);
  expect(await messages.getMessage('lost')).toMatchObject({ ...lost, file_local_path: null });
});

it('keeps a translation only of what a message says', async () => {
  await send('m1', { text: 'Good morning', is_local: 0 });
  const message = { id: 'm1', text: 'Good morning' };
  const translation = { text: 'Buenos días', language: 'es' };
  // An edit time ahead of the clock. The translation is stamped with it and not with the earlier
  // present, so it never looks older than the text it belongs to.
  const editedAt = Date.now() + 60_000;
  await messages.updateMessage('m1', { edited_at: editedAt });
  const stored = {
    translated_text: 'Buenos días',
    translated_to: 'es',
    translation_timestamp: editedAt,
  };
  expect(await messages.storeTranslation(message, translation)).toEqual(stored);
  // The text changes while a translation of the old one is still on its way. Its source no longer
  // matches the row, so it is turned down with null and nothing is written.
  await messages.updateMessage('m1', { text: 'Good evening', translated_text: null });
  expect(await messages.storeTranslation(message, translation)).toBeNull();
  expect(await messages.getMessage('m1')).toMatchObject({ translated_text: null });
});

describe('a conversation', () => {
  it('is told from all others by an index, whatever is asked of its messages', async () => {
    const { database } = store;
    // The spies still call through, so the real statements run and are recorded with their values.
    const asked = [vi.spyOn(database, 'run'), vi.spyOn(database, 'all')];
    await messages.countUnreadMessages('ana_bea');
    await messages.getMessagesCount('ana_bea');
    await messages.getNewestReceived('ana_bea');
    await messages.markConversationAsRead('ana_bea');
    await messages.clearConversation('ana_bea');
    // Collected before the plans are asked for, because those queries go through the same spied
    // all and would be recorded too.
    const statements = asked.flatMap(({ mock }) => [...mock.calls]);
    const plans = statements.flatMap(([sql, values]) =>
      database.all(`EXPLAIN QUERY PLAN ${sql}`, values).map(({ detail }) => String(detail)),
    );
    const ofMessages = plans.filter((step) => step.includes(' messages '));
    // Guards the loop below, which would pass without checking anything if the filter stopped
    // matching. A new or dropped statement changes this number.
    expect(ofMessages).toHaveLength(8);
    // SQLite names the columns it searches by in parentheses. A step that scans the whole table
    // has no such equality and fails here.
    for (const step of ofMessages) expect(step).toMatch(/\((conversation_id|rowid)=\?/);
  });

  it('is read in steps when it is long, and others ask in between', async () => {
    const { database } = store;
    await receive('m1');
    // Adds 1500 messages in one statement, past insertMessage; the LIMIT is what ends the
    // recursion. Together with m1 the conversation holds 1501.
    database.run(
      `WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers LIMIT 1500)
      INSERT INTO messages (id, conversation_id, sender_id, receiver_id, text, sent_at)
      SELECT 'more ' || n, 'ana_bea', 'bea', 'ana', '', n FROM numbers`,
      [],
    );
    // Set up after the bulk insert, whose own 1500 changes would break the limit checked below.
    const run = vi.spyOn(database, 'run');
    await messages.markConversationAsRead('ana_bea');
    expect(await messages.countUnreadMessages('ana_bea')).toBe(0);
    // No single statement may touch 1000 rows or more, so a long conversation is marked in
    // several, with room for other questions between them.
    for (const { value } of run.mock.results) expect(value.changes).toBeLessThan(1000);
  });

  it('is read, emptied and deleted', async () => {
    await receive('m1', { sent_at: 10, file_local_path: '/media/photo.jpg' });
    await receive('m2', { sent_at: 20 });
    // Has the same time as m2, so getNewestReceived must pass over Ana's own messages and not just
    // take the latest.
    await send('own', { sent_at: 20 });
    expect(await messages.getNewestReceived('ana_bea')).toMatchObject({ id: 'm2' });
    await messages.markConversationAsRead('ana_bea');
    expect(await messages.countUnreadMessages('ana_bea')).toBe(0);
    expect(await messages.getConversation('ana_bea')).toMatchObject({ unread_count: 0 });

    // Emptying keeps the conversation, with its preview and time set to null, and keeps the
    // message rows without their file paths. Deleting, further down, removes the conversation from
    // the list.
    await messages.clearConversation('ana_bea');
    expect(await shown()).toEqual([]);
    expect(await messages.getMessageById('m1')).toMatchObject({ file_local_path: null });
    expect(await messages.getConversations()).toMatchObject([
      { id: 'ana_bea', last_message: null, last_message_time: null, unread_count: 0 },
    ]);

    await messages.deleteConversation('ana_bea');
    // Delivered again after the deletion, m2 must not revive the conversation. m3, with a new id
    // and a later time, does, and the unread count starts over at 1.
    await receive('m2', { sent_at: 20 });
    expect(await messages.getConversations()).toEqual([]);
    await receive('m3', { sent_at: 21 });
    expect(await messages.getConversations()).toMatchObject([{ id: 'ana_bea', unread_count: 1 }]);
  });

  it('follows the profile of the other person, as far as it is told', async () => {
    await messages.upsertConversation({
      id: 'ana_bea',
      user_id: 'bea',
      username: 'bea',
      is_group: false,
      avatar: 'old.jpg',
      preferred_language: 'fr',
    });
    const profile = () => messages.getConversation('ana_bea');
    // Names no avatar or language, so both keep their stored values.
    await messages.updateConversationUserInfo('ana_bea', { username: 'b', displayName: 'Bea' });
    expect(await profile()).toMatchObject({
      username: 'b',
      display_name: 'Bea',
      avatar_url: 'old.jpg',
      preferred_language: 'fr',
    });
    // The empty language means that nothing is known, so 'fr' stays.
    await messages.updateUserProfile('bea', 'beatriz', 'Beatriz', 'new.jpg', '');
    expect(await profile()).toMatchObject({
      username: 'beatriz',
      display_name: 'Beatriz',
      avatar_url: 'new.jpg',
      preferred_language: 'fr',
    });
    // Here null is an answer of its own and clears the avatar, while the language left out changes
    // nothing.
    await messages.updateUserProfile('bea', 'beatriz', 'Beatriz', null);
    expect(await profile()).toMatchObject({ avatar_url: null, preferred_language: 'fr' });
  });

  it('is found by its name and by what was written, to the letter', async () => {
    await receive('m1', { text: 'Baja un 50% hoy' });
    // Chosen to trip a search that takes its text as a pattern: there, 50% would also match 500.
    // In the same way, _ would match any character, and the escaped backslash is a single one in
    // the text.
    await receive('m2', { conversation_id: 'ana_leo', sender_id: 'leo', text: 'Son 500 \\ mes' });
    await messages.updateConversationUsername('ana_leo', 'leo_b');
    const find = async (text: string) =>
      (await messages.searchConversations(text)).map(({ id }) => id);
    expect(await find('50%')).toEqual(['ana_bea']);
    expect(await find('_')).toEqual(['ana_leo']);
    expect(await find('\\')).toEqual(['ana_leo']);
    // Literal matching still ignores upper and lower case.
    expect(await find('BAJA')).toEqual(['ana_bea']);
  });

  it('gets its stored preview set right when the account starts', async () => {
    await receive('m1', { text: 'Primero', sent_at: 1 });
    await receive('m2', { text: 'Segundo', sent_at: 2 });
    await receive('m3', { text: 'Tercero', sent_at: 3 });
    await messages.markMessageAsDeleted('m3');
    // Works the preview out anew from the messages that are left. The text goes back to 'Segundo',
    // but the time stays at 3, that of the deleted m3, and two remain unread.
    await messages.init();
    expect(await messages.getConversation('ana_bea')).toMatchObject({
      last_message: 'Segundo',
      last_message_time: 3,
      unread_count: 2,
    });
  });
});

describe('without a database that can be written', () => {
  // Long enough to need new space in the database, so that a full disk is really noticed.
  const text = 'x'.repeat(9000);
  // Held as functions, so each change starts only when a test calls it, after the database has
  // been put into its failing state.
  const changes: [string, () => Promise<unknown>][] = [
    ['insert', () => receive('m2', { text })],
    ['update', () => messages.updateMessage('m1', { text })],
    ['clear', () => messages.clearConversation('ana_bea')],
  ];

  it('tells that nothing was changed on a full disk', async () => {
    await receive('m1');
    // Gives the clearing many rows to change.
    for (let number = 0; number < 200; number++) await receive(`more ${number}`);
    store.fillDisk();
    // Taken once the disk is full. Equal rows afterwards show that no change was left half done,
    // not even the one that touches many messages.
    const before = store.rows();
    for (const [name, change] of changes) {
      // The second argument of expect labels the check, so a failure tells which change it was.
      await expect(change(), name).rejects.toThrow('database or disk is full');
    }
    expect(store.rows()).toEqual(before);
  });

  it('tells that nothing was changed in a closed one, and reads nothing', async () => {
    await receive('m1');
    store.database.close();
    // Listing the conversations is among those that reject, unlike the other reads below. An empty
    // list would look the same as having no conversations.
    for (const [name, change] of [
      ...changes,
      ['remove', () => messages.deleteMessage('m1')],
      ['delete', () => messages.deleteConversation('ana_bea')],
      ['list', () => messages.getConversations()],
    ] as const) {
      await expect(change(), name).rejects.toThrow('Database not initialized');
    }
    // These answer null, 0 or an empty list in place of an error, including the two that would
    // otherwise update pending messages.
    expect(await messages.getMessage('m1')).toBeNull();
    expect(await messages.getConversation('ana_bea')).toBeNull();
    expect(await messages.countUnreadMessages('ana_bea')).toBe(0);
    expect(await messages.searchConversations('a')).toEqual([]);
    expect(await messages.renewPendingMessages()).toEqual([]);
    expect(await messages.markOldPendingAsFailed()).toEqual([]);
  });

  it('goes on in a plain browser, where there is none', async () => {
    vi.stubGlobal('desktopApi', undefined);
    expect(await openAccountDatabase('ana')).toBe('sin-puente');
    // Resolves without doing anything, whereas storing a message rejects, so a message that was
    // not kept cannot pass for a stored one.
    await messages.updateFileLocalPath('m1', '/media/photo.jpg');
    await expect(receive('m1')).rejects.toThrow();
    expect(await messages.getMessagesCount('ana_bea')).toBe(0);
  });
});
