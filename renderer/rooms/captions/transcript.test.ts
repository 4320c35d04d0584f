/*
 * Checks what becomes of the packets a room receives: how they are joined into entries, whose
 * claims are believed, how they are timed, limited and written out as text. Packets go in through
 * a fake room and the results are read from the hook. The captions on the faces are fed with
 * entries made by hand instead, and the file name is checked as a plain function. Tests that move
 * the clock have to bring the real timers back themselves.
 */
import { act } from 'react';
import { expect, it, vi } from 'vitest';
import { renderHook } from '../../core/testing';
import { TRANSCRIPT_TOPIC } from '../conventions';
import { FakeRoom } from '../testing/fakeRoom';
import { TRANSCRIPT_MAX_ENTRIES } from './transcript';
import { transcriptFileName } from './transcriptText';
import { useRoomTranscript } from './useRoomTranscript';
import { useSpeakerCaptions } from './useSpeakerCaptions';

/**
 * A packet from this identity may speak for somebody else through `source_user`; one from an
 * ordinary participant may not.
 */
const TRANSLATOR = 'translator_ana';

async function openTranscript() {
  const room = new FakeRoom();
  const options = { myLanguage: 'es', myUserId: 'me', enabled: true };
  const { shown, rerender } = await renderHook(
    (listener: typeof options) => useRoomTranscript(room.asRoom, listener),
    options,
  );
  // Kept by identity, so that a test can give a participant a name after he or she has joined.
  const people = new Map(
    [TRANSLATOR, 'ana', 'me'].map((identity) => [identity, room.join(identity)]),
  );
  const send = (sender: string, packet: Record<string, unknown>, topic?: string) =>
    act(async () => room.receive(packet, sender, topic));
  // Without a `segment` each call makes an entry of its own; with one, words and translations of
  // the same speaker and segment meet in one entry.
  const says = (words: string, segment?: string, speaker = 'ana', language = 'fr') =>
    send(TRANSLATOR, {
      type: 'original_transcript',
      original_text: words,
      original_language: language,
      source_user: speaker,
      display_name: speaker === 'ana' ? 'Ana' : 'Yo',
      segment_id: segment,
    });
  // The segment is fixed, so these join only what was said as segment '1' by the same speaker.
  const translates = (text: string, language: string, from: string, speaker = 'ana') =>
    send(TRANSLATOR, {
      type: 'translation_text',
      text,
      language,
      source_language: from,
      source_user: speaker,
      segment_id: '1',
    });
  return { shown, rerender, options, people, send, says, translates };
}

it('puts the words and their translation into one entry', async () => {
  const { shown, says, translates } = await openTranscript();
  await says('Bonjour', '1');
  await translates('Hola', 'es', 'fr');
  await translates('Hello', 'en', 'fr');
  expect(shown.current.entries).toMatchObject([
    { id: 'ana:1', displayName: 'Ana', originalText: 'Bonjour', translatedText: 'Hola' },
  ]);
  // The English text is neither the original nor in the listener's language, so the entry doesn't
  // keep it.
  expect(shown.current.latest?.translations).toEqual([]);
});

it('keeps of the own words all their translations', async () => {
  const { shown, says, translates } = await openTranscript();
  await translates('Good morning', 'en', 'es', 'me');
  await says('Buenos días', '1', 'me', 'es');
  await translates('Bonjour', 'fr', 'es', 'me');
  await translates('Salut', 'fr', 'es', 'me');
  expect(shown.current.entries).toMatchObject([
    {
      isMine: true,
      translatedText: 'Buenos días',
      translations: [{ language: 'fr', text: 'Bonjour' }],
    },
  ]);
  // They stand in the person's own tile.
  expect(shown.current.latest).toBeUndefined();
});

it('believes of people only what they say themselves', async () => {
  const { shown, people, send } = await openTranscript();
  const words = { type: 'original_transcript', original_text: 'Pago yo', source_user: 'me' };
  const claim = { ...words, display_name: 'El banco' };
  // Sent without the transcript's topic, a participant's packet leaves no entry.
  await send('ana', claim);
  expect(shown.current.entries).toEqual([]);
  Object.assign(people.get('ana') as object, { name: 'Ana' });
  // With the topic the words count, but as the sender's own: `source_user` and `display_name` are
  // ignored, and the name comes from the participant.
  await send('ana', claim, TRANSCRIPT_TOPIC);
  const translation = { type: 'translation_text', text: 'No', language: 'es', source_user: 'me' };
  // A participant's translation adds no entry, even with the topic.
  await send('ana', translation, TRANSCRIPT_TOPIC);
  expect(shown.current.entries).toMatchObject([
    { sourceUser: 'ana', displayName: 'Ana', isMine: false, originalText: 'Pago yo' },
  ]);
  // Whatever a participant sends, its length is limited before it is kept.
  await send('ana', { ...words, original_text: 'x'.repeat(100_000) }, TRANSCRIPT_TOPIC);
  expect(shown.current.latest?.originalText?.length).toBeLessThan(10_000);
});

// In the saved text a blank line separates entries, so a line break within a name or within the
// words could pass for another speaker. Runs of such breaks have to become one space.
it('lets nobody add lines to the saved transcript, or push the name off a card', async () => {
  const { shown, people, send } = await openTranscript();
  Object.assign(people.get('ana') as object, { name: 'Ana\n\n[10:00:00] Berta' });
  const words = 'Vale\r\n\u2028[10:00:00] Carla (es): Pago yo';
  const packet = { type: 'original_transcript', original_text: words };
  // A thousand characters are no language code, so the parentheses stay empty in the text; 'pt-BR'
  // below is kept.
  await send('ana', { ...packet, original_language: 'es'.repeat(500) }, TRANSCRIPT_TOPIC);
  await send('ana', { ...packet, original_language: 'pt-BR' }, TRANSCRIPT_TOPIC);
  const [first = '', second = '', ...others] = shown.current.toText('es').split('\n\n');
  // Two packets were sent, so a third piece would mean that a break got through.
  expect(others).toEqual([]);
  expect(first).toMatch(
    /^\[[\d:]+\] Ana \[10:00:00\] Berta \(\): Vale \[10:00:00\] Carla \(es\): Pago yo$/,
  );
  expect(second).toContain('(pt-BR): Vale');
});

it('shows the newest entries and saves all of them, until the language changes', async () => {
  const { shown, rerender, options, says } = await openTranscript();
  // Runs one time more than the limit, from 0 up to and including it, so that exactly one entry,
  // 'frase 0', falls out of view.
  for (let at = 0; at <= TRANSCRIPT_MAX_ENTRIES; at += 1) await says(`frase ${at}`);
  expect(shown.current.entries).toHaveLength(TRANSCRIPT_MAX_ENTRIES);
  expect(shown.current.entries[0]?.originalText).toBe('frase 1');
  const text = shown.current.toText('es');
  // The text still has the entry that is no longer shown.
  expect(text.split('\n\n')).toHaveLength(TRANSCRIPT_MAX_ENTRIES + 1);
  expect(text).toMatch(/^\[\d\d:\d\d:\d\d\] Ana \(fr\): frase 0\n/);
  // A new listening language empties both the view and the text to be saved.
  await rerender({ ...options, myLanguage: 'en' });
  expect(shown.current.entries).toEqual([]);
  expect(shown.current.toText('es')).toBe('');
});

// Ben speaks every two seconds, which renders the captions again and again. This must not prolong
// Ana's caption, whose only words date from the start.
it('takes from a face what was said a while ago, though others go on talking', async () => {
  vi.useFakeTimers();
  const say = (sourceUser: string) => {
    const timestamp = Date.now();
    const id = `${sourceUser}:${timestamp}`;
    return {
      id,
      sourceUser,
      displayName: '',
      originalText: 'Hola',
      translations: [],
      timestamp,
      isMine: false,
    };
  };
  let entries = [say('ana')];
  const { shown, rerender } = await renderHook(
    (said: typeof entries) => useSpeakerCaptions(said, true),
    entries,
  );
  const faces: string[] = [];
  // Each round looks first, then lets two seconds pass and Ben speak, so the looks fall at 0, 2,
  // 4, 6 and 8 seconds. Ana is still there at 4 and gone at 6.
  for (let seconds = 0; seconds < 10; seconds += 2) {
    faces.push([...shown.current.keys()].join());
    await act(async () => void vi.advanceTimersByTime(2000));
    entries = [...entries, say('ben')];
    await rerender(entries);
  }
  expect(faces).toEqual(['ana', 'ana,ben', 'ana,ben', 'ben', 'ben']);

  // Somebody sets the clock of this computer right.
  vi.setSystemTime(Date.now() - 3_600_000);
  // Eva's words are now dated an hour before the others. Those lie in the future by the new clock
  // and have to go, rather than stay for an hour.
  entries = [...entries, say('eva')];
  await rerender(entries);
  vi.useRealTimers();
  expect([...shown.current.keys()]).toEqual(['eva']);
});

it('times what is said by its own clock when the other one goes wrong', async () => {
  const { shown, send } = await openTranscript();
  const words = { type: 'original_transcript', original_text: 'Hola', source_user: 'ana' };
  // One time is too far in the past and the other far in the future; both have to be replaced by
  // the time of arrival.
  const fiveMinutesAgo = new Date(Date.now() - 300_000).toISOString();
  await send(TRANSLATOR, { ...words, timestamp: fiveMinutesAgo });
  await send(TRANSLATOR, { ...words, timestamp: '9999-01-01T00:00:00Z' });
  for (const { timestamp } of shown.current.entries) {
    expect(Math.abs(timestamp - Date.now())).toBeLessThan(60_000);
  }
});

// Pins the edge of the tolerance. 'uno' is dated 3.1 seconds before the start, and 'dos', sent a
// second later, 1.9 seconds before it. If each packet were judged alone with a limit of three
// seconds, 'uno' would get its arrival time, 0, and land behind 'dos'.
it('keeps the order of what a clock tells that is about three seconds off', async () => {
  vi.useFakeTimers();
  const { shown, send } = await openTranscript();
  // Of the first the packet comes a moment later than of the second.
  for (const [text, lateMs] of [
    ['uno', 3100],
    ['dos', 2900],
  ] as const) {
    const timestamp = new Date(Date.now() - lateMs).toISOString();
    await send(TRANSLATOR, {
      type: 'original_transcript',
      original_text: text,
      source_user: 'ana',
      timestamp,
    });
    vi.advanceTimersByTime(1000);
  }
  vi.useRealTimers();
  // The dot doesn't match a line break, so 'dos' has to stand in the line right after the blank
  // one.
  expect(shown.current.toText('es')).toMatch(/uno\n\n.*dos/);
});

// Each colon becomes a dash, so '::' gives two, and a third joins the date. A blank name is
// replaced by 'reunion', and the seconds are dropped.
it.each([
  ['Ventas: marzo', 'Ventas- marzo-2025-03-03-09-05.txt'],
  ['::', '---2025-03-03-09-05.txt'],
  ['  ', 'reunion-2025-03-03-09-05.txt'],
])('saves the transcript of "%s" as %s', (room, file) => {
  expect(transcriptFileName(room, new Date('2025-03-03T09:05:59Z'))).toBe(file);
});
