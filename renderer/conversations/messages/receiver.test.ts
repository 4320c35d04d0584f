/*
 * Drives receipt, translation and correction of messages through `messagesService`, with a Map in
 * the place of the message table and spies on the socket, the contacts, the language detection and
 * the translator. Before each test ana is signed in, reads Spanish and wants translations, and the
 * detector answers English with 0.9. Receiving stores the row first; `translateReceived` then
 * takes that row and writes to the Map through `storeTranslation`. Several tests change the text
 * or the account between these steps, to see that late results are dropped.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { USER_DATA_KEY } from '../../core/constants';
import { messagingSocketService } from '../../core/sockets';
import { setAutoTranslate, storage } from '../../core/storage';
import { signInAs } from '../../core/testing';
import { ContactsStore, contactsService } from '../../people';
import { GroupsDB, MessagesDatabase } from '../../store';
import {
  languageDetection,
  setPreferredLanguageGetter,
  type Translation,
  translationService,
} from '../languages';
import { currentUserHelper } from './currentUser';
import { type IncomingChatMessage, readIncomingMessage } from './incomingMessage';
import { linkPreviewService } from './linkPreviewService';
import { messagesService } from './messagesService';

const database = MessagesDatabase.getInstance();
const message = readIncomingMessage({
  id: 'm1',
  sender_id: 'bea',
  receiver_id: 'ana',
  text: 'Good morning',
  sent_at: 1000,
}) as IncomingChatMessage;

/**
 * Rows by message id. The spies read this variable when they are called, so a new Map before each
 * test is enough to empty the table for all of them.
 */
let stored: Map<string, MessageRow>;

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  signInAs('ana');
  storage.setObject(USER_DATA_KEY, { id: 'ana', username: 'ana' });
  setPreferredLanguageGetter(() => 'es');
  setAutoTranslate(true);
  stored = new Map();
  vi.spyOn(database, 'getMessageById').mockImplementation(async (id) => stored.get(id) ?? null);
  // Goes through the spied `getMessageById`, so that both ways to look up a message see the same
  // rows.
  vi.spyOn(database, 'getMessage').mockImplementation((id) => database.getMessageById(id));
  vi.spyOn(database, 'insertUnknownMessage').mockImplementation(async (row) => {
    stored.set(row.id, row);
    return true;
  });
  // Puts a new object in the place of the old row. A test can thus tell with `toBe` that a row was
  // not written at all, even with equal values.
  vi.spyOn(database, 'updateMessage').mockImplementation(async (id, changes) => {
    const row = stored.get(id);
    if (row) stored.set(id, { ...row, ...changes });
  });
  // Keeps the rule that the tests of late answers need: a translation is stored only while the row
  // still has the text that was translated, and null says that nothing changed.
  vi.spyOn(database, 'storeTranslation').mockImplementation(async ({ id, text }, found) => {
    const row = stored.get(id);
    if (row?.text !== text) return null;
    const news = { translated_text: found.text, translated_to: found.language };
    stored.set(id, { ...row, ...news });
    return news;
  });
  vi.spyOn(contactsService, 'getContacts').mockResolvedValue([]);
  vi.spyOn(messagingSocketService, 'sendMessageDelivered').mockReturnValue();
  vi.spyOn(translationService, 'translate').mockResolvedValue({ ok: true, text: 'Buenos días' });
  detect(0.9);
});

afterEach(() => {
  currentUserHelper.reset();
  ContactsStore.setState({ contacts: [] });
  vi.restoreAllMocks();
  localStorage.clear();
});

/**
 * Sets what the detector answers from now on; a later call in a test replaces the 0.9 of the
 * setup.
 */
function detect(confidence: number, language = 'en'): void {
  vi.spyOn(languageDetection, 'detectLanguageWithDisambiguation').mockResolvedValue({
    language,
    confidence,
  });
}

// The least confidence is 0.3 when the writer's language is known and 0.6 otherwise. Bea is a
// contact with a language here, so 0.3 is just enough and 0.29 leaves both columns unset, also
// when the translation tries the detection again.
it.each([
  ['a clear language', 0.3, 'en', true, ['en', 'Buenos días']],
  ['a doubtful language', 0.29, 'en', true, []],
  ['the reader’s own language', 0.9, 'es', true, ['es']],
  ['a foreign language, left as it is', 0.9, 'en', false, ['en']],
])('stores a text in %s', async (_name, confidence, language, translates, expected) => {
  detect(confidence, language);
  const bea = { id: 'bea', odooId: 'bea', username: 'bea', isOnline: false };
  ContactsStore.setState({ contacts: [{ ...bea, preferredLanguage: 'en' }] });
  setAutoTranslate(translates);
  const row = await messagesService.receiveMessage(message);
  expect(row).toEqual(stored.get('m1'));
  await messagesService.translateReceived(row as MessageRow);
  const { detected_language, translated_text } = stored.get('m1') ?? {};
  expect([detected_language, translated_text]).toEqual([expected[0], expected[1]]);
});

// A stored card gives way only if it equals the bare card of its own text and both texts are the
// same. So A replaces the bare card for a.org; the text with b.org keeps its card without a title;
// and a card that has the title B stays.
it.each([
  ['takes the place of one that only names the link', 'Mira https://a.org', {}, 'A'],
  ['is not that of the corrected text', 'Mira https://b.org', {}, undefined],
  ['changes none that is there', 'Mira https://a.org', { title: 'B' }, 'B'],
])('a card that comes after its text %s', async (_name, text, fields, title) => {
  const card = { ...linkPreviewService.addressCard(text), ...fields };
  const first = (await messagesService.receiveMessage(message)) as MessageRow;
  stored.set('m1', { ...first, text, link_preview: JSON.stringify(card) });
  const link_preview = { url: 'https://a.org', title: 'A' };
  const sent = { ...message, text: 'Mira https://a.org', link_preview };
  const row = await messagesService.receiveMessage(sent);
  expect(JSON.parse(row?.link_preview ?? '{}').title).toBe(title);
});

describe('of somebody in a group who is no contact', () => {
  const group_id = '0c9a8d8e-6c1f-4a55-9a34-1f2c3d4e5f60';
  // The text is also the id. A second call with the same text finds the stored row and only asks
  // for its translation again, as when a chat is opened once more.
  const receive = async (text: string, sender_id = 'ugo') => {
    const fields = { id: text, sender_id, group_id, text, sent_at: 1000 };
    const written = readIncomingMessage(fields) as IncomingChatMessage;
    const row = stored.get(text) ?? (await messagesService.receiveMessage(written));
    await messagesService.translateReceived(row as MessageRow);
  };
  const asked = () =>
    vi.mocked(translationService.translate).mock.calls.map(([text, source]) => [text, source]);

  beforeEach(() => {
    // The real detector works in this group, since its doubts about short texts are what is
    // tested.
    vi.mocked(languageDetection.detectLanguageWithDisambiguation).mockRestore();
    vi.spyOn(GroupsDB.getInstance(), 'getCachedMember').mockResolvedValue(null);
  });

  it('translates short texts, too, but not what is in the reader’s language or in none', async () => {
    const profile = { id: 'ugo', username: 'ugo', preferredLanguage: 'it' };
    const ask = vi.spyOn(contactsService, 'getUserInfoById').mockResolvedValue(profile as never);
    const own = ['Voy para allá', 'De nada'];
    const none = ['👍👍👍', 'https://example.org/verde', '10:30', 'ugo@example.org'];
    for (const text of ['Va bene', 'A dopo', 'Dove sei?', ...own, ...none]) await receive(text);
    expect(asked()).toEqual([
      ['Va bene', 'it'],
      ['A dopo', 'it'],
      ['Dove sei?', 'it'],
    ]);
    // All the texts come from one writer, so the profile has to be remembered after the first
    // request.
    expect(ask).toHaveBeenCalledOnce();
  });

  // These characters are written in Chinese as well as in Japanese. A language stored on receipt
  // would be used for the translation without asking for the profile, so a doubtful one must not
  // be stored.
  it('takes no first guess for the language that they write', async () => {
    const profile = { id: 'yui', username: 'yui', preferredLanguage: 'ja' };
    vi.spyOn(contactsService, 'getUserInfoById').mockResolvedValue(profile as never);
    await receive('了解', 'yui');
    expect(asked()).toEqual([['了解', 'ja']]);
  });

  it('asks again for what failed, and never for what stays as it is', async () => {
    const translate = vi.mocked(translationService.translate);
    translate.mockResolvedValueOnce({ ok: false, reason: 'failed' });
    translate.mockResolvedValueOnce({ ok: false, reason: 'unsupported' });
    await receive('Wo bist du gerade?');
    expect(stored.get('Wo bist du gerade?')?.translated_text).toBeUndefined();
    // The failure stored nothing, so the first opening asks again. That answer, "unsupported",
    // stores the text as its own translation, and the other two openings find it settled.
    for (let opening = 0; opening < 3; opening += 1) await receive('Wo bist du gerade?');
    translate.mockResolvedValueOnce({ ok: true, text: 'Bis später, Hamburg!' });
    for (let opening = 0; opening < 3; opening += 1) await receive('Bis später, Hamburg!');
    // Two requests for the first text, the failed one and its repetition, and one for the second,
    // whose unchanged answer settles it too.
    expect(translate).toHaveBeenCalledTimes(3);
  });
});

it('stores and acknowledges a message while the service names no contacts', async () => {
  // This promise stays pending, so the test would time out if receiving waited for the contacts,
  // be it for the writer's language or for the name of the conversation.
  vi.mocked(contactsService.getContacts).mockReturnValue(new Promise(() => {}));
  await messagesService.receiveMessage(message);
  expect(stored.get('m1')?.text).toBe('Good morning');
  expect(messagingSocketService.sendMessageDelivered).toHaveBeenCalledExactlyOnceWith({
    message_id: 'm1',
    sender_id: 'bea',
    group_id: undefined,
  });
});

describe('while a text is being translated', () => {
  let answer: (translation: Translation) => void;
  let translation: Promise<unknown>;
  beforeEach(async () => {
    vi.mocked(translationService.translate).mockReturnValueOnce(
      new Promise((resolve) => {
        // Runs as soon as the promise is made, so `answer` is set before any test uses it.
        answer = resolve;
      }),
    );
    const row = await messagesService.receiveMessage(message);
    translation = messagesService.translateReceived(row as MessageRow);
    // Detection comes before the request. Without this wait a test could change the text or the
    // account before the translator was even asked.
    await vi.waitFor(() => expect(translationService.translate).toBeCalled());
  });

  it('it may be corrected, and keeps no translation of what it said before', async () => {
    // The title is no string and is left out of the stored card, while the address stays.
    const link_preview = { url: 'https://a.org', title: { html: '<b>' } };
    const edit = { new_text: 'Good evening', edited_at: 2000, link_preview };
    const changes = await messagesService.handleMessageEdited('m1', edit);
    expect(changes).toMatchObject({
      text: 'Good evening',
      edited_at: 2000,
      link_preview: '{"url":"https://a.org"}',
    });
    answer({ ok: true, text: 'Buenos días' });
    expect(await translation).toBeNull();
    // Receipt leaves this column undefined, so the null comes from the correction, which clears
    // the translation along with the old text.
    expect(stored.get('m1')).toMatchObject({ ...changes, translated_text: null });
  });

  it('the account may change, and the next one gets nothing of it', async () => {
    // The account is checked again once the translator has answered. That check throws, and
    // `translateInto` turns it into null before anything is stored.
    signInAs('ben');
    answer({ ok: true, text: 'Buenos días' });
    expect(await translation).toBeNull();
    expect(database.storeTranslation).not.toHaveBeenCalled();
  });
});

it('leaves a message alone that the person has deleted for themselves', async () => {
  const deleted = { ...message, deleted_at: 5 } as never;
  stored.set('m1', deleted);
  expect(await messagesService.handleMessageEdited('m1', { new_text: 'Good evening' })).toEqual({});
  // The same object, so not even an update with equal values took place.
  expect(stored.get('m1')).toBe(deleted);
});

it('stores nothing for the next account', async () => {
  // The account changes during the lookup, after the receipt has taken hold of ana's. Null leads
  // on to the insertion, and the check just before it rejects.
  vi.mocked(database.getMessageById).mockImplementationOnce(async () => {
    signInAs('ben');
    return null;
  });
  const receipt = messagesService.receiveMessage(message);
  const deletion = messagesService.handleMessageEdited('m1', { new_text: 'x' });
  await expect(receipt).rejects.toThrow('ACCOUNT_CHANGED');
  await expect(deletion).rejects.toThrow('ACCOUNT_CHANGED');
  expect(stored.size).toBe(0);
});

// Same id, but another conversation and sender: `completeStored` answers null before it compares
// any column, so neither the file nor the time 9 gets into leo's message.
it('leaves the message alone whose id somebody else used', async () => {
  const mine = { ...message, id: 'm1', conversation_id: 'ana_leo', sender_id: 'leo' };
  stored.set('m1', mine as never);
  const forged = { ...message, file_url: '/files/other', sent_at: 9 };
  expect(await messagesService.receiveMessage(forged)).toBeNull();
  expect(stored.get('m1')).toBe(mine);
});
