/*
 * Checks that an identity string alone settles who a participant is, and that data packets survive
 * encoding and decoding. Each table row sends one identity through four functions at once, because
 * their prefix lists overlap without being equal: a change to one list can alter one answer and
 * leave the others.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  botSourceIdentity,
  decodeDataPacket,
  encodeDataPacket,
  isServiceParticipant,
  isTranslatorBot,
  isTrustedServiceSender,
} from './index';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
});

describe('who somebody in a room is', () => {
  it.each([
    // identity, translator, of the service, trusted, translates
    ['ana', false, false, false, ''],
    ['Translator_Ana', true, true, true, 'Ana'],
    ['translator_room7#ana_2', true, true, true, 'ana_2'],
    ['TRANSLATION-BOT#x', true, true, true, 'x'],
    ['translation-bot', true, true, true, ''],
    ['translator_', true, true, true, ''],
    ['ingest_1', false, true, true, ''],
    ['audio_subscriber_1', false, true, true, ''],
    ['my-audio-subscriber-1', false, true, false, ''],
    ['tavio_ringback_42', false, true, false, ''],
  ])('%s', (identity, translates, isService, isTrusted, source) => {
    // Listener names count anywhere in an identity, but trust needs them at its start, so
    // "my-audio-subscriber-1" is of the service yet not trusted. A "#" takes precedence over "_":
    // "translator_room7#ana_2" gives "ana_2".
    expect([
      isTranslatorBot(identity),
      isServiceParticipant(identity),
      isTrustedServiceSender(identity),
      botSourceIdentity(identity),
    ]).toEqual([translates, isService, isTrusted, source]);
  });

  it('trusts what the service sends without an identity', () => {
    expect(isTrustedServiceSender(undefined)).toBe(true);
  });
});

it('reads the packets that it writes, and nothing but objects', () => {
  const packet = { type: 'language_request', from_name: 'Zoë' };
  expect(decodeDataPacket(encodeDataPacket({ ...packet, target: undefined }))).toEqual(packet);
  // An array and a number fail the type checks, "null" parses to null itself, and the cut-off text
  // makes the parser throw.
  for (const text of ['[1]', 'null', '7', '{"type"']) {
    expect(decodeDataPacket(new TextEncoder().encode(text))).toBeNull();
  }
});
