/*
 * Checks the hooks of a meeting's chat together, from socket events and published messages to what
 * the adapter offers. The socket's on and off are replaced by a map of listeners, and
 * MeetingChatService.open by a fake handle whose callbacks the tests keep. A test opens the hooks
 * first, then publishes messages or tells events, and reads the latest result from shown.current.
 * Unmounting at the end of a test lets the hooks drop their listeners before the next one starts.
 */
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../../../locales/es.json';
import {
  readMeetingConversations,
  translationService,
  useMessagesStore,
} from '../../../conversations';
import { i18nReady } from '../../../core/language';
import type {
  MeetingControl,
  MeetingJoin,
  MeetingRole,
  MeetingStanding,
  MeetingsAdapter,
} from '../../../core/meetings';
import { noticeStore } from '../../../core/notices';
import { messagingSocketService } from '../../../core/sockets';
import { keepInFront, renderHook } from '../../../core/testing';
import { learnServiceClock } from '../../../core/times';
import { MeetingsService } from '../../../store';
import { type MeetingChatHandle, type MeetingChatMessage, MeetingChatService } from '../service';
import { chatPermissionsOfRoom } from './chatPermissions';
import { useMeetingChat } from './useMeetingChat';
import { useMeetingChatAdapter } from './useMeetingChatAdapter';

/**
 * Has effect only together with a standing: open passes null as the entry permissions when who is
 * missing.
 */
const ENTRY = { canWrite: true, canAttach: true, joinCode: '439812007' };
const GUEST: MeetingStanding = { esInvitado: true };

interface Seen {
  meetingId?: string;
  isPanelOpen?: boolean;
  who?: MeetingStanding;
  entry?: Parameters<typeof useMeetingChat>[3];
}

/**
 * Stands in for the socket: the mocked on and off fill and empty it, and tell calls whoever is in
 * it.
 */
const listeners = new Map<string, Set<(payload: unknown) => void>>();
const tell = (event: string, payload: object = {}) =>
  act(async () => {
    // Goes over a copy, because a listener may subscribe or unsubscribe while it is being told,
    // and a Set visits what is added during the loop.
    for (const listener of [...(listeners.get(event) ?? [])]) listener(payload);
  });
const read = vi.fn();
const remove = vi.fn<MeetingChatHandle['remove']>();
const attach = vi.fn(async (files: readonly File[]) => files.map(() => ({ ok: true }) as never));
/**
 * Set anew by each opening, so publish and refuse speak to the chat opened last and can't be used
 * before a hook has been rendered.
 */
let publish: (messages: MeetingChatMessage[]) => Promise<void>;
let refuse: () => Promise<void>;
let opened: number;

beforeEach(() => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    listeners.set(event, (listeners.get(event) ?? new Set()).add(listener as never));
  });
  vi.spyOn(messagingSocketService, 'off').mockImplementation((event, listener) => {
    listeners.get(event)?.delete(listener as never);
  });
  vi.spyOn(messagingSocketService, 'sendMeetingMessagesRead').mockImplementation(read);
  opened = 0;
  vi.spyOn(MeetingChatService, 'open').mockImplementation((_id, told) => {
    opened += 1;
    publish = (messages) => act(async () => told.onMessages(messages));
    // The reason 'rejected' is the one after which useOpenChat tries again.
    refuse = () => act(async () => told.onUnavailable?.('rejected'));
    // The handle has only what these tests call; sending or editing through it would throw.
    return { close() {}, remove, attach } as Partial<MeetingChatHandle> as ReturnType<
      typeof MeetingChatService.open
    >;
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // This one function serves all the tests, so its calls are emptied here; otherwise receipts of
  // one test would count in the next.
  read.mockReset();
  listeners.clear();
});

const open = (seen: Seen = {}) =>
  renderHook(({ meetingId = 'm1', isPanelOpen = true, who, entry = ENTRY }: Seen) => {
    // Both hooks run in one render, as in a screen, so a change of permissions in the chat reaches
    // the adapter at once.
    const chat = useMeetingChat(meetingId, 'me', isPanelOpen, who ? entry : null, who);
    return { chat, adapter: useMeetingChatAdapter(chat, meetingId, 'me', who?.rol) };
  }, seen);

function message(id: string, sentAt: number, authorId = 'ana'): MeetingChatMessage {
  const author = { id: authorId, name: '', kind: 'user' as const };
  // The id doubles as the text, which is why the translation test can expect 'Ja' to be sent for
  // the message with that id.
  return { id, meetingId: 'm1', author, text: id, sentAt, state: 'sent', repliedToId: null };
}

it('counts what others wrote until the panel opens, and then says once that it was read', async () => {
  const { shown, rerender, unmount } = await open({ isPanelOpen: false });
  await publish([message('a', 1), message('b', 2, 'me'), message('c', 3)]);
  // Of the three messages, 'b' is one's own and doesn't count, which leaves 'a' and 'c'.
  expect(shown.current.chat.unread).toBe(2);
  expect(read).not.toHaveBeenCalled();
  await rerender({ isPanelOpen: true });
  expect(shown.current.chat.unread).toBe(0);
  // An older page arrives: 'older' has time 0, before the newest message already read, so no
  // second receipt may go out for it.
  await publish([message('older', 0), message('a', 1), message('c', 3)]);
  const receipt = { message_ids: ['a', 'c'], reader_id: 'me', meeting_id: 'm1' };
  expect(read.mock.calls).toEqual([[receipt]]);
  await unmount();
});

it('tells of all that it shows anew, though the list has forgotten how many those were', async () => {
  const key = 'kolo_meeting_convos_me';
  const list = (chat: object) => localStorage.setItem(key, JSON.stringify([{ id: 'm1', ...chat }]));
  vi.spyOn(useMessagesStore.getState(), 'loadConversations').mockResolvedValue();
  // The list knows two unread messages up to time 3. Opening the panel sets that count to 0 before
  // the messages are there, so the hook must have remembered the 2.
  list({ unreadCount: 2, lastMessageTime: 3 });
  const chat = [message('known', 1), message('a', 2), message('b', 3), message('just come', 4)];
  const first = await open();
  expect(readMeetingConversations('me')).toMatchObject([{ unreadCount: 0 }]);
  await publish(chat);
  // Up to time 3 there are 'known', 'a' and 'b', and the two newest of them were unread. 'just
  // come' has time 4, later than the list knew, so it is added, and only 'known' is left out.
  const ids = ['a', 'b', 'just come'];
  expect(read.mock.calls).toEqual([[expect.objectContaining({ message_ids: ids })]]);
  await first.unmount();

  // Nothing was unread up to time 4 and nothing newer comes, so the same four messages now count
  // as 0.
  list({ unreadCount: 0, lastMessageTime: 4 });
  const again = await open({ isPanelOpen: false });
  await publish(chat);
  expect(again.shown.current.chat.unread).toBe(0);
  await again.unmount();

  // With no last time in the list there is no point up to which things were read, so the first
  // message counts as unread.
  list({ unreadCount: 0, lastMessageTime: null });
  const fresh = await open({ isPanelOpen: false });
  await publish([message('the first words', 1)]);
  expect(fresh.shown.current.chat.unread).toBe(1);
  await fresh.unmount();
  localStorage.clear();
});

it('leaves nothing unread in the list that another window counts while somebody looks', async () => {
  const { unmount } = await open();
  const list = useMessagesStore.getState();
  const reload = vi.spyOn(list, 'loadConversations').mockResolvedValue();
  const key = 'kolo_meeting_convos_me';
  localStorage.setItem(key, JSON.stringify([{ id: 'm1', unreadCount: 2 }]));
  // A browser sends the storage event only to the other windows, never to the one that wrote, so
  // it is dispatched by hand to play the part of another window.
  await act(async () => void window.dispatchEvent(new StorageEvent('storage', { key })));
  // The hook writes 0 over the 2 that the other window stored, and has the conversations loaded
  // once so that the store agrees.
  expect(readMeetingConversations('me')).toEqual([{ id: 'm1', unreadCount: 0 }]);
  expect(reload).toHaveBeenCalledOnce();
  await unmount();
  localStorage.clear();
});

it('translates a short text out of what its writer speaks, or says that nobody knows', async () => {
  // The notice is compared with the text in the locale file, so the texts must be loaded first.
  await i18nReady;
  vi.spyOn(console, 'warn').mockReturnValue();
  const translate = vi.spyOn(translationService, 'translate');
  translate.mockResolvedValue({ ok: true, text: 'Sí' });
  // Eva's language is known and Ana's isn't, which gives one message for each outcome.
  const languageOf = async (userId: string) => (userId === 'eva' ? 'de' : undefined);
  const { shown, unmount } = await renderHook(() => {
    const chat = useMeetingChat('m1', 'me', true);
    return useMeetingChatAdapter(chat, 'm1', 'me', undefined, languageOf);
  }, undefined);
  await publish([message('Ja', 1, 'eva'), message('Ok', 2, 'ana')]);
  const [known, unknown] = shown.current.items;
  // Also narrows both items for the types, since an array may hold fewer.
  if (!known || !unknown) throw new Error('The messages are not there');
  await act(async () => void (await shown.current.translate(known, 'es')));
  expect(translate).toHaveBeenCalledExactlyOnceWith('Ja', 'de', 'es');
  // The translated item has taken the place of the plain one under the same id, with the same raw
  // message.
  expect(shown.current.items[0]?.translation?.text).toBe('Sí');
  await act(async () => void (await shown.current.translate(unknown, 'es')));
  expect(noticeStore.getState().aviso?.mensaje).toBe(texts.chat.translateUnknownSource);
  await unmount();
});

it('reads at once what it opens on, and after a while what came before somebody looked again', async () => {
  vi.useFakeTimers();
  // The chat opens in a window that nobody looks at, so the first message has to wait.
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  const { rerender, unmount } = await open();
  await publish([message('a', 1)]);
  const receipts = () => read.mock.calls.map(([{ message_ids: ids }]) => ids);
  await keepInFront(true, 500);
  await keepInFront(false, 5000);
  // The 500 ms from before the person left must not count: 500 + 900 would be 1400, and still no
  // receipt may have gone.
  await keepInFront(true, 900);
  expect(receipts()).toEqual([]);
  // Now it is 900 + 200 = 1100 ms in a row, which is enough. The needed time thus lies above 900
  // and at most at 1100.
  await keepInFront(true, 200);
  expect(receipts()).toEqual([['a']]);
  // The person is already looking, so 'b' is read without any wait.
  await publish([message('a', 1), message('b', 2)]);
  expect(receipts()).toEqual([['a'], ['b']]);

  await rerender({ isPanelOpen: false });
  await publish([message('a', 1), message('b', 2), message('c', 3)]);
  await keepInFront(false, 5000);
  // Being in front for a moment reads nothing while the panel is closed; 'c' has to stay unread.
  await keepInFront(true, 100);
  expect(receipts()).toHaveLength(2);
  // Opening the panel is itself a sign of looking, so 'c' is read at once although the window has
  // been in front for only 100 ms.
  await rerender({ isPanelOpen: true });
  expect(receipts()).toEqual([['a'], ['b'], ['c']]);
  await unmount();
});

it('reads to the newest message, wherever it stands', async () => {
  const { shown, unmount } = await open();
  // The newest comes first here. Were the last entry taken as the newest, reading would stop at
  // time 1 and 'new' would remain unread.
  await publish([message('new', 9), message('old', 1)]);
  expect(shown.current.chat.unread).toBe(0);
  expect(read).toHaveBeenCalledOnce();
  await unmount();
});

it('says that a message could not be deleted', async () => {
  const { shown, unmount } = await open();
  // Holds for one call only; the mock otherwise gives undefined, so a test that deletes must set
  // its own answer.
  remove.mockResolvedValueOnce({ ok: false, reason: 'rejected' });
  await act(async () => void shown.current.adapter.remove('a'));
  expect(noticeStore.getState().aviso?.tipo).toBe('error');
  await unmount();
});

it('says which files were left out, though others went', async () => {
  const { shown, unmount } = await open();
  const plans = (count: number) =>
    Array.from({ length: count }, (_, at) => new File(['%PDF'], `${at}.pdf`));
  const attachAll = (files: File[]) => act(async () => shown.current.adapter.attach(files));
  expect(await attachAll(plans(20))).toEqual({ ok: true });
  expect(await attachAll(plans(21))).toEqual({ ok: false, reason: 'over-count' });
  const withProgram = [...plans(1), new File(['MZ'], 'run.exe')];
  expect(await attachAll(withProgram)).toEqual({ ok: false, reason: 'kind-not-allowed' });
  // Of 21 files 20 still go and one is refused, and the PDF goes without the program beside it. A
  // refusal in the result therefore doesn't mean that nothing was sent.
  expect(attach.mock.calls.map(([files]) => files.length)).toEqual([20, 20, 1]);
  await unmount();
});

it('follows who may write: the person’s own exception first, then the meeting’s rule', async () => {
  const { shown, unmount } = await open({ who: GUEST });
  const rights = () => {
    const { canWrite, capabilities } = shown.current.adapter;
    return [canWrite, capabilities.attach];
  };
  // A rule for another meeting must change nothing here.
  await tell('meeting_updated', { meeting_id: 'm2', chat_control: 'organizer' });
  expect(rights()).toEqual([true, true]);
  // Closes writing for a guest, who has no account; the next event closes files as well. Each
  // event names one rule only, so the rule not named has to stay as it was.
  await tell('meeting_updated', { meeting_id: 'm1', chat_control: 'accounts_only' });
  await tell('meeting_updated', { meeting_id: 'm1', files_control: 'organizer' });
  expect(rights()).toEqual([false, false]);
  // An exception for somebody else in the same meeting leaves one's own rights alone.
  await tell('meeting_participant_permissions', { participant_identity: 'ana', chat: true });
  expect(rights()).toEqual([false, false]);
  await tell('meeting_participant_permissions', { participant_identity: 'me', chat: true });
  // The exception reopens writing only. Attaching still falls under files_control, which is
  // 'organizer'.
  expect(rights()).toEqual([true, false]);
  // Null takes the exception away, so 'accounts_only' applies to the guest once more.
  await tell('meeting_participant_permissions', { participant_identity: 'me', chat: null });
  expect(rights()).toEqual([false, false]);
  const opened = { chat_control: 'everyone', files_control: 'everyone' };
  await tell('meeting_updated', { meeting_id: 'm1', ...opened });
  expect(rights()).toEqual([true, true]);
  await tell('meeting_participant_permissions', { participant_identity: 'me', chat: false });
  // Files are open to everyone, yet attaching goes too: who may not write may not attach.
  expect(rights()).toEqual([false, false]);
  await unmount();
});

it('asks again, once it is connected, what the person may do', async () => {
  const joinMeeting = vi.fn<MeetingsAdapter['joinMeeting']>();
  MeetingsService.start({ kind: 'mock', joinMeeting } as never);
  const { shown, unmount } = await open({ who: { rol: 'attendee', esInvitado: false } });
  const comeBack = async (canChat: boolean, chatControl: MeetingControl, meanwhile?: object) => {
    const rules = { chatControl, filesControl: 'everyone', role: 'attendee' };
    // The answer is held back until the test gives it, so that an event can arrive between the
    // question and its answer.
    let answer = () => {};
    joinMeeting.mockReturnValueOnce(
      new Promise((resolve) => {
        const data = { ...rules, canChat, canAttachFiles: canChat } as MeetingJoin;
        answer = () => resolve({ success: true, data });
      }),
    );
    // Coming back on the socket is what makes the hook ask again through joinMeeting.
    await tell('connect');
    if (meanwhile) await tell('meeting_participant_permissions', meanwhile);
    await act(async () => answer());
    return shown.current.adapter.canWrite;
  };
  // The rule lets everyone write and the answer still says no, so it is taken as an exception
  // against this person.
  expect(await comeBack(false, 'everyone')).toBe(false);
  // Here the no agrees with the rule for an attendee, so no exception may be kept from it. The
  // next event proves this: once the rule is 'everyone', writing is open again.
  expect(await comeBack(false, 'organizer')).toBe(false);
  await tell('meeting_updated', { meeting_id: 'm1', chat_control: 'everyone' });
  expect(shown.current.adapter.canWrite).toBe(true);
  // This exception arrives while the question is still open. It is newer than the answer, which
  // says no, and has to outlast it.
  const own = { participant_identity: 'me', chat: true };
  expect(await comeBack(false, 'everyone', own)).toBe(true);
  // Names the right person but another meeting, so it must not close this chat.
  await tell('meeting_participant_permissions', { ...own, meeting_id: 'm2', chat: false });
  expect(shown.current.adapter.canWrite).toBe(true);
  await unmount();
});

// Each row says what was allowed at entry under the former role and what must hold under the new
// one. In the first two the entry agrees with the rule, so the new role decides. In the third it
// contradicts 'everyone', which makes it an exception that no role lifts.
it.each<
  [control: MeetingControl, atEntry: boolean, before: MeetingRole, now: MeetingRole, can: boolean]
>([
  ['organizer', false, 'attendee', 'copresenter', true],
  ['organizer', true, 'copresenter', 'attendee', false],
  // Somebody has closed the chat for this person alone.
  ['everyone', false, 'attendee', 'copresenter', false],
])('goes by a new role where "%s" may write', (chatControl, canChat, myRole, now, can) => {
  const session = { chatControl, canChat, canAttachFiles: canChat, myRole, soyInvitado: false };
  expect(chatPermissionsOfRoom(session, now)).toMatchObject({ canWrite: can, canAttach: can });
});

// Both rows contradict the rule for an attendee: one may write where only organizers do, the other
// may not where everyone does. The same rule told again must not wipe that out.
it.each<[control: MeetingControl, isException: boolean, can: boolean]>([
  ['organizer', true, true],
  ['everyone', false, false],
])(
  'keeps what was decided for the person alone before they came in again (%s)',
  async (chatControl, canChat, can) => {
    const standing = { myRole: 'attendee', soyInvitado: false } as const;
    const session = { chatControl, canChat, canAttachFiles: canChat, ...standing };
    const entry = chatPermissionsOfRoom(session, 'attendee');
    const { shown, unmount } = await open({ who: { rol: 'attendee', esInvitado: false }, entry });
    // As after each answer to the invitation.
    await tell('meeting_updated', { meeting_id: 'm1', chat_control: chatControl });
    expect(shown.current.adapter.canWrite).toBe(can);
    await unmount();
  },
);

it('lets people correct their own new texts, and those who lead take away anything', async () => {
  const { shown, rerender, unmount } = await open({
    who: { rol: 'copresenter', esInvitado: false },
  });
  const now = Date.now();
  // Exactly a quarter of an hour, the first moment at which a text can no longer be edited,
  // because the limit itself is excluded.
  const old = now - 15 * 60_000;
  const file = { fileId: 'f', name: '', size: 0, mimeType: 'image/*' };
  await publish([
    message('theirs', now),
    message('mine', now, 'me'),
    message('old', old, 'me'),
    { ...message('file', now, 'me'), attachment: file },
  ]);
  const allowed = (can: 'canEdit' | 'canDelete') => {
    const { adapter } = shown.current;
    return adapter.items.filter((item) => adapter[can](item)).map(({ id }) => id);
  };
  expect(allowed('canEdit')).toEqual(['mine']);
  // Puts the service's clock back by 15 minutes. The age of 'old' becomes about 0, so it can be
  // edited again, which shows that the device's own clock doesn't decide.
  learnServiceClock(old);
  expect(allowed('canEdit')).toEqual(['mine', 'old']);
  learnServiceClock(now);
  expect(allowed('canDelete')).toEqual(['theirs', 'mine', 'old', 'file']);
  // An attendee no longer leads, so 'theirs' drops out while one's own stay.
  await rerender({ who: { rol: 'attendee', esInvitado: false } });
  expect(allowed('canDelete')).toEqual(['mine', 'old', 'file']);
  await tell('meeting_participant_permissions', { participant_identity: 'me', chat: false });
  // Without the right to write, even one's own messages can be neither edited nor deleted.
  expect([allowed('canEdit'), allowed('canDelete')]).toEqual([[], []]);
  await unmount();
});

it('opens the chat again once the service is back', async () => {
  vi.useFakeTimers();
  const { shown, unmount } = await open();
  await tell('connect');
  // The chat had not been refused, so coming back on the socket leaves it open as it is.
  expect(opened).toBe(1);
  await refuse();
  await tell('connect');
  expect(opened).toBe(2);
  // The line was there all the time: only the service wasn't well.
  for (const attempts of [3, 4]) {
    await refuse();
    // Two and then three failures in a row give pauses of 4 and 8 seconds, both within these ten.
    // The new attempt gets no answer in that time, so just one is made in each round.
    await act(() => vi.advanceTimersByTimeAsync(10_000));
    expect(opened).toBe(attempts);
  }
  // The reason stays while the fourth attempt is opening; only messages, even an empty list, clear
  // it.
  expect(shown.current.chat.unavailable).toBe('rejected');
  await publish([]);
  expect(shown.current.chat.unavailable).toBeNull();
  await unmount();
});

it('shows who writes, and tells it every three seconds', async () => {
  vi.useFakeTimers();
  const signs: string[] = [];
  vi.spyOn(messagingSocketService, 'sendMeetingTyping').mockImplementation(
    () => void signs.push('on'),
  );
  vi.spyOn(messagingSocketService, 'sendMeetingStopTyping').mockImplementation(
    () => void signs.push('off'),
  );
  const { shown, unmount } = await open();
  await tell('meeting_typing', { meeting_id: 'm1', user_id: 'ana', username: 'Ana' });
  await tell('meeting_typing', { meeting_id: 'm1', user_id: 'me', username: 'Yo' });
  await tell('meeting_typing', { meeting_id: 'm2', user_id: 'bea', username: 'Bea' });
  // One's own sign and the one from another meeting are left out.
  expect(shown.current.adapter.typingNames).toEqual(['Ana']);
  for (let second = 0; second < 10; second += 1) {
    shown.current.adapter.onTyping();
    await act(() => vi.advanceTimersByTimeAsync(1000));
  }
  // No stop ever came from Ana; her sign has lapsed by itself within the ten seconds.
  expect(shown.current.adapter.typingNames).toEqual([]);
  await act(() => vi.advanceTimersByTimeAsync(3000));
  // Typing at seconds 0 to 9 sends a sign at 0, 3, 6 and 9. The stop follows once the person has
  // been quiet for a while.
  expect(signs).toEqual(['on', 'on', 'on', 'on', 'off']);
  await unmount();
});
