import { expect, it } from 'vitest';
import {
  parseLanguageDeclared,
  parseMeetingRef,
  parseParticipantJoined,
  parseTranslationStatus,
} from './meetingEvents';

it('reads which meeting an event is about, however old the service is', () => {
  expect(parseMeetingRef({ meetingId: 'm1', status: 'EN_CURSO', title: ' ' })).toEqual({
    meetingId: 'm1',
    status: 'live',
  });
  expect(parseMeetingRef({ meeting_id: 'm1', starts_at: 5, ends_at: '6' })).toEqual({
    meetingId: 'm1',
    startsAt: 5,
  });
});

it.each([{ meeting_id: '  ' }, {}, null, 'm1'])('ignores the payload %j', (payload) => {
  expect(parseMeetingRef(payload)).toBeNull();
});

it('reads who came, what they speak, and how their translation goes', () => {
  const ana = { meetingId: 'm1', participantIdentity: 'ana' };
  const payload = { meeting_id: 'm1', participant_identity: 'ana', language: 'fr' };
  expect(parseParticipantJoined(payload)).toEqual({ ...ana, spokenLanguage: 'fr' });
  expect(parseLanguageDeclared(payload)).toEqual({ ...ana, language: 'fr' });
  expect(parseTranslationStatus(payload)).toEqual({ ...ana, ok: true, language: 'fr' });
  expect(parseTranslationStatus({ ...payload, ok: false, error: 'unsupported' })).toEqual({
    ...ana,
    ok: false,
    language: 'fr',
    reason: 'unsupported',
  });
  expect(parseParticipantJoined({ meeting_id: 'm1' })).toBeNull();
  expect(parseLanguageDeclared({ ...payload, language: ' ' })).toBeNull();
});
