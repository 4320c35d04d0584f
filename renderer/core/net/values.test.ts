import { afterEach, expect, it, vi } from 'vitest';
import { normaliseLanguageCode, parseLanguageCode } from './languageCodes';
import {
  languagesByIdentity,
  type MeetingPerson,
  namesByIdentity,
  parseMeetingRole,
  parseMeetingStatus,
  parseRsvp,
  toMeetingPerson,
} from './meetingValues';
import { summariseErrorBody } from './summariseErrorBody';

afterEach(() => {
  vi.restoreAllMocks();
});

it.each([
  ['pt-BR', 'pt'],
  [' PT_br ', 'pt'],
  ['fil', 'fil'],
  ['english', undefined],
  ['', undefined],
  [7, undefined],
])('finds the language of %s', (value, code) => {
  expect(parseLanguageCode(value)).toBe(code);
  expect(normaliseLanguageCode(value)).toBe(code ?? value);
});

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

it.each([
  ['x'.repeat(300), 'x'.repeat(200)],
  [null, 'sin cuerpo'],
  [{ error: 'E', message: 'M' }, 'E: M'],
  [{ error: 7, message: 'M' }, 'M'],
  [{}, 'cuerpo vacío'],
  [{ password: 'secret', other: 1 }, 'sin código; campos: password, other'],
])('summarises the refusal %o', (body, summary) => {
  expect(summariseErrorBody(body)).toBe(summary);
});
