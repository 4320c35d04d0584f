import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useMessagesStore } from '../../conversations';
import { noticeStore } from '../../core/notices';
import { markTokenRestored } from '../../core/session';
import { fakeService, signInAs } from '../../core/testing';
import { GroupsDB } from '../../store';
import { fetchMeetingReadBy } from './fetchMeetingReadBy';
import { forwardMeetingText } from './forwardMeetingText';
import { sendMeetingFiles } from './sendMeetingFiles';

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  signInAs('me');
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

it('sends a text on to people and groups in turn, but no file', async () => {
  const sent: string[] = [];
  const send = (kind: string) => async (id: string, text: string) => {
    sent.push(`${kind} ${id}: ${text}`);
    return null;
  };
  useMessagesStore.setState({ sendMessage: send('to'), sendGroupMessage: send('group') });
  const groups = vi.spyOn(GroupsDB.getInstance(), 'getUserGroups');
  groups.mockResolvedValue([{ id: 'g1' }] as Awaited<ReturnType<GroupsDB['getUserGroups']>>);
  await forwardMeetingText('Hola', ['ana', 'g1', 'bea']);
  expect(sent).toEqual(['to ana: Hola', 'group g1: Hola', 'to bea: Hola']);
  await forwardMeetingText('', ['ana']);
  expect(sent).toHaveLength(3);
  expect(noticeStore.getState().aviso).toBeTruthy();
});

it('reads who has read a message, as far as it can be read', async () => {
  markTokenRestored();
  const service = fakeService();
  const read_by = [
    { user_id: 'ana', read_at: 5 },
    { user_id: 'bea', read_at: '2026-01-01T00:00:00Z' },
    { user_id: 'leo', read_at: 'never' },
    { read_at: 7 },
    null,
  ];
  service.replies['GET /messages/m%201/read-by'] = { body: { read_by } };
  expect(await fetchMeetingReadBy('m 1')).toEqual([
    { userId: 'ana', readAt: 5 },
    { userId: 'bea', readAt: Date.UTC(2026, 0) },
    { userId: 'leo', readAt: undefined },
  ]);
  service.replies['GET /messages/m%201/read-by'] = 'no answer';
  expect(await fetchMeetingReadBy('m 1')).toBeNull();
});

it('tells whether files went, so that a voice note that did not is kept', async () => {
  noticeStore.getState().ocultar();
  const note = [new File(['voice'], 'note.mp3')];
  expect(await sendMeetingFiles(async () => ({ ok: true }), note)).toBe(true);
  expect(noticeStore.getState().aviso).toBeNull();
  expect(await sendMeetingFiles(async () => ({ ok: false }), note)).toBe(false);
  expect(noticeStore.getState().aviso).toBeTruthy();
});
