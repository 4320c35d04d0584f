import i18next from 'i18next';
import { initReactI18next } from 'react-i18next';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { type FileToSend, fileService, useMessagesStore } from '../../conversations';
import { noticeStore } from '../../core/notices';
import { signInAs } from '../../core/testing';
import { GroupsStore, imageProcessing } from '../../people';
import { MessagesDatabase } from '../../store';
import { attachFiles } from './attachFiles';
import { chooseFiles, sendChosenFiles } from './attachFromDialog';
import { forwardMessages } from './forwardMessages';

const MEBIBYTE = 1024 * 1024;
const ANA = { id: 'ana', isGroup: false, senderId: 'me' };
const initial = useMessagesStore.getState();
const row = (id: string, fields: Partial<MessageRow> = {}) =>
  ({ id, text: id, ...fields }) as MessageRow;

/** What came out of each file that went, in the order of the store. */
const sentFiles: { file: File; about: FileToSend; isGroup: boolean }[] = [];
const prepared = vi.fn();
const sendFileMessage = vi.fn(
  async (target: object, about: FileToSend): Promise<MessageRow | null> => {
    const file = await about.open(prepared);
    if (!file) return null;
    sentFiles.push({ file, about, isGroup: 'groupId' in target });
    return row(file.name);
  },
);
const sendFiles = vi.fn(async (target: object, files: FileToSend[]) => {
  for (const file of files) await sendFileMessage(target, file);
});
const sendText = async (_id: string, text: string): Promise<MessageRow | null> => row(text);
const sendMessage = vi.fn(sendText);
const sendGroupMessage = vi.fn(sendText);
const updateMessage = vi.fn(async (_id: string, _news: Partial<MessageRow>) => {});
/** Sizes in bytes of the files on the computer. */
let disk: Record<string, number>;
let chosen: string[];

beforeAll(() => i18next.use(initReactI18next).init({ resources: {} }));
beforeEach(() => {
  signInAs('me');
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  useMessagesStore.setState({
    ...{ sendFileMessage, sendFiles, sendMessage, sendGroupMessage, updateMessage },
  });
  sentFiles.length = 0;
  const dialog = async () => ({ success: true, filePaths: chosen });
  vi.stubGlobal('desktopApi', {
    openImageDialog: dialog,
    openDocumentDialog: dialog,
    getFileSize: async (path: string) => ({ success: true, size: disk[path] }),
    readFileAsBase64: async (path: string) =>
      path in disk && !path.includes('locked')
        ? { success: true, data: btoa(path), size: disk[path] }
        : { success: false },
    alComprimirVideo: (listener: (percent?: number) => void) => {
      for (const percent of [undefined, 41.5]) listener(percent);
      return () => {};
    },
    comprimirVideo: async (path: string) => {
      const filePath = `${path}.small`;
      return filePath in disk ? { success: true, filePath, tempName: path } : { success: false };
    },
    descartarVideoComprimido: async () => ({ success: true }),
  });
  vi.spyOn(imageProcessing, 'processFileForUpload').mockImplementation(async (file) => ({
    success: true,
    file,
  }));
});
afterEach(() => {
  useMessagesStore.setState(initial, true);
  noticeStore.getState().ocultar();
  vi.clearAllMocks();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const notice = () => noticeStore.getState().aviso?.mensaje;
const filesThatWent = () => sentFiles.map(({ file: { name, type } }) => `${name} ${type}`);

describe('files from the dialog', () => {
  const attachFromDialog = async (kind: 'document' | 'gallery', replyToId: string | null) =>
    sendChosenFiles(ANA, await chooseFiles(kind), replyToId);

  it('sends the first twenty and says so', async () => {
    chosen = Array.from({ length: 25 }, (_none, index) => `C:\\docs\\${index}.pdf`);
    disk = Object.fromEntries(chosen.map((path) => [path, 10]));
    await attachFromDialog('document', null);
    expect(filesThatWent()).toHaveLength(20);
    expect(filesThatWent()[0]).toBe('0.pdf application/pdf');
    expect(notice()).toBe('files.uploadErrors.tooManyAtOnce');
  });

  it('sends the smaller copy of a video, as what it is', async () => {
    chosen = ['/a/trip.mov', '/a/film.avi', '/a/song.mp3'];
    disk = {
      '/a/trip.mov': 70 * MEBIBYTE,
      '/a/trip.mov.small': 30 * MEBIBYTE,
      '/a/film.avi': 80 * MEBIBYTE,
      '/a/film.avi.small': 60 * MEBIBYTE,
      '/a/song.mp3': 10,
    };
    await attachFromDialog('gallery', 'quoted');
    expect(filesThatWent()).toEqual(['trip.mp4 video/mp4']);
    expect(sentFiles).toMatchObject([{ about: { name: 'trip.mov', repliedToId: 'quoted' } }]);
    expect(prepared.mock.calls).toEqual([[41.5], [41.5]]);
    expect(notice()).toBe('files.uploadErrors.fileTooLargeWithLimit');
  });

  it('goes on after one that can not be read', async () => {
    chosen = ['/a/locked.pdf', '/a/plan.pdf'];
    disk = { '/a/locked.pdf': 10, '/a/plan.pdf': 10 };
    await attachFromDialog('document', null);
    expect(filesThatWent()).toEqual(['plan.pdf application/pdf']);
    expect(notice()).toBe('files.uploadErrors.processingError');
  });
});

it('sends a picture that moves as it is, and draws a still one anew', async () => {
  for (const frameCount of [1, 2]) {
    vi.stubGlobal(
      'ImageDecoder',
      class {
        completed = Promise.resolve();
        tracks = { selectedTrack: { frameCount } };
        close() {}
      },
    );
    attachFiles(ANA, [new File(['x'], `${frameCount}.gif`, { type: 'image/gif' })], null);
    await vi.waitFor(() => expect(sentFiles).toHaveLength(frameCount));
  }
  const drawn = vi.mocked(imageProcessing.processFileForUpload).mock.calls;
  expect(drawn.map(([{ name }]) => name)).toEqual(['1.gif']);
  expect(filesThatWent()).toEqual(['1.gif image/gif', '2.gif image/gif']);
});

it('tells how large a refused file is', async () => {
  const film = new File([], 'film.mp4', { type: 'video/mp4' });
  Object.defineProperty(film, 'size', { value: 80 * MEBIBYTE });
  const translate = vi.spyOn(i18next, 't');
  attachFiles(ANA, [film], null);
  expect(translate).toHaveBeenCalledWith('files.uploadErrors.fileTooLargeWithLimit', {
    name: 'film.mp4',
    size: '80 MB',
    limit: '50 MB',
  });
});

it('calls an empty file empty, and not too large', async () => {
  const translate = vi.spyOn(i18next, 't');
  await attachFiles(ANA, [new File([], 'informe.pdf', { type: 'application/pdf' })], null);
  expect(translate.mock.calls.map(([key]) => key)).toEqual(['call.chat.attachEmpty']);
});

it('tells the next person nothing of the files that were on their way', async () => {
  chosen = ['/a/locked.pdf', '/a/large.mov'];
  disk = { '/a/locked.pdf': 10, '/a/large.mov': 80 * MEBIBYTE };
  const openLate = async (_target: object, about: FileToSend) => {
    signInAs('ben');
    expect(await about.open(prepared)).toBeNull();
    return null;
  };
  sendFileMessage.mockImplementationOnce(openLate).mockImplementationOnce(openLate);
  await sendChosenFiles(ANA, chosen, null);
  expect(sendFileMessage).toHaveBeenCalledTimes(2);
  expect(notice()).toBeUndefined();

  signInAs('me');
  const leave = async () => {
    signInAs('ben');
    return row('hola');
  };
  vi.spyOn(MessagesDatabase.getInstance(), 'getMessageById').mockImplementation(leave);
  await forwardMessages(['m1'], ['ana'], []);
  expect(sendMessage).not.toHaveBeenCalled();
});

describe('sending messages on', () => {
  const stored = [
    row('hola', { message_type: 'text' }),
    row('', { id: 'photo', message_type: 'image', file_local_path: '/m/f_cat.png' }),
    row('mira', { message_type: 'video', file_id: 'f1' }),
    row('lost', { message_type: 'image' }),
    row('', { id: 'poll', message_type: 'poll' as never }),
    row('taken back', { deleted_at: 1 }),
  ];
  beforeEach(() => {
    disk = { '/m/f_cat.png': 5, '/m/f1': 6 };
    vi.spyOn(fileService, 'downloadFile').mockResolvedValue({ success: true, localPath: '/m/f1' });
    GroupsStore.setState({ groups: [{ id: 'g1' } as never] });
    vi.spyOn(MessagesDatabase.getInstance(), 'getMessageById').mockImplementation(
      async (id) => stored.find((message) => message.id === id) ?? null,
    );
  });

  it('sends each to each, and marks what went', async () => {
    const ids = ['hola', 'photo', 'taken back', 'mira'];
    expect(await forwardMessages(ids, ['ana', 'g1'], [])).toBe(true);
    expect(sendMessage.mock.calls.map(([id, text]) => [id, text])).toEqual([['ana', 'hola']]);
    // The video was not on this computer.
    const toGroup = sentFiles.filter(({ isGroup }) => isGroup).map(({ file }) => file.name);
    expect(toGroup).toEqual(['f_cat.png', 'file']);
    const forwarded = updateMessage.mock.calls.filter(([, news]) => 'forwarded' in news);
    expect(forwarded).toHaveLength(6);
    expect(updateMessage).toHaveBeenCalledWith('hola', { forwarded: 1 });
  });

  it('sends a place on with its coordinates', async () => {
    const metadata = { latitude: 41.4, longitude: 2.2 };
    const place = row('', { message_type: 'location', metadata: JSON.stringify(metadata) });
    expect(await forwardMessages(['here'], ['ana'], [{ ...place, id: 'here' }])).toBe(true);
    expect(sendMessage).toHaveBeenCalledWith('ana', '', null, null, 'location', metadata);
  });

  it('waits for all of them before it says that they went', async () => {
    sendGroupMessage.mockImplementationOnce(async () => {
      await new Promise((resolve) => setTimeout(resolve));
      return null;
    });
    expect(await forwardMessages(['hola'], ['ana', 'g1'], [])).toBe(false);
    // The one that sends has told why.
    expect(notice()).toBeUndefined();
    for (const id of ['lost', 'gone', 'taken back', 'poll']) {
      noticeStore.getState().ocultar();
      expect(await forwardMessages([id], ['ana'], [])).toBe(false);
      expect(notice()).toBe('chat.forwardFailed');
    }
    expect(await forwardMessages(['gone'], ['ana'], [row('gone')])).toBe(true);
  });
});
