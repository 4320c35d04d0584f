import i18next from 'i18next';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { noticeStore } from '../../core/notices';
import { signInAs } from '../../core/testing';
import type { PickedFile } from '../files';
import { messagesService } from '../messages';
import { useMessagesStore } from './messagesStore';

const { getState: state, setState } = useMessagesStore;
const initial = state();
const CHAT = { id: 'ana_bea', user_id: 'bea', username: 'bea' };
const VIDEO: PickedFile = { uri: '/home/ana/a.mp4', name: 'a.mp4', size: 1, type: 'video/mp4' };
const sent = { id: 'm1', conversation_id: CHAT.id, sent_at: 1, text: '' } as MessageRow;

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  signInAs('ana');
  setState({ loadConversations: vi.fn(async () => {}), currentConversation: CHAT });
});

afterEach(() => {
  setState(initial, true);
  vi.restoreAllMocks();
});

const bars = () => state().messages.map((message) => message.file_download_progress);

/** An upload whose end the test decides. */
function holdUpload() {
  let end = (_row: MessageRow | Error) => {};
  let report = (_percentage: number) => {};
  vi.spyOn(messagesService, 'sendFileMessage').mockImplementation((_receiver, { onProgress }) => {
    report = (percentage) => onProgress?.({ loaded: percentage, total: 100, percentage });
    return new Promise((resolve, reject) => {
      end = (result) => (result instanceof Error ? reject(result) : resolve(result));
    });
  });
  return { end: (result: MessageRow | Error) => end(result), report: (at: number) => report(at) };
}

it('fills one bar with the preparation of a file and its upload', async () => {
  const upload = holdUpload();
  const bubble = state().pintarBurbujaDePreparacion({ receiverId: 'bea' }, VIDEO);
  expect(state().messages).toMatchObject([
    { id: bubble, message_type: 'video', file_status: 'uploading', send_status: 'pending' },
  ]);
  const seen: number[] = [];
  const watch = ({ percentage }: { percentage: number }) => seen.push(percentage);
  for (const percent of [Number.NaN, 50, 120]) {
    state().avanzarLaPreparacion(bubble ?? '', percent);
    seen.push(bars()[0] ?? -1);
  }
  const sending = state().sendFileMessage('bea', VIDEO, 'Mira', null, watch, bubble);
  upload.report(50);
  expect([seen, bars()]).toEqual([[0, 25, 50, 50], [75]]);
  upload.end(sent);
  expect(await sending).toBe(sent);
  expect(state().messages).toEqual([sent]);
});

it('shows a sent file only in its own conversation', async () => {
  const upload = holdUpload();
  const sending = state().sendFileMessage('bea', VIDEO);
  upload.report(30);
  expect(bars()).toEqual([30]);
  setState({ currentConversation: { ...CHAT, id: 'ana_leo' }, messages: [] });
  upload.end(sent);
  await sending;
  expect(state().messages).toEqual([]);
});

it('shows no upload in a conversation that it does not go to', () => {
  holdUpload();
  void state().sendFileMessage('leo', VIDEO);
  expect(state().pintarBurbujaDePreparacion({ groupId: 'g1' }, VIDEO)).toBeNull();
  expect(state().messages).toEqual([]);
});

it('says what could not be sent, and leaves no bubble', async () => {
  const upload = holdUpload();
  const sending = state().sendFileMessage('bea', VIDEO);
  upload.end(new Error('Sin conexión'));
  expect(await sending).toBeNull();
  expect(state()).toMatchObject({ messages: [], error: 'Error al enviar archivo' });
  const full = new Error('SqliteError: database or disk is full');
  vi.spyOn(messagesService, 'sendGroupMessage').mockRejectedValue(full);
  expect(await state().sendGroupMessage('g1', 'Hola')).toBeNull();
  expect(state().error).toBe('Error al enviar mensaje');
  expect(noticeStore.getState().aviso?.mensaje).toBe(i18next.t('errors.diskFull'));
  state().setCurrentConversation(null);
  expect(state().pintarBurbujaDePreparacion({ groupId: 'g1' }, VIDEO)).toBeNull();
});
