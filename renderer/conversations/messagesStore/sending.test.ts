import i18next from 'i18next';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { noticeStore } from '../../core/notices';
import { signInAs } from '../../core/testing';
import type { PickedFile } from '../files';
import { messagesService, UploadRefused } from '../messages';
import { useMessagesStore } from './messagesStore';
import { withUploads } from './uploadBubbles';

const { getState: state, setState } = useMessagesStore;
const initial = state();
const CHAT = { id: 'ana_bea', user_id: 'bea', username: 'bea' };
const VIDEO: PickedFile = { uri: '/home/ana/a.mp4', name: 'a.mp4', size: 1, type: 'video/mp4' };
type FileMessage = Parameters<typeof messagesService.sendFileMessage>[1];
const notice = () => noticeStore.getState().aviso?.mensaje;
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

/** As the open conversation shows it. */
const shown = (id = CHAT.id) => withUploads(state().messages, state().uploads, id);
const bars = () => shown().map((message) => message.file_download_progress);

/** An upload whose end the test decides. */
function holdUpload(way: 'sendFileMessage' | 'sendGroupFileMessage' = 'sendFileMessage') {
  let end = (_row: MessageRow | Error) => {};
  let message: FileMessage | undefined;
  vi.spyOn(messagesService, way).mockImplementation((_receiver, given) => {
    message = given;
    return new Promise((resolve, reject) => {
      end = (result) => (result instanceof Error ? reject(result) : resolve(result));
    });
  });
  return {
    end: (result: MessageRow | Error) => end(result),
    report: (percentage: number) =>
      message?.onProgress?.({ loaded: percentage, total: 100, percentage }),
    store: (row: MessageRow) => message?.onStored?.(row),
  };
}

it('fills one bar with the preparation of a file and its upload', async () => {
  const upload = holdUpload();
  const bubble = state().pintarBurbujaDePreparacion({ receiverId: 'bea' }, VIDEO);
  expect(shown()).toMatchObject([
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
  expect(shown()).toEqual([sent]);
});

it('shows a file on its way in its own conversation, also to who comes back there', async () => {
  const upload = holdUpload();
  const sending = state().sendFileMessage('bea', VIDEO);
  upload.report(30);
  setState({ currentConversation: { ...CHAT, id: 'ana_leo' }, messages: [] });
  expect(shown('ana_leo')).toEqual([]);
  setState({ currentConversation: CHAT });
  expect(bars()).toEqual([30]);
  expect(JSON.parse(shown()[0]?.metadata ?? '')).toMatchObject({ filename: 'a.mp4' });
  upload.end(sent);
  await sending;
  expect(shown()).toEqual([sent]);
});

it('shows a group’s file once, though its message is stored before, and says when it can’t go', async () => {
  const upload = holdUpload('sendGroupFileMessage');
  const group = { id: 'g1', user_id: 'g1', username: 'Equipo' };
  const early: MessageRow = { ...sent, conversation_id: 'g1', send_status: 'pending' };
  setState({ currentConversation: group });
  const send = () => {
    const sending = state().sendGroupFileMessage('g1', VIDEO);
    upload.store(early);
    // The list was read anew.
    setState({ messages: [early] });
    expect(shown('g1')).toMatchObject([{ file_status: 'uploading' }]);
    return sending;
  };
  const first = send();
  const done: MessageRow = { ...early, file_id: 'f1' };
  upload.end(done);
  await first;
  expect(shown('g1')).toEqual([done]);

  const second = send();
  upload.end(new UploadRefused('Demasiados archivos seguidos'));
  await second;
  expect(shown('g1')).toEqual([]);
  expect(notice()).toBe('Demasiados archivos seguidos');
});

it('shows a text as soon as it is stored, however long its link takes', async () => {
  vi.spyOn(messagesService, 'sendMessage').mockImplementation((_receiver, { onStored }) => {
    onStored?.(sent);
    return new Promise(() => {});
  });
  void state().sendMessage('bea', 'https://a.org');
  expect(shown()).toEqual([sent]);
});

it('says what could not be sent, and leaves no bubble', async () => {
  const upload = holdUpload();
  const sending = state().sendFileMessage('bea', VIDEO);
  upload.end(new Error('Sin conexión'));
  expect(await sending).toBeNull();
  expect([shown(), state().error]).toEqual([[], 'Error al enviar archivo']);
  expect(notice()).toBe(i18next.t('files.uploadErrors.uploadError'));
  const full = new Error('SqliteError: database or disk is full');
  vi.spyOn(messagesService, 'sendGroupMessage').mockRejectedValue(full);
  expect(await state().sendGroupMessage('g1', 'Hola')).toBeNull();
  expect(state().error).toBe('Error al enviar mensaje');
  expect(notice()).toBe(i18next.t('errors.diskFull'));
  state().setCurrentConversation(null);
  expect(state().pintarBurbujaDePreparacion({ groupId: 'g1' }, VIDEO)).toBeNull();
});

it('says nothing to the next person of what could not be sent', async () => {
  const upload = holdUpload();
  const sending = state().sendFileMessage('bea', VIDEO);
  noticeStore.getState().ocultar();
  signInAs('ben');
  upload.end(new Error('ACCOUNT_CHANGED'));
  await sending;
  expect([notice(), state().error, state().uploads]).toEqual([undefined, null, []]);
});
