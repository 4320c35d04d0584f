/*
 * Checks how the service's words become the app's values, and how participants become the name and
 * language maps of a room. The word table also counts warnings, because an unknown word must be
 * logged while a known one must not.
 */
import { afterEach, expect, it, vi } from 'vitest';
import {
  languagesByIdentity,
  type MeetingPerson,
  namesByIdentity,
  parseMeetingRole,
  parseMeetingStatus,
  parseRsvp,
  toMeetingPerson,
} from './meetingValues';

// Without this, the warnings of one row would be counted in the next.
afterEach(() => {
  vi.restoreAllMocks();
});

// "constructor" would be found in a plain object through its prototype. "PENDIENTE" is known
// although it yields undefined, so it must not warn.
it.each([
  [parseMeetingStatus, 'EN_CURSO', 'live', false],
  [parseMeetingStatus, 'constructor', 'scheduled', true],
  [parseMeetingStatus, 7, 'scheduled', false],
  [parseMeetingRole, 'Copresentador', 'copresenter', false],
  [parseMeetingRole, 'boss', 'attendee', true],
  [parseRsvp, 'Quizá', 'tentative', false],
  [parseRsvp, 'PENDIENTE', undefined, false],
  [parseRsvp, 'maybe', undefined, true],
])('%o reads %s', (parse, word, value, isUnknown) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  expect(parse(word)).toBe(value);
  expect(warn).toHaveBeenCalledTimes(isUnknown ? 1 : 0);
});

it('knows the people of a meeting by their identity in the room', () => {
  // The first person has no name and is shown by e-mail; the bot and the person without any
  // identity drop out.
  const people = [
    { participantIdentity: 'guest-1', email: 'eva@example.org', spokenLanguage: 'fr' },
    { userId: 'u2', displayName: 'Ana' },
    { userId: 'u3', isBot: true },
    { displayName: 'Invited' },
  ].map(toMeetingPerson);
  const present = people.filter((person): person is MeetingPerson => person !== null);
  expect([...namesByIdentity(present)]).toEqual([
    ['guest-1', 'eva@example.org'],
    ['u2', 'Ana'],
  ]);
  expect([...languagesByIdentity(present)]).toEqual([['guest-1', 'fr']]);
});
