import { expect, it } from 'vitest';
import type { MeetingJoin } from '../../core/meetings';
import { checkRoomServerUrl, webAudioMixOption } from './mediaRoom';
import { buildRoomSession } from './roomSession';
import {
  isLanguageRequestForMe,
  parseLanguagePacket,
  resolveParticipantLanguages,
} from './spokenLanguages';

const JOIN: MeetingJoin = {
  meetingId: 'm1',
  callSessionId: 'c1',
  roomName: 'meeting_439812007',
  livekitUrl: 'wss://rooms.example',
  participantIdentity: 'me',
  displayName: 'Ana',
  role: 'organizer',
  identityKind: 'user',
  inLobby: false,
  translationEnabled: true,
  canChat: true,
  canAttachFiles: true,
  canToggleTranslation: true,
  tokens: [
    { token: 'english', language: 'en', urlRtcBase: '' },
    { token: 'spanish', language: 'es-ES', urlRtcBase: 'wss://es.example', roomName: 'es-room' },
  ],
  activeParticipants: [
    { key: 'b', role: 'attendee', participantIdentity: 'translator_x', isBot: true },
    { key: 'c', role: 'attendee', email: 'cleo@example.org' },
    { key: 'd', role: 'attendee', userId: 'dan', email: 'dan@example.org', spokenLanguage: 'fr' },
  ],
};

it.each([
  ['es_MX', 'spanish', 'es', 'wss://es.example', 'es-room'],
  ['fr', 'english', 'en', 'wss://rooms.example', 'meeting_439812007'],
])('joins a meeting listening in %s', (wanted, token, listenLanguage, livekitUrl, roomName) => {
  const session = buildRoomSession(JOIN, wanted);
  expect(session).toMatchObject({ token, listenLanguage, livekitUrl, roomName });
  expect(session.participants).toEqual([
    { identity: 'dan', displayName: 'dan@example.org', language: 'fr' },
  ]);
  expect(session.people).toHaveLength(3);
});

it('joins nothing without a token or an address', () => {
  const error = 'MEETING_ROOM_NOT_AVAILABLE';
  expect(() => buildRoomSession({ ...JOIN, tokens: [] }, 'en')).toThrow(error);
  expect(() => buildRoomSession({ ...JOIN, livekitUrl: '' }, 'en')).toThrow(error);
});

it.each([
  [' wss://rooms.tavio.example/x ', ''],
  ['wss://TAVIO.example:7443', ''],
  ['ws://localhost:7880', ''],
  ['ws://[::1]:7880', ''],
  ['  ', 'SIN_SERVIDOR_DE_SALA'],
  ['rooms', 'SERVIDOR_DE_SALA_NO_VALIDO'],
  ['ws://rooms.tavio.example', 'SERVIDOR_DE_SALA_NO_CIFRADO'],
  ['https://rooms.tavio.example', 'SERVIDOR_DE_SALA_NO_CIFRADO'],
  ['wss://tavio.example.org', 'SERVIDOR_DE_SALA_AJENO'],
  ['wss://user@evil.example', 'SERVIDOR_DE_SALA_AJENO'],
])('checks the room address "%s": %s', (address, error) => {
  const check = () => checkRoomServerUrl(address, 'api.tavio.example:443');
  if (error) expect(check).toThrow(error);
  else expect(check()).toBe(address.trim());
});

it.each([
  ['Mozilla/5.0 (iPhone; CPU)', 5, true],
  ['Mozilla/5.0 (Macintosh; Intel)', 5, true],
  ['Mozilla/5.0 (Macintosh; Intel)', 0, false],
  ['Mozilla/5.0 (X11; Linux)', 10, false],
])('mixes the voices of "%s" with %d touch points: %s', (agent, touchPoints, mixes) => {
  expect(webAudioMixOption(agent, touchPoints).webAudioMix === true).toBe(mixes);
});

it('finds what people speak in the most trustworthy place', () => {
  const person = (identity: string, attributes = {}, metadata = '') => ({
    identity,
    name: '',
    attributes,
    metadata,
  });
  const people = [
    person('ana', { spoken_language: 'x', language: 'pt-BR' }, 'de'),
    person('ben', {}, '{"spokenLanguage":"fr"}'),
    person('cleo', {}, ' de '),
    person('dan', {}, '{"role":"es"}'),
    person('eva', {}, '{'),
    person('fred'),
  ];
  const declared = { ana: 'es', dan: 'it', eva: 'it' };
  expect(resolveParticipantLanguages(people, declared, { dan: 'en' })).toEqual({
    ana: 'pt',
    ben: 'fr',
    cleo: 'de',
    dan: 'en',
    eva: 'it',
  });
});

it('reads who declares a language and who is asked for one', () => {
  const read = (packet: object) =>
    parseLanguagePacket(new TextEncoder().encode(JSON.stringify(packet)));
  const declaration = { type: 'language_declaration', identity: ' ana ', language: 'es-MX' };
  expect(read(declaration)).toMatchObject({ identity: 'ana', language: 'es' });
  expect(read({ ...declaration, identity: '' })).toBeNull();
  expect(read({ ...declaration, language: 7 })).toBeNull();
  expect(read({ type: 'hello' })).toBeNull();

  const forAll = { type: 'language_request' } as const;
  expect([true, false].map((speaks) => isLanguageRequestForMe(forAll, 'me', speaks))).toEqual([
    false,
    true,
  ]);
  const forMe = { ...forAll, target: 'me' };
  expect(['me', 'you', undefined].map((id) => isLanguageRequestForMe(forMe, id, true))).toEqual([
    true,
    false,
    false,
  ]);
});
