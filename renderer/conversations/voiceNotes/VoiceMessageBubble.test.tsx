import i18next from 'i18next';
import { act, useState } from 'react';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { i18nReady } from '../../core/language';
import { AuthStore, markTokenRestored, type UserRecord } from '../../core/session';
import { setAutoTranslate } from '../../core/storage';
import { render, signInAs } from '../../core/testing';
import { audioTranslationService } from './audioTranslationService';
import { collectPlayers } from './collectPlayers';
import { VoiceMessageBubble, type VoiceMessageBubbleProps } from './VoiceMessageBubble';

const NOTE = {
  id: 'note',
  is_local: 0,
  message_type: 'audio',
  file_id: 'file',
  file_url: '/api/files/download/file',
  metadata: '{"duration":65}',
} as MessageRow;

const SPOKEN = {
  success: true as const,
  translatedAudioUrl: '/data/translated_audio/es.mp3',
  translatedAudioBlob: new Blob(),
  metadata: {
    source_audio: { transcribed_text: 'Hello' },
    source_language: 'en',
    translations: { es: 'Hola' },
    audio_files_info: {},
  },
};
const TRANSLATED = {
  translated_audio_path: SPOKEN.translatedAudioUrl,
  audio_translation_status: 'completed',
  transcription_text: 'Hello',
  transcription_language: 'en',
  translated_text: 'Hola',
  translated_to: 'es',
};

const onUpdateMessage = vi.fn();
const download = vi.fn<(address: string) => Promise<Response>>();
const readMediaFile = vi.fn();
const translateFromUrl = vi.spyOn(audioTranslationService, 'translateFromUrl');
let players: HTMLAudioElement[];
let page: Awaited<ReturnType<typeof render>> | undefined;

beforeAll(async () => {
  markTokenRestored();
  await i18nReady;
  await i18next.changeLanguage('es');
});

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  signInAs('ana');
  AuthStore.setState({ user: { id: 'ana', preferredLanguage: 'es' } as UserRecord });
  setAutoTranslate(false);
  onUpdateMessage.mockReset();
  translateFromUrl.mockReset().mockResolvedValue(SPOKEN);
  download.mockReset().mockImplementation(async () => new Response('sound'));
  readMediaFile
    .mockReset()
    .mockResolvedValue({ success: true, buffer: new Uint8Array(3), mimeType: 'audio/mpeg' });
  vi.stubGlobal('fetch', download);
  vi.stubGlobal('desktopApi', { readMediaFile });
  players = collectPlayers();
});

afterEach(async () => {
  await page?.unmount();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

let change: (props: Partial<VoiceMessageBubbleProps>) => void;
function Chat({ notes }: { notes: Partial<MessageRow>[] }) {
  const [changes, setChanges] = useState<Partial<VoiceMessageBubbleProps>>({});
  change = (props) => setChanges((before) => ({ ...before, ...props }));
  return notes.map((note, index) => (
    <VoiceMessageBubble
      key={note.id ?? index}
      message={{ ...NOTE, ...note }}
      onUpdateMessage={onUpdateMessage}
      {...changes}
    />
  ));
}

async function show(...notes: Partial<MessageRow>[]) {
  page = await render(<Chat notes={notes} />);
  await pass(0);
}

const pass = (timeMs: number) => act(() => vi.advanceTimersByTimeAsync(timeMs));
const text = () => page?.container.textContent;
const find = (selector: string) => [
  ...(page?.container.querySelectorAll<HTMLElement>(selector) ?? []),
];
const playButtons = () => find('[aria-label="Reproducir"]');
const isPlaying = () =>
  playButtons().map((button) => button.getAttribute('aria-pressed') === 'true');
const click = (element: HTMLElement | undefined) => act(async () => element?.click());
const press = (name: string) =>
  click(find('button').find(({ textContent }) => textContent === name));

describe('by itself', () => {
  beforeEach(() => setAutoTranslate(true));

  it('writes a note down, translates it and keeps both', async () => {
    await show({});
    await pass(499);
    expect(translateFromUrl).not.toHaveBeenCalled();
    await pass(1);
    expect(translateFromUrl).toHaveBeenCalledExactlyOnceWith(
      expect.stringMatching(/^blob:/),
      'es',
      'male',
      undefined,
      expect.any(Function),
    );
    expect(text()).toContain('Transcripción (en)Hello');
    expect(text()).toContain('Traducción (es)Hola');
    expect(playButtons()).toHaveLength(2);
    expect(onUpdateMessage).toHaveBeenCalledExactlyOnceWith('note', {
      ...TRANSLATED,
      translation_timestamp: expect.any(Number),
      display_options: expect.not.stringContaining('false'),
    });
  });

  it('says nothing twice when the note is in the listener’s language', async () => {
    AuthStore.setState({ user: { id: 'ana', preferredLanguage: 'en' } as UserRecord });
    await show({});
    await pass(500);
    expect(text()).toContain('Hello');
    expect(text()).not.toContain('Hola');
    expect(playButtons()).toHaveLength(1);
    expect(onUpdateMessage.mock.lastCall?.[1].display_options).toBe(
      '{"showOriginalAudio":true,"showOriginalTranscription":true,"showTranslatedAudio":false,"showTranslatedTranscription":false}',
    );
  });

  it('leaves one’s own notes alone, and those that are translated', async () => {
    await show({ is_local: 1 }, { id: 'other', ...TRANSLATED } as Partial<MessageRow>);
    await pass(1000);
    expect(translateFromUrl).not.toHaveBeenCalled();
    expect(text()).not.toContain('Opciones de Audio');
  });

  it('begins anew when the person chooses another language meanwhile', async () => {
    let finishFirst = (_result: typeof SPOKEN) => {};
    translateFromUrl.mockImplementationOnce(
      () =>
        new Promise((resolve) => {
          finishFirst = resolve;
        }),
    );
    await show({});
    await pass(500);
    expect(text()).toContain('Procesando...');
    const user = { id: 'ana', preferredLanguage: 'fr' } as UserRecord;
    await act(async () => AuthStore.setState({ user }));
    await pass(500);
    finishFirst(SPOKEN);
    await pass(0);
    expect(translateFromUrl.mock.calls.map(([, language]) => language)).toEqual(['es', 'fr']);
    expect(onUpdateMessage).toHaveBeenCalledOnce();
  });

  it('goes on with a translation whose chat was left, and stores it', async () => {
    let finish = (_result: typeof SPOKEN) => {};
    translateFromUrl.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
    await show({});
    await pass(500);
    await page?.unmount();
    await show({});
    expect(text()).toContain('Procesando...');
    await pass(500);
    await page?.unmount();
    finish(SPOKEN);
    await pass(0);
    expect(translateFromUrl).toHaveBeenCalledOnce();
    expect(onUpdateMessage).toHaveBeenCalledExactlyOnceWith(
      'note',
      expect.objectContaining(TRANSLATED),
    );
  });

  it.each([
    ['not deleted', { id: 'note' }, 'ana', true],
    ['deleted', { id: 'note', deleted_at: 1 }, 'ana', false],
    ['gone with its chat', undefined, 'ana', false],
    ["another account's", { id: 'note' }, 'bea', false],
  ])(
    'of a note that is %s, knows whether the voice is still wanted',
    async (what, data, account, isWanted) => {
      translateFromUrl.mockReturnValueOnce(new Promise(() => {}));
      await show({ id: what });
      await pass(500);
      const getMessage = async () => ({ success: true, data });
      vi.stubGlobal('desktopApi', { readMediaFile, db: { getMessage } });
      signInAs(account);
      expect(await translateFromUrl.mock.lastCall?.[4]?.()).toBe(isWanted);
    },
  );

  it('does not try again by itself, and shows no error', async () => {
    translateFromUrl.mockResolvedValue({ success: false, error: 'Sin motor' });
    await show({});
    await pass(5000);
    expect(translateFromUrl).toHaveBeenCalledOnce();
    expect(text()).toBe('1:05Opciones de Audio');
  });
});

describe('when the person asks for it', () => {
  it('translates as chosen, and lets them try again', async () => {
    translateFromUrl.mockResolvedValueOnce({ success: false, error: 'Sin motor' });
    await show({});
    await press('Opciones de Audio');
    await press('Procesar');
    expect(text()).toContain('Sin motorReintentar');
    await press('Reintentar');
    await click(find('[type="checkbox"]')[2]);
    await press('Procesar');
    expect(translateFromUrl.mock.lastCall?.slice(1)).toMatchObject(['es', 'male', 'unknown', {}]);
    expect(text()).not.toContain('Sin motor');
    expect(text()).toContain('Hola');
    expect(playButtons()).toHaveLength(1);
  });

  it('takes a translation without words for a failure', async () => {
    translateFromUrl.mockResolvedValue({ ...SPOKEN, metadata: undefined });
    await show({});
    await press('Opciones de Audio');
    await press('Procesar');
    expect(text()).toContain('Hubo un problema al traducir el audio');
    expect(onUpdateMessage).not.toHaveBeenCalled();
  });

  it('shows and hides the parts of a translated note', async () => {
    await show({ ...TRANSLATED, display_options: 'broken' } as Partial<MessageRow>);
    await press('Mostrar en el chat');
    await click(find('[type="checkbox"]')[3]);
    await press('Hecho');
    expect(text()).toContain('Hello');
    expect(text()).not.toContain('Hola');
    expect(onUpdateMessage).toHaveBeenCalledExactlyOnceWith('note', {
      display_options: expect.stringContaining('"showTranslatedTranscription":false'),
    });
  });
});

describe('the audio', () => {
  it.each([
    ['is gone from the service', {}, 404, 'Audio no disponible'],
    ['can not be had now', {}, 500, 'No se pudo descargar el archivo'],
    ['lies on another host', { file_id: null, file_url: 'https://spy.org/a' }, 200, 'No se pudo'],
  ])('%s', async (_name, note, status, words) => {
    download.mockImplementation(async () => new Response('', { status }));
    await show(note);
    expect(text()).toContain(words);
    expect(playButtons()[0]).toHaveProperty('disabled', true);
    expect(download.mock.calls.map(([address]) => address)).not.toContain('https://spy.org/a');
  });

  it('is not said to be missing before it is saved', async () => {
    await show({ is_local: 1, file_id: null, file_url: null });
    expect(text()).not.toContain('No se pudo');
    await act(async () => change({ message: { ...NOTE, file_local_path: '/data/media_files/a' } }));
    await pass(0);
    expect(playButtons()[0]).toHaveProperty('disabled', false);
  });

  it('comes from this computer, else from the service', async () => {
    const file_local_path = '/data/media_files/ana/voice.mp3';
    await show({ file_local_path });
    expect(readMediaFile).toHaveBeenCalledWith(file_local_path);
    expect(download).not.toHaveBeenCalled();
    await page?.unmount();
    readMediaFile.mockResolvedValue({ success: false, error: 'File not found', notFound: true });
    await show({ file_local_path, file_url: null, file_id: 'a/b', group_id: 'team' });
    expect(download.mock.lastCall?.[0]).toMatch(/\/api\/files\/download\/a%2Fb\?group_id=team$/);
    expect(playButtons()[0]).toHaveProperty('disabled', false);
  });

  it('plays on when a copy of it reaches the disk', async () => {
    await show({});
    await click(playButtons()[0]);
    await act(async () => change({ message: { ...NOTE, file_local_path: '/data/media_files/a' } }));
    await pass(0);
    expect(isPlaying()).toEqual([true]);
  });

  it('plays alone in the window', async () => {
    await show({ id: 'first', ...TRANSLATED } as Partial<MessageRow>, { id: 'second' });
    await click(playButtons()[0]);
    expect(isPlaying()).toEqual([true, false, false]);
    await click(playButtons()[1]);
    expect(isPlaying()).toEqual([false, true, false]);
    await click(playButtons()[2]);
    expect(isPlaying()).toEqual([false, false, true]);
    await page?.unmount();
    expect(players.every(({ paused }) => paused)).toBe(true);
  });

  it('stops when the sound server ends, and can then be heard from there', async () => {
    await show({});
    await click(playButtons()[0]);
    const player = players[0] as HTMLAudioElement;
    const load = vi.spyOn(player, 'load').mockImplementation(() => {
      player.currentTime = 0;
    });
    player.currentTime = 2;
    Object.defineProperty(player, 'error', { value: new Error('audio render error') });
    await act(async () => player.dispatchEvent(new Event('error')));
    expect([isPlaying(), load.mock.calls.length]).toEqual([[false], 0]);
    await click(playButtons()[0]);
    expect([isPlaying(), load.mock.calls.length, player.currentTime]).toEqual([[true], 1, 2]);
  });

  it('shows how far it is', async () => {
    await show({});
    expect(text()).toContain('1:05');
    const [player] = players;
    Object.defineProperty(player, 'duration', { value: 8 });
    await act(async () => player?.dispatchEvent(new Event('durationchange')));
    expect(text()).toContain('0:08');
    await click(playButtons()[0]);
    Object.assign(player ?? {}, { currentTime: 2 });
    await act(async () => player?.dispatchEvent(new Event('timeupdate')));
    expect(text()).toContain('0:02');
    expect(find('.voice-player-progress')[0]?.style.width).toBe('25%');
  });

  it('has no player for a voice of an earlier run', async () => {
    download.mockRejectedValue(new TypeError('Failed to fetch'));
    await show({ ...TRANSLATED, translated_audio_path: 'blob:old' } as Partial<MessageRow>);
    expect(playButtons()).toHaveLength(1);
    expect(text()).toContain('Hola');
  });
});
