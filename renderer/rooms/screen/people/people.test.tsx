import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type {
  MeetingParticipantRecord,
  MeetingRole,
  MeetingsAdapter,
} from '../../../core/meetings';
import { messagingSocketService } from '../../../core/sockets';
import { render, renderHook } from '../../../core/testing';
import { MeetingsService } from '../../../store';
import { PeoplePanel } from './PeoplePanel';
import { useMeetingPeople } from './useMeetingPeople';

const person = (identity: string, role: MeetingRole, more = {}): MeetingParticipantRecord => ({
  key: identity,
  participantIdentity: identity,
  displayName: identity,
  role,
  ...more,
});
const PEOPLE = [
  person('ana', 'organizer'),
  person('ben', 'copresenter'),
  person('eva', 'attendee'),
  person('translator_fr', 'attendee', { isBot: true }),
];
const SESSION = { people: PEOPLE, myRole: 'organizer', myIdentity: 'ana', soyInvitado: false };

const getActiveParticipants = vi.fn<MeetingsAdapter['getActiveParticipants']>();
let tell: (event: string, payload?: object) => Promise<void>;

beforeEach(() => {
  getActiveParticipants.mockReset().mockResolvedValue({ success: true, data: PEOPLE });
  MeetingsService.start({ kind: 'mock', getActiveParticipants } as never);
  const listeners = new Map<string, (payload?: unknown) => void>();
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    listeners.set(event, listener as (payload?: unknown) => void);
  });
  tell = (event, payload) => act(async () => void listeners.get(event)?.(payload));
});

afterEach(() => void vi.useRealTimers());

it.each<[me: string, myRole: MeetingRole, buttons: string[]]>([
  [
    'ana',
    'organizer',
    [
      'ben: Cerrarle el chat',
      'ben: Dejar de copresentar',
      'eva: Abrirle el chat',
      'eva: Hacer copresentador',
    ],
  ],
  ['ben', 'copresenter', ['eva: Abrirle el chat']],
  ['eva', 'attendee', []],
])('lets "%s" (%s) do what the role allows', async (myId, myRole, buttons) => {
  const { container, unmount } = await render(
    <PeoplePanel
      people={PEOPLE}
      myRole={myRole}
      myId={myId}
      chatAbiertoA={{ eva: false }}
      onAbrirChat={vi.fn()}
      onCambiarPapel={vi.fn()}
      onClose={vi.fn()}
    />,
  );
  const rows = [...container.querySelectorAll('li')];
  const names = PEOPLE.map(({ key }) => key);
  expect(
    rows.flatMap((row, at) =>
      [...row.querySelectorAll('button')].map(({ title }) => `${names[at]}: ${title}`),
    ),
  ).toEqual(buttons);
  expect(rows).toHaveLength(3);
  expect(rows[2]?.textContent).toContain('No puede escribir');
  await unmount();
});

it('follows who comes, and the roles and rights that the service tells of', async () => {
  vi.useFakeTimers();
  const { shown, rerender } = await renderHook(
    (meetingId: string) => useMeetingPeople(meetingId, SESSION as never),
    'one',
  );
  const roles = () => shown.current.personas.map(({ role }) => role);
  await tell('meeting_participant_role', { participant_identity: 'eva', role: 'copresentador' });
  await tell('meeting_participant_role', { participant_identity: 'ana', role: 'asistente' });
  expect(roles().slice(0, 3)).toEqual(['attendee', 'copresenter', 'copresenter']);
  expect(shown.current.miPapel).toBe('attendee');
  const elsewhere = { meeting_id: 'another', participant_identity: 'ana', role: 'copresentador' };
  await tell('meeting_participant_role', elsewhere);
  expect(shown.current.miPapel).toBe('attendee');

  const rights = { participant_identity: 'eva' };
  await tell('meeting_participant_permissions', { ...rights, chat: false });
  expect(shown.current.chatAbiertoA).toEqual({ eva: false });
  await tell('meeting_participant_permissions', { ...rights, files: false });
  expect(shown.current.chatAbiertoA).toEqual({});

  const changed = { meeting_id: 'one', participant_identity: 'eva', language: 'fr' };
  await tell('meeting_language_declared', changed);
  await tell('meeting_language_declared', { ...changed, meeting_id: 'another', language: 'de' });
  expect(shown.current.personas[2]?.spokenLanguage).toBe('fr');

  const late = [...PEOPLE, person('ida', 'attendee', { chat: false })];
  getActiveParticipants.mockResolvedValue({ success: true, data: late });
  await tell('meeting_participant_joined', { meeting_id: 'another', participant_identity: 'ida' });
  expect(getActiveParticipants).not.toHaveBeenCalled();
  await tell('meeting_participant_joined', { meeting_id: 'one', participant_identity: 'ida' });
  expect(shown.current.personas).toBe(late);
  expect(shown.current.chatAbiertoA).toEqual({ ida: false });
  await tell('meeting_participant_permissions', { ...rights, chat: false });
  // Of many who come and go, everybody else asks only now and then.
  for (const participant_identity of ['ida', 'eva', 'ben']) {
    await tell('meeting_participant_left', { meeting_id: 'one', participant_identity });
  }
  expect(getActiveParticipants).toHaveBeenCalledTimes(1);
  await act(() => vi.advanceTimersByTimeAsync(5000));
  expect(getActiveParticipants).toHaveBeenCalledTimes(2);
  // The list says nothing about her.
  expect(shown.current.chatAbiertoA).toEqual({ ida: false, eva: false });

  await rerender('two');
  expect(shown.current).toMatchObject({ personas: PEOPLE, miPapel: 'organizer' });
});

it('learns after a break which role the person has, unless it was told since', async () => {
  const { shown } = await renderHook(() => useMeetingPeople('one', SESSION as never), undefined);
  const answerWith = (role: MeetingRole) => ({ success: true, data: [person('ana', role)] });
  getActiveParticipants.mockResolvedValueOnce(answerWith('attendee'));
  await tell('connect');
  expect(shown.current.miPapel).toBe('attendee');

  let answerLate = () => {};
  getActiveParticipants
    .mockReturnValueOnce(
      new Promise((resolve) => {
        answerLate = () => resolve(answerWith('attendee'));
      }),
    )
    .mockResolvedValueOnce(answerWith('copresenter'));
  await tell('connect');
  await tell('meeting_participant_role', { participant_identity: 'ana', role: 'copresentador' });
  await act(async () => answerLate());
  expect(shown.current.miPapel).toBe('copresenter');
});

it('keeps the newest of two lists, whichever comes last', async () => {
  const { shown } = await renderHook(() => useMeetingPeople('one', SESSION as never), undefined);
  let answerFirst: (answer: { success: true; data: [] }) => void = () => {};
  getActiveParticipants.mockReturnValueOnce(
    new Promise((resolve) => {
      answerFirst = resolve;
    }),
  );
  await tell('connect');
  await tell('connect');
  await act(async () => answerFirst({ success: true, data: [] }));
  expect(shown.current.personas).toBe(PEOPLE);
});
