import { expect, it } from 'vitest';
import { parseMeetingRef } from './meetingEvents';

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
